import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { createServer as createHttpServer } from 'node:http';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { context } from 'esbuild';
import { createServer } from 'vite';
import { hostBundles } from './host-bundles.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));
const hostFolder = join(root, 'dist/host');
const pageHost = 'quelix.app.internal';
/** How long the host may take to end before it is killed. */
const patience = 10_000;
/** The host's exit code when the page has asked for a restart. */
const startAnew = 75;

/**
 * Runs the application from its sources. Changes to the page appear at once, and changes to the
 * host restart it. Ends when the user closes the window.
 * @param {string[]} parameters The host's own.
 */
export async function develop(parameters) {
  const pageUrl = await servePage();
  /** @type {import('node:child_process').ChildProcess | null} */
  let host = null;
  let restart = Promise.resolve();
  let ending = false;

  async function stopHost() {
    const leaving = host;
    host = null;
    if (!leaving || leaving.exitCode !== null || leaving.signalCode !== null) return;
    const gone = once(leaving, 'exit');
    leaving.kill('SIGTERM');
    const force = setTimeout(() => leaving.kill('SIGKILL'), patience);
    await gone;
    clearTimeout(force);
  }

  async function startHost() {
    await stopHost();
    if (ending) return;
    const started = spawn(process.execPath, [join(hostFolder, 'main.js'), ...parameters], {
      stdio: 'inherit',
      env: { ...process.env, QUELIX_PAGE_URL: pageUrl },
    });
    host = started;
    started.on('exit', (code) => {
      if (host !== started) return;
      // The user has closed the window. After a crash, the next change may fix the problem.
      if (code === 0) process.exit(0);
      if (code === startAnew) {
        restart = restart.then(startHost);
        return;
      }
      console.error(`The host ended with code ${code}; it starts again when a source changes.`);
    });
  }

  for (const signal of /** @type {const} */ (['SIGINT', 'SIGTERM', 'SIGHUP'])) {
    process.on(signal, async () => {
      ending = true;
      await restart;
      await stopHost();
      process.exit(0);
    });
  }

  /** @type {NodeJS.Timeout | undefined} */
  let soon;
  const bundles = hostBundles(hostFolder);
  const unfinished = new Set(bundles);
  for (const options of bundles) {
    const watched = await context({
      ...options,
      plugins: [
        ...(options.plugins ?? []),
        {
          name: 'restart-host',
          setup: (build) =>
            build.onEnd(({ errors }) => {
              if (errors.length > 0) return;
              unfinished.delete(options);
              if (unfinished.size > 0) return;
              // A change may affect several bundles.
              clearTimeout(soon);
              soon = setTimeout(() => {
                restart = restart.then(startHost);
              }, 100);
            }),
        },
      ],
    });
    await watched.watch();
  }
}

/** The window keeps the page's usual address, and the host forwards its requests to this server. */
async function servePage() {
  const server = createHttpServer().listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = /** @type {import('node:net').AddressInfo} */ (server.address());
  const vite = await createServer({
    configFile: join(root, 'vite.config.ts'),
    // A page of another mode would sign out the user of the built one, whose storage it shares.
    mode: 'production',
    server: {
      middlewareMode: true,
      allowedHosts: [pageHost],
      cors: { origin: `https://${pageHost}` },
      // The host can't forward WebSockets, so the page connects directly.
      hmr: { server, protocol: 'ws', host: '127.0.0.1', clientPort: port },
    },
  });
  server.on('request', vite.middlewares);
  return `http://127.0.0.1:${port}`;
}
