/**
 * Runs every `bench/*.ts`. Each exports one or more functions named `bench…` that resolve to rows.
 * With arguments only the files whose name contains one of them run.
 */
import { readdirSync } from 'node:fs';

interface BenchRow {
  name: string;
  value: number;
  limit: number;
  unit: string;
}

/** A fixed piece of work, to compare figures between machines. */
function machineLoopMs(): number {
  const start = performance.now();
  let sum = 0;
  for (let i = 0; i < 200_000_000; i++) sum = (sum + i * 31) | 0;
  if (sum === 1) console.log(sum);
  return performance.now() - start;
}

const folder = new URL('../bench/', import.meta.url);
const wanted = process.argv.slice(2);
const files = readdirSync(folder).filter(
  (file) => file.endsWith('.ts') && (wanted.length === 0 || wanted.some((word) => file.includes(word))),
);

console.log(`this machine: ${machineLoopMs().toFixed(0)} ms for the fixed loop`);
let missed = 0;
for (const file of files) {
  const module: Record<string, unknown> = await import(new URL(file, folder).href);
  for (const [name, bench] of Object.entries(module)) {
    if (!name.startsWith('bench') || typeof bench !== 'function') continue;
    try {
      const rows: BenchRow[] = await bench();
      for (const row of rows) {
        const isWithin = row.value <= row.limit;
        if (!isWithin) missed++;
        console.log(
          `${isWithin ? 'ok  ' : 'OVER'} ${row.name}: ${row.value.toFixed(row.limit < 1 ? 2 : 1)} ${row.unit} (limit ${row.limit})`,
        );
      }
    } catch (failure) {
      // the others are measured all the same
      missed++;
      console.log(`FAILED ${file}, ${name}:`, failure);
    }
  }
}
console.log(
  missed === 0 ? 'All figures are within their limits.' : `${missed} figures are over their limits or missing.`,
);
process.exit(missed === 0 ? 0 : 1);
