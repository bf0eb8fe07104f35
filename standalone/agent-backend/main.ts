import { text } from 'node:stream/consumers';
import { fileURLToPath } from 'node:url';
import { endOnSignal, listen } from '../http/service.ts';
import { readEnvironment } from './environment.ts';
import { routeThroughProxy } from './proxy.ts';
import { createBackend } from './server.ts';

/** Built beside this program. */
const launcher = fileURLToPath(new URL('launched-browser.js', import.meta.url));

/** The life of the agent backend, from its environment to its end. */
async function main(): Promise<void> {
  const secrets = JSON.parse((await text(process.stdin)) || '{}');
  const environment = readEnvironment(process.env, secrets);
  await routeThroughProxy(process.env);
  const { app, close } = createBackend(environment, launcher);
  const { server } = await listen(app, environment.port);
  // Runs that are at work are found interrupted at the next start, and can go on then.
  endOnSignal(server, close);
  console.log('Listening');
}

main().catch((error: Error) => {
  console.error(error.message);
  process.exit(1);
});
