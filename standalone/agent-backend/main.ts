import { endOnSignal, listen } from '../http/service.ts';
import { takeEnvironment } from './environment.ts';
import { createBackend } from './server.ts';

/** The life of the agent backend, from its environment to its end. */
async function main(): Promise<void> {
  const environment = takeEnvironment(process.env);
  const { app, close } = createBackend(environment);
  const { server } = await listen(app, environment.port);
  // Runs that are at work are found interrupted at the next start, and can go on then.
  endOnSignal(server, close);
}

main().catch((error: Error) => {
  console.error(error.message);
  process.exit(1);
});
