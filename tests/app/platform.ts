/** Starts the built app on a fresh local platform for one test file. */
import { spawn } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

export const DEMO_PASSWORD = 'Paper-lantern-8';

export interface TestPlatform {
  url: string;
  /** ends the process as a crash would and starts it again on the same port and data */
  restart(): Promise<void>;
  stop(): Promise<void>;
}

function launch(dataDir: string, port: number) {
  const child = spawn(process.execPath, ['--import', 'tsx', 'platform/server/cli.ts'], {
    env: { ...process.env, PORT: String(port), DATA_DIR: dataDir, DEMO_PASSWORD, DEVICE_ENFORCE: '0' },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  const url = new Promise<string>((resolve, reject) => {
    let output = '';
    child.stdout.on('data', (chunk: Buffer) => {
      output += chunk.toString();
      const found = /http:\/\/localhost:\d+/.exec(output);
      if (found) resolve(found[0]);
    });
    child.on('exit', () => reject(new Error(`the local platform ended:\n${output}`)));
  });
  const kill = () =>
    new Promise<void>((resolve) => {
      if (child.exitCode !== null || child.signalCode !== null) return resolve();
      child.on('exit', () => resolve());
      child.kill('SIGKILL');
    });
  return { url, kill };
}

export async function startTestPlatform(): Promise<TestPlatform> {
  const dataDir = mkdtempSync(join(tmpdir(), 'vrelmoot-'));
  let running = launch(dataDir, 0);
  const url = await running.url;
  return {
    url,
    async restart() {
      await running.kill();
      running = launch(dataDir, Number(new URL(url).port));
      await running.url;
    },
    async stop() {
      await running.kill();
      rmSync(dataDir, { recursive: true, force: true });
    },
  };
}
