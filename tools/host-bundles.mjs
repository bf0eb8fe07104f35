import { fileURLToPath } from 'node:url';

const root = fileURLToPath(new URL('..', import.meta.url));

/** Packages with programs of their own. */
const NATIVE = ['@lydell/node-pty', '@napi-rs/keyring'];

/** Some packages are still written for `require`. */
const PROVIDE_REQUIRE = `import { createRequire as requireFrom } from 'node:module';
const require = requireFrom(import.meta.url);`;

/**
 * Returns the bundles of the host, of the standalone services that it starts, and of the scripts
 * that it injects into the page.
 * @param {string} folder
 * @returns {import('esbuild').BuildOptions[]}
 */
export function hostBundles(folder) {
  /** @type {import('esbuild').BuildOptions} */
  const shared = { absWorkingDir: root, bundle: true, logLevel: 'warning' };
  /** @type {import('esbuild').BuildOptions} */
  const program = {
    ...shared,
    outdir: folder,
    platform: 'node',
    format: 'esm',
    target: 'node20',
    sourcemap: true,
  };
  return [
    {
      ...program,
      // The window waits for these two. With their packages inside they start in half the time.
      entryPoints: { main: 'host/main.ts', cloud: 'standalone/cloud/main.ts' },
      external: NATIVE,
      banner: { js: PROVIDE_REQUIRE },
    },
    {
      ...program,
      entryPoints: {
        'agent-backend': 'standalone/agent-backend/main.ts',
        'connection-owner': 'loopback/connection-owner.ts',
        'launched-browser': 'host/platform/agents-port/launched-browser.ts',
        'document-worker': 'host/services/files/documents/worker.ts',
      },
      packages: 'external',
    },
    {
      ...shared,
      entryPoints: {
        'page-script': 'bridge/page-script.ts',
        'drawn-layer': 'host/platform/drawn-over-page/page-side.ts',
      },
      outdir: folder,
      platform: 'browser',
      format: 'iife',
      target: 'es2023',
      minify: true,
    },
  ];
}
