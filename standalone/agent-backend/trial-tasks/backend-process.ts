import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdir, mkdtemp, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';
import { BACKEND_ENVIRONMENT, CAPABILITY_HEADER } from '#api/backend-environment.ts';
import { withInternet } from '#loopback/internet-variables.mjs';
import { hostBundles } from '../../../tools/host-bundles.mjs';
import { freePort } from '../../../tools/services.mjs';

const ROOT = fileURLToPath(new URL('../../..', import.meta.url));

export const PAGE_ORIGIN = 'https://page.test';
export const CAPABILITY = 'known to the page';

/** The headers of every request from the page. */
export const PAGE_HEADERS = { Origin: PAGE_ORIGIN, [CAPABILITY_HEADER]: CAPABILITY };

export interface BackendProcess {
  address: string;
  /** Ends it immediately, as if the computer lost power. */
  kill(): Promise<void>;
}

/** Bundles the backend like the application's build does. */
export async function bundleBackend() {
  // Inside the project, so that the bundle finds its packages.
  await mkdir(join(ROOT, 'dist'), { recursive: true });
  const folder = await mkdtemp(join(ROOT, 'dist/tasks-'));
  const program = join(folder, 'agent-backend.js');
  const [programs] = hostBundles(folder);
  await build({
    ...programs,
    entryPoints: {
      'agent-backend': 'standalone/agent-backend/main.ts',
      'agents-document-worker': 'standalone/agent-backend/work/tools/documents/document-worker.ts',
      'agents-folder-worker': 'standalone/agent-backend/changes/folder-worker.ts',
    },
    sourcemap: false,
  });

  return {
    /** Starts the backend with the data stored in `folder`, and waits until it listens. */
    start: (stored: string) => start(program, stored),
    remove: () => rm(folder, { recursive: true }),
  };
}

async function start(program: string, stored: string): Promise<BackendProcess> {
  const port = await freePort();
  const child = spawn(process.execPath, [program, String(process.pid)], {
    stdio: ['pipe', 'pipe', 'inherit'],
    env: {
      ...withInternet(process.env),
      [BACKEND_ENVIRONMENT.port]: String(port),
      [BACKEND_ENVIRONMENT.pageOrigins]: PAGE_ORIGIN,
      [BACKEND_ENVIRONMENT.home]: join(stored, 'home'),
      [BACKEND_ENVIRONMENT.data]: join(stored, 'data'),
    },
  });
  child.stdin.end(JSON.stringify({ capability: CAPABILITY }));
  const ended = once(child, 'exit');
  const early = ended.then(() => {
    throw new Error('The agent backend could not start');
  });
  await Promise.race([once(child.stdout, 'data'), early]);
  child.stdout.resume();
  return {
    address: `http://127.0.0.1:${port}`,
    async kill() {
      child.kill('SIGKILL');
      await ended;
    },
  };
}
