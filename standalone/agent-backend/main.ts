import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { fileURLToPath } from 'node:url';
import { onlyLoads } from '#api/load-only.ts';
import { lockFolder } from '#loopback/folder-lock.ts';
import { routeThroughProxy } from '#loopback/internet.ts';
import { endOnSignal, endServer, listen } from '../http/service.ts';
import { createFolderReader } from './changes/folder-workers.ts';
import { readEnvironment } from './environment.ts';
import { createBackend } from './server.ts';
import { createDocumentReader } from './work/tools/documents/document-workers.ts';

/** The build puts them next to this program. */
const launcher = fileURLToPath(new URL('launched-browser.js', import.meta.url));
const documentWorker = new URL('agents-document-worker.js', import.meta.url);
const folderWorker = new URL('agents-folder-worker.js', import.meta.url);

/** Runs the agent backend, from its environment to its end. */
async function main(): Promise<void> {
  const secrets = JSON.parse((await text(process.stdin)) || '{}');
  const environment = readEnvironment(process.env, secrets);
  await routeThroughProxy();
  await lockFolder(join(environment.home, 'backend'), environment.pageOrigins[0]);
  const { app, close, endPrograms } = createBackend(environment, {
    launcher,
    readDocument: createDocumentReader(documentWorker),
    readManyFolders: createFolderReader(folderWorker),
  });
  process.once('exit', endPrograms);
  const { server } = await listen(app, environment.port);
  // Runs in progress count as interrupted at the next start, and can then be resumed.
  endOnSignal(() => {
    endServer(server);
    return close();
  });
  console.log('Listening');
}

if (!onlyLoads()) {
  main().catch((error: Error) => {
    console.error(error.message);
    process.exit(1);
  });
}
