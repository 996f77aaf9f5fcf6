// `npm test`: every check, in the order in which failures are cheapest to find.
import { bin, installChromium, installPackages, run } from './install.mjs';

installPackages();
run(bin('tsc'), []);
// the same with what browsers had in March 2023: many phones get no updates
run(bin('tsc'), ['-p', 'phones']);
run(bin('biome'), ['check', '--error-on-warnings', '.']);
run(bin('vitest'), ['run']);
run(bin('vite'), ['build', '--logLevel', 'warn']);
// The types say nothing of regular expressions: this prints those that look behind, which iPhones before 2023 can't.
run('sh', ['-c', "! grep -raoE --include='*.js' --include='*.html' '.{0,60}[(][?]<[=!].{0,20}' dist"]);
const { whole, light } = installChromium();
run(bin('playwright'), ['test'], { CHROMIUM_PATH: light });
if (light !== whole) run(bin('playwright'), ['test', '-g', 'notification'], { CHROMIUM_PATH: whole });
