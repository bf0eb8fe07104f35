import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdir, mkdtemp, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';
import { BACKEND_ENVIRONMENT, CAPABILITY_HEADER } from '#api/backend-environment.ts';
import { freePort } from '../../../tools/services.mjs';

const ROOT = fileURLToPath(new URL('../../..', import.meta.url));
const START_LIMIT_MS = 60_000;

const PAGE_ORIGIN = 'https://page.test';
const capability = 'known to the page';

/** The headers of every request from the page. */
export const PAGE_HEADERS = { Origin: PAGE_ORIGIN, [CAPABILITY_HEADER]: capability };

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
  await build({
    absWorkingDir: ROOT,
    entryPoints: ['standalone/agent-backend/main.ts'],
    outfile: program,
    bundle: true,
    platform: 'node',
    format: 'esm',
    target: 'node20',
    packages: 'external',
    logLevel: 'warning',
  });

  return {
    /** Starts the backend with the data stored in `folder`, and waits until it answers. */
    async start(stored: string): Promise<BackendProcess> {
      const port = await freePort();
      const child = spawn(process.execPath, [program, String(process.pid)], {
        stdio: ['pipe', 'ignore', 'inherit'],
        env: {
          ...process.env,
          [BACKEND_ENVIRONMENT.port]: String(port),
          [BACKEND_ENVIRONMENT.pageOrigins]: PAGE_ORIGIN,
          [BACKEND_ENVIRONMENT.home]: join(stored, 'home'),
          [BACKEND_ENVIRONMENT.data]: join(stored, 'data'),
        },
      });
      child.stdin.end(JSON.stringify({ capability }));
      const ended = once(child, 'exit');
      const backend = {
        address: `http://127.0.0.1:${port}`,
        async kill() {
          child.kill('SIGKILL');
          await ended;
        },
      };
      const deadline = Date.now() + START_LIMIT_MS;
      while (Date.now() < deadline && child.exitCode === null) {
        if (await fetch(`${backend.address}/health`).catch(() => null)) return backend;
        await new Promise((resolve) => setTimeout(resolve, 25));
      }
      await backend.kill();
      throw new Error('The agent backend does not answer');
    },
    remove: () => rm(folder, { recursive: true }),
  };
}
