import { fileURLToPath } from 'node:url';
import { parseArgs } from 'node:util';
import { endWithNpm } from './npm-shell.mjs';
import { setUp } from './setup.mjs';

const USAGE = `npm run tasks -- --model http://127.0.0.1:8080/v1 [--name MODEL] [TASK…]
QUELIX_MODEL_KEY holds the key of a service that wants one.`;

const { model, name, tasks } = readOptions();
endWithNpm();
await setUp('app');
const { runnerImport } = await import('vite');
const script = fileURLToPath(
  new URL('../standalone/agent-backend/trial-tasks/measure.ts', import.meta.url),
);
/** @type {{ module: typeof import('../standalone/agent-backend/trial-tasks/measure.ts') }} */
const { module } = await runnerImport(script, { configFile: false, logLevel: 'error' });
try {
  const access = { address: model, name, key: process.env.QUELIX_MODEL_KEY };
  process.exitCode = (await module.measure(access, tasks)) ? 0 : 1;
} catch (error) {
  console.error(error instanceof Error ? error.message : error);
  process.exitCode = 1;
}

function readOptions() {
  try {
    const { values, positionals } = parseArgs({
      options: { model: { type: 'string' }, name: { type: 'string' } },
      allowPositionals: true,
    });
    const { model, name } = values;
    if (model && URL.canParse(model)) return { model, name, tasks: positionals };
  } catch (error) {
    console.error(error instanceof Error ? error.message : error);
  }
  console.error(USAGE);
  process.exit(1);
}
