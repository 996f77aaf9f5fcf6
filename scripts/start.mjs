// `npm start`: the whole product on this machine.
import { spawn } from 'node:child_process';
import { bin, installPackages, ROOT, run } from './install.mjs';

installPackages();
run(bin('vite'), ['build', '--logLevel', 'warn']);
const server = spawn(process.execPath, ['--import', 'tsx', 'platform/server/cli.ts'], { cwd: ROOT, stdio: 'inherit' });
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => server.kill(signal));
server.on('exit', (code) => process.exit(code ?? 0));
