// `npm run dev`: the app with hot reload, and the local platform that restarts when its code changes.
import { spawn } from 'node:child_process';
import { bin, installPackages, ROOT } from './install.mjs';

installPackages();
const children = [
  spawn(bin('tsx'), ['watch', 'platform/server/cli.ts'], { cwd: ROOT, stdio: 'inherit' }),
  spawn(bin('vite'), [], { cwd: ROOT, stdio: 'inherit' }),
];
const stop = () => {
  for (const child of children) child.kill();
};
for (const child of children) child.on('exit', stop);
process.on('SIGTERM', stop);
// Ctrl+C reaches both by itself: they end in their own time
process.on('SIGINT', () => {
  for (const child of children) child.off('exit', stop);
});
