// `npm run bench`: the product's speed figures, each beside its limit.
import { bin, installChromium, installPackages, run } from './install.mjs';

installPackages();
run(bin('vite'), ['build', '--logLevel', 'warn']);
run(bin('tsx'), ['scripts/benchAll.ts', ...process.argv.slice(2)], { CHROMIUM_PATH: installChromium().light });
