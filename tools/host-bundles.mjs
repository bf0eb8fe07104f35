import { fileURLToPath } from 'node:url';

const root = fileURLToPath(new URL('..', import.meta.url));

/**
 * The host and the standalone services that it starts, each in one file (packages stay outside), and beside
 * them the scripts that the host puts into the page.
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
        'agent-backend': 'standalone/agent-backend/main.ts',
        cloud: 'standalone/cloud/main.ts',
        'connection-owner': 'disk/connection-owner.ts',
        'launched-browser': 'host/platform/agents-port/launched-browser.ts',
        'document-worker': 'host/services/files/documents/worker.ts',
      },
      outdir: folder,
      platform: 'node',
      format: 'esm',
      target: 'node20',
      packages: 'external',
      sourcemap: true,
    },
    {
      ...shared,
      entryPoints: {
        'page-script': 'bridge/page-script.ts',
        'drawn-layer': 'host/platform/drawn/layer.ts',
      },
      outdir: folder,
      platform: 'browser',
      format: 'iife',
      target: 'es2023',
      minify: true,
    },
  ];
}
