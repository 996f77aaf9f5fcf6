// What every command needs before anything of the project can run. Plain Node.js: no package is there yet.
import { spawnSync } from 'node:child_process';
import { existsSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';

export const ROOT = fileURLToPath(new URL('..', import.meta.url));

/** Runs a program in the project's folder and ends this one when it fails. */
export function run(command, args, env = {}) {
  const { status, error } = spawnSync(command, args, { cwd: ROOT, stdio: 'inherit', env: { ...process.env, ...env } });
  if (error) console.error(`${command}: ${error.message}`);
  if (status !== 0) process.exit(status ?? 1);
}

export const bin = (name) => `${ROOT}node_modules/.bin/${name}`;

/** Installs the packages of package-lock.json unless just these are there. */
export function installPackages() {
  const stamp = `${ROOT}node_modules/.installed-lock`;
  const lock = readFileSync(`${ROOT}package-lock.json`, 'utf8');
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === lock) return;
  run('npm', ['ci', '--no-audit', '--no-fund']);
  writeFileSync(stamp, lock);
}

const CHROMIUM_NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable'];
/** the same browser without its own windows: half the work, but no notifications */
const LIGHT_NAMES = ['chromium-headless-shell'];

function findOnPath(names) {
  for (const folder of (process.env.PATH ?? '').split(':')) {
    for (const name of names) {
      const file = `${folder}/${name}`;
      if (folder && existsSync(file) && statSync(file).isFile()) return file;
    }
  }
  return '';
}

/** Unlike an installation, an update of the package lists doesn't wait while something else installs: it is repeated. */
function updatePackageLists() {
  const giveUp = Date.now() + 120_000;
  const update = () => spawnSync('apt-get', ['update', '-qq'], { stdio: 'inherit' }).status === 0;
  while (!update() && Date.now() < giveUp) spawnSync('sleep', ['3']);
}

/**
 * The browsers for the tests: a setting, PATH, Debian's packages, or the test tool's own download.
 * `whole` can do everything, `light` is enough for most tests and may be the same.
 */
export function installChromium() {
  const setting = process.env.CHROMIUM_PATH;
  if (setting) return { whole: setting, light: setting };
  const canInstall = process.getuid?.() === 0 && findOnPath(['apt-get']) !== '';
  if (!findOnPath(CHROMIUM_NAMES) && canInstall) {
    updatePackageLists();
    const options = ['-y', '-qq', '--no-install-recommends', '-o', 'DPkg::Lock::Timeout=600'];
    // Ubuntu has no such packages: the download follows.
    spawnSync('apt-get', ['install', ...options, 'chromium', 'chromium-headless-shell'], {
      stdio: 'inherit',
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    });
  }
  const whole = findOnPath(CHROMIUM_NAMES);
  // what is downloaded needs libraries that a container may lack
  if (!whole) run(bin('playwright'), ['install', 'chromium', ...(canInstall ? ['--with-deps'] : [])]);
  return { whole, light: whole && (findOnPath(LIGHT_NAMES) || whole) };
}
