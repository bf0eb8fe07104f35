import { rm } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import { build as bundle } from 'esbuild';
import { build as buildPage } from 'vite';

const root = fileURLToPath(new URL('..', import.meta.url));

/** Bundles the host into one file (packages stay outside) and the scripts that it puts into the page. */
export async function buildHost() {
  const shared = { absWorkingDir: root, bundle: true, logLevel: 'warning', sourcemap: true };
  await Promise.all([
    bundle({
      ...shared,
      entryPoints: ['host/main.ts'],
      outfile: 'dist/host/main.js',
      platform: 'node',
      format: 'esm',
      target: 'node20',
      packages: 'external',
    }),
    bundle({
      ...shared,
      sourcemap: false,
      minify: true,
      entryPoints: { 'page-script': 'bridge/page-script.ts', 'drawn-layer': 'host/platform/drawn/layer.ts' },
      outdir: 'dist/host',
      platform: 'browser',
      format: 'iife',
      target: 'es2023',
    }),
  ]);
}

export async function buildAll() {
  await rm(`${root}/dist`, { recursive: true, force: true });
  await Promise.all([buildHost(), buildPage({ root, logLevel: 'warn' })]);
}

if (process.argv[1] === fileURLToPath(import.meta.url)) await buildAll();
