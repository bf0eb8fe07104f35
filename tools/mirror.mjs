import { parseArgs } from 'node:util';

const { values } = parseArgs({
  options: { minutes: { type: 'string' }, seed: { type: 'string' } },
});
if (values.minutes) process.env.QUELIX_MIRROR_MINUTES = values.minutes;
if (values.seed) process.env.QUELIX_MIRROR_SEED = values.seed;
process.argv.splice(2, Infinity, 'e2e/mirror');
await import('./test.mjs');
