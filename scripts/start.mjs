// `npm start`: the whole product on this machine.
import { spawn } from 'node:child_process';
import { bin, installPackages, ROOT, run } from './install.mjs';

installPackages();
run(bin('vite'), ['build', '--logLevel', 'warn']);
const server = spawn(process.execPath, ['--import', 'tsx', 'platform/server/cli.ts'], { cwd: ROOT, stdio: 'inherit' });
// Ctrl+C reaches the server by itself
process.on('SIGINT', () => {});
process.on('SIGTERM', () => server.kill());
server.on('exit', (code) => process.exit(code ?? 0));
