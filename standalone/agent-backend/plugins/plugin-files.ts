import { createHash } from 'node:crypto';
import { lstat, readFile, readlink, stat } from 'node:fs/promises';
import { isAbsolute, join, relative, sep } from 'node:path';
import { listTree } from '#disk/list-tree.ts';
import { Refused } from '../../http/routes.ts';
import { say } from '../../texts/index.ts';
import { checkFiles, MAC_FILE, type PackedFile, readArchive } from '../library/archive.ts';

/** Where a plugin's folder can have its manifest: many keep it in a hidden folder of its own. */
const MANIFEST = /^(.*?\/)??(?:\.[\w-]*plugin\/)?plugin\.json$/;

export interface PluginFile {
  /** Relative to the plugin's folder. */
  path: string;
  content: Buffer;
  isExecutable: boolean;
  isLink: boolean;
  digest: string;
}

export interface PluginFiles {
  files: PluginFile[];
  manifest: PluginFile | null;
  /** The folders of further plugins beside it, such as in a repository that collects them. */
  others: string[];
}

/** Reads a plugin's folder or archive without running any of it. */
export async function readPlugin(source: string): Promise<PluginFiles> {
  const packed = await readSource(source);
  // An archive may contain the plugin in a folder.
  const manifests = packed
    .flatMap(({ path }) => {
      const found = MANIFEST.exec(path);
      return found ? [{ path, folder: found[1] ?? '' }] : [];
    })
    .sort(
      (a, b) =>
        a.folder.length - b.folder.length ||
        a.path.length - b.path.length ||
        (a.path < b.path ? -1 : 1),
    );
  const { folder = '', path: manifestPath } = manifests[0] ?? {};
  const files: PluginFile[] = [];
  for (const { path, isExecutable, isLink, read } of packed) {
    if (!path.startsWith(folder)) continue;
    const content = await read();
    const digest = digestOf(content);
    files.push({ path: path.slice(folder.length), content, isExecutable, isLink, digest });
  }
  files.sort((a, b) => (a.path < b.path ? -1 : 1));
  const manifest = files.find(({ path }) => folder + path === manifestPath) ?? null;
  const folders = new Set(manifests.map((one) => one.folder));
  const others = [...folders].filter((other) => !other.startsWith(folder));
  return { files, manifest, others };
}

async function readSource(source: string): Promise<PackedFile[]> {
  const stats = isAbsolute(source) ? await stat(source).catch(() => null) : null;
  if (stats?.isDirectory()) return readFolder(source);
  if (stats?.isFile()) return readArchive(await readFile(source));
  throw new Refused(404, say('The Agent Plugin is no longer there'));
}

async function readFolder(folder: string): Promise<PackedFile[]> {
  const files: PackedFile[] = [];
  for (const entry of await listTree(folder)) {
    const place = join(entry.parentPath, entry.name);
    const path = relative(folder, place).replaceAll(sep, '/');
    // The plugin's own Git history isn't part of it.
    if (/^\.git(\/|$)/.test(path) || MAC_FILE.test(path)) continue;
    const isLink = entry.isSymbolicLink();
    if (!entry.isFile() && !isLink) continue;
    const { size, mode } = await lstat(place);
    const isExecutable = !isLink && (mode & 0o111) !== 0;
    const read = async () => (isLink ? Buffer.from(await readlink(place)) : readFile(place));
    files.push({ path, size, isExecutable, isLink, read });
  }
  checkFiles(files);
  return files;
}

export function digestOf(content: string | Uint8Array): string {
  return `sha256:${createHash('sha256').update(content).digest('hex')}`;
}

/** Returns one digest for a set of files, whatever their order. */
export function treeDigest(files: Pick<PluginFile, 'path' | 'digest'>[]): string {
  const lines = files.map(({ path, digest }) => `${path}\0${digest}\n`);
  return digestOf(lines.sort().join(''));
}
