/** Starts the built app on a fresh local platform for one test file. */
import { spawn } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

export const DEMO_PASSWORD = 'Paper-lantern-8';

export interface TestPlatform {
  url: string;
  /** for new accounts */
  invitation: string;
  /** ends the process as a crash would and starts it again on the same port and data */
  restart(): Promise<void>;
  stop(): Promise<void>;
  /** a staff command, as `platform/server/ops.ts` sends it */
  ops(command: string, ...words: string[]): Promise<void>;
}

interface PlatformOptions {
  /** whether a device that the account does not know must be verified */
  enforceDevices?: boolean;
  /** until deposits and withdrawals are decided */
  reviewSeconds?: number;
  /** that the AI takes for a sentence; it then knows no quiet hours either */
  aiPaceSeconds?: number;
}

function launch(dataDir: string, port: number, { enforceDevices, reviewSeconds, aiPaceSeconds }: PlatformOptions) {
  const child = spawn(process.execPath, ['--import', 'tsx', 'platform/server/cli.ts'], {
    env: {
      ...process.env,
      PORT: String(port),
      DATA_DIR: dataDir,
      DEMO_PASSWORD,
      DEVICE_ENFORCE: enforceDevices ? '1' : '0',
      REVIEW_WAIT: `${reviewSeconds ?? ''}`,
      AI_PACE: `${aiPaceSeconds ?? ''}`,
    },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  const ready = new Promise<{ url: string; invitation: string }>((resolve, reject) => {
    let output = '';
    child.stdout.on('data', (chunk: Buffer) => {
      output += chunk.toString();
      const [, url, invitation] = /(http:\/\/localhost:\d+)[\s\S]*accounts: (\w+)\n/.exec(output) ?? [];
      if (url && invitation) resolve({ url, invitation });
    });
    child.on('exit', () => reject(new Error(`the local platform ended:\n${output}`)));
  });
  const kill = () =>
    new Promise<void>((resolve) => {
      if (child.exitCode !== null || child.signalCode !== null) return resolve();
      child.on('exit', () => resolve());
      child.kill('SIGKILL');
    });
  return { ready, kill };
}

export async function startTestPlatform(options: PlatformOptions = {}): Promise<TestPlatform> {
  const dataDir = mkdtempSync(join(tmpdir(), 'vrelmoot-'));
  let running = launch(dataDir, 0, options);
  const { url, invitation } = await running.ready;
  return {
    url,
    invitation,
    async restart() {
      await running.kill();
      running = launch(dataDir, Number(new URL(url).port), options);
      await running.ready;
    },
    async ops(command, ...words) {
      const { key } = JSON.parse(readFileSync(join(dataDir, 'ops.json'), 'utf8'));
      const body = JSON.stringify({ command, words });
      const answer = await (await fetch(`${url}/ops`, { method: 'POST', headers: { token: key }, body })).json();
      if (answer.errCode !== 0) throw new Error(`${command}: ${answer.errMsg}`);
    },
    async stop() {
      await running.kill();
      rmSync(dataDir, { recursive: true, force: true });
    },
  };
}
