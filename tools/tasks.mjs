import { fileURLToPath } from 'node:url';
import { parseArgs } from 'node:util';
import { endWithNpm } from './npm-shell.mjs';
import { setUp } from './setup.mjs';

const USAGE = `npm run tasks -- --model http://127.0.0.1:8080/v1 [--name MODEL] [TASK…]
QUELIX_MODEL_KEY holds the key of a service that wants one.`;

const { model, name, tasks } = readOptions();
endWithNpm();
await setUp('app');
const { createServer } = await import('vite');
const server = await createServer({
  configFile: false,
  logLevel: 'error',
  server: { middlewareMode: true, ws: false, watch: null },
});
const script = fileURLToPath(
  new URL('../standalone/agent-backend/trial-tasks/measure.ts', import.meta.url),
);
try {
  const { measure } =
    /** @type {typeof import('../standalone/agent-backend/trial-tasks/measure.ts')} */ (
      await server.ssrLoadModule(script)
    );
  const access = { address: model, name, key: process.env.QUELIX_MODEL_KEY };
  process.exitCode = (await measure(access, tasks)) ? 0 : 1;
} catch (error) {
  console.error(error instanceof Error ? error.message : error);
  process.exitCode = 1;
} finally {
  // Until then, it loads what the script imports later.
  await server.close();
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
