import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

const root = fileURLToPath(new URL('..', import.meta.url));

/** Its time is that of the build's sources. */
export const buildStamp = join(root, 'dist/built');

/** The folders with the application's own code. */
export const codeFolders = [
  'api',
  'bridge',
  'browsers',
  'disk',
  'documents',
  'host',
  'loopback',
  'page',
  'standalone',
];

const sources = [
  ...codeFolders,
  ...['package-lock.json', 'package.json', 'tsconfig.json', 'vite.config.ts'],
  ...['tools/build.mjs', 'tools/host-bundles.mjs', 'tools/used-variables.mjs'],
];

/**
 * Builds the application if a source has changed. Uses a separate process, because building takes a
 * lot of memory.
 */
export async function provideBuild() {
  if (await buildIsCurrent()) return;
  console.error('Building…');
  const script = join(root, 'tools/build.mjs');
  const child = spawn(process.execPath, [script, '--when-needed'], {
    stdio: ['ignore', 'inherit', 'inherit'],
  });
  const [code] = await once(child, 'exit');
  if (code !== 0) process.exit(1);
}

export async function buildIsCurrent() {
  const built = await stat(buildStamp).catch(() => null);
  if (!built) return false;
  const changes = await Promise.all(sources.map((source) => lastChange(join(root, source))));
  return Math.max(...changes) < built.mtimeMs;
}

/**
 * Also checks folders, whose time changes when a file is removed.
 * @param {string} place
 * @returns {Promise<number>}
 */
async function lastChange(place) {
  const entry = await stat(place).catch(() => null);
  if (!entry) return 0;
  if (!entry.isDirectory()) return entry.mtimeMs;
  const names = await readdir(place);
  const changes = await Promise.all(names.map((name) => lastChange(join(place, name))));
  return Math.max(entry.mtimeMs, ...changes);
}
