// `npm test`: every check, in the order in which failures are cheapest to find.
import { bin, installChromium, installPackages, run } from './install.mjs';

installPackages();
run(bin('tsc'), []);
run(bin('biome'), ['check', '--error-on-warnings', '.']);
run(bin('vitest'), ['run']);
run(bin('vite'), ['build', '--logLevel', 'warn']);
const { whole, light } = installChromium();
run(bin('playwright'), ['test'], { CHROMIUM_PATH: light });
if (light !== whole) run(bin('playwright'), ['test', '-g', 'notification'], { CHROMIUM_PATH: whole });
