import { readdir } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import { provideBuild } from './current-build.mjs';
import { endWithNpm } from './npm-shell.mjs';
import { openPrivateDesktop } from './private-desktop.mjs';
import { setUp } from './setup.mjs';

/**
 * What a benchmark gets. Each one is a file `bench/{area}.ts` or `.mjs` that exports
 * `measure(bench)`.
 * @typedef {object} Bench
 * @property {NodeJS.ProcessEnv} env For the programs that it starts: a desktop and a home of their own.
 * @property {(figure: Figure) => void} figure Prints a value beside its limit.
 * @property {(times: number, measureOnce: () => number | Promise<number>) => Promise<number>} median
 *   Of repeated measurements.
 */
/** @typedef {{ name: string, value: number, unit: string } & ({ atMost: number } | { atLeast: number })} Figure */

const folder = fileURLToPath(new URL('bench/', import.meta.url));
const files = (await readdir(folder)).filter((file) => /\.(ts|mjs)$/.test(file)).sort();
const asked = process.argv.slice(2);
const areas = new Map(files.map((file) => [file.replace(/\.\w+$/, ''), file]));
for (const area of asked) {
  if (areas.has(area)) continue;
  console.error(`No benchmark is called ${area}. There are: ${[...areas.keys()].join(', ')}`);
  process.exit(1);
}

endWithNpm();
await setUp('tests');
await provideBuild();

const desktop = await openPrivateDesktop();
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) {
  process.on(signal, async () => {
    await desktop.close();
    process.exit(1);
  });
}
let short = false;
try {
  for (const [area, file] of areas) {
    if (asked.length > 0 && !asked.includes(area)) continue;
    const { measure } = await load(area, file);
    await measure({ env: desktop.env, figure, median });
  }
} finally {
  await desktop.close();
}
process.exitCode = short ? 1 : 0;

/**
 * @param {string} area
 * @param {string} file
 * @returns {Promise<{ measure(bench: Bench): Promise<void> }>}
 */
async function load(area, file) {
  if (file.endsWith('.mjs')) return import(new URL(`bench/${file}`, import.meta.url).href);
  // Bundled like the application, so that the same code is measured.
  const { build } = await import('esbuild');
  const bundle = new URL(`../dist/bench/${area}.js`, import.meta.url);
  await build({
    entryPoints: [`${folder}${file}`],
    outfile: fileURLToPath(bundle),
    bundle: true,
    platform: 'node',
    format: 'esm',
    packages: 'external',
  });
  return import(bundle.href);
}

/** @param {Figure} figure */
function figure({ name, value, unit, ...limit }) {
  const [holds, bound] =
    'atMost' in limit
      ? [value <= limit.atMost, `at most ${limit.atMost}`]
      : [value >= limit.atLeast, `at least ${limit.atLeast}`];
  if (!holds) short = true;
  const columns = [name.padEnd(48), value.toFixed(2).padStart(9), unit.padEnd(5), bound.padEnd(13)];
  console.log(`${columns.join('  ')}  ${holds ? 'ok' : 'short'}`);
}

/** @type {Bench['median']} */
async function median(times, measureOnce) {
  const values = [];
  for (let count = 0; count < times; count++) values.push(await measureOnce());
  values.sort((a, b) => a - b);
  // With an even number of values, this is the higher of the two in the middle.
  return values[Math.floor(times / 2)] ?? NaN;
}
