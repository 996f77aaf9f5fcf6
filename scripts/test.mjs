// `npm test`: every check, in the order in which failures are cheapest to find.
import { bin, installChromium, installPackages, run } from './install.mjs';

installPackages();
run(bin('tsc'), []);
run(bin('biome'), ['check', '--error-on-warnings', '.']);
run(bin('vitest'), ['run']);
run(bin('vite'), ['build', '--logLevel', 'warn']);
run(bin('playwright'), ['test'], { CHROMIUM_PATH: installChromium() });
