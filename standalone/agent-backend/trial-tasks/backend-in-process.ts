import { join } from 'node:path';
import { endServer, listen } from '../../http/service.ts';
import type { Environment } from '../environment.ts';
import { findOutsideServices } from '../outside-services.ts';
import { createBackend } from '../server.ts';
import { readDocument } from '../work/tools/documents/read-document.ts';
import { CAPABILITY, PAGE_ORIGIN } from './backend-process.ts';

export type BackendInProcess = Awaited<ReturnType<typeof startBackend>>;

/** Starts a backend in the test's own process, with its data in `folder`. */
export async function startBackend(folder: string, more: Partial<Environment> = {}) {
  const environment: Environment = {
    port: 0,
    pageOrigins: [PAGE_ORIGIN],
    capability: CAPABILITY,
    home: join(folder, 'home'),
    data: join(folder, 'data'),
    serverUrl: null,
    browserPort: null,
    browserCookies: join(folder, 'cookies.json'),
    browser: null,
    broker: null,
    subscriptionApiUrl: null,
    services: findOutsideServices({}),
    isControlled: false,
    ...more,
  };
  const { app, close } = createBackend(environment, { launcher: '', readDocument });
  const { server, port } = await listen(app, environment.port);
  return {
    address: `http://127.0.0.1:${port}`,
    /** Ends it like a crash, without telling any run. */
    close() {
      endServer(server);
      void close();
    },
  };
}
