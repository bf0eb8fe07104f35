import { parseArgs } from 'node:util';

const { values } = parseArgs({
  options: { minutes: { type: 'string' }, seed: { type: 'string' } },
});
if (values.minutes) process.env.QUELIX_MIRROR_MINUTES = values.minutes;
process.env.QUELIX_MIRROR_SEED = values.seed ?? String(Math.ceil(Math.random() * 1e9));
process.argv.splice(2, Infinity, 'e2e/mirror');
await import('./test.mjs');
