import { fileURLToPath } from 'node:url';

const root = fileURLToPath(new URL('..', import.meta.url));

/**
 * Programs start in half the time with their packages inside. Those that they load only for some
 * tasks would make the others slower again, and stay outside.
 * @type {import('esbuild').Plugin}
 */
const packagesOfTheStart = {
  name: 'packages-of-the-start',
  setup(build) {
    build.onResolve({ filter: /^[^.#/]/ }, ({ kind, path, importer }) => {
      const isOurs = !importer.includes('node_modules');
      return isOurs && kind === 'dynamic-import' ? { path, external: true } : undefined;
    });
  },
};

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
  return [
    {
      ...shared,
      entryPoints: {
        main: 'host/main.ts',
        cloud: 'standalone/cloud/main.ts',
        'agent-backend': 'standalone/agent-backend/main.ts',
        'connection-owner': 'loopback/connection-owner.ts',
        'launched-browser': 'host/platform/agents-port/launched-browser.ts',
        'document-worker': 'host/services/files/documents/worker.ts',
      },
      outdir: folder,
      platform: 'node',
      format: 'esm',
      target: 'node20',
      sourcemap: true,
      plugins: [packagesOfTheStart],
      // It has programs of its own.
      external: ['@napi-rs/keyring'],
      banner: { js: PROVIDE_REQUIRE },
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
