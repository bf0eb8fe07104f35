/*
 * Keeps the files of each Space's profile in two sibling folders, one for installed files and one
 * for chosen files. Lookups by reference try the chosen folder first, while listing and
 * `readPrepared` use the installed one alone. `replace` writes a complete draft beside them and
 * leaves it to the caller to accept or discard it. Lists are cached in memory until `accept` or
 * `remove` changes the files behind them.
 */
import { randomUUID } from 'node:crypto';
import { mkdir, readFile, realpath, rename, rm, stat, writeFile } from 'node:fs/promises';
import { dirname, join, relative, sep } from 'node:path';
import mime from 'mime';
import { type BundleAsset, stripBundleScheme } from '#api/workspace-bundles.ts';
import { safeId } from '#disk/folder-names.ts';
import { isInside } from '#disk/inside.ts';
import { listTree } from '#disk/list-tree.ts';
import { writeWholeFile } from '#disk/whole-file.ts';
import { checkAssetPath, isAssetPath, sha256 } from '../../bundles/manifest.ts';

export interface AssetFile {
  content: Uint8Array;
  isExecutable: boolean;
}

/** The files that Spaces' profiles refer to with "bundle://". */
export class ProfileAssets {
  /**
   * Holds promises rather than results, so calls that overlap share one pass over the files.
   */
  private readonly lists = new Map<string, Promise<BundleAsset[]>>();

  constructor(private readonly folder: string) {}

  /** Contains the files that came with a plugin or a bundle. */
  folderOf(spaceId: string): string {
    return join(this.folder, safeId(spaceId));
  }

  /** Contains the files that the user chose one by one. They take precedence. */
  private chosenOf(spaceId: string): string {
    return `${this.folderOf(spaceId)}.chosen`;
  }

  /**
   * Needs no change to `lists`, because `readList` doesn't look at chosen files.
   */
  async choose(spaceId: string, path: string, content: Uint8Array): Promise<void> {
    await writeWholeFile(join(this.chosenOf(spaceId), checkAssetPath(path)), content);
  }

  /** Returns null if there is no such file. */
  async find(spaceId: string, reference: string): Promise<string | null> {
    const path = stripBundleScheme(reference);
    if (!isAssetPath(path)) return null;
    for (const folder of [this.chosenOf(spaceId), this.folderOf(spaceId)]) {
      // Links are resolved on both sides before the comparison, so a link that leads out of the
      // folder is skipped. The folder itself is resolved only after a file was found, since
      // `realpath` would reject for a missing folder.
      const file = await realpath(join(folder, path)).catch(() => null);
      if (!file || !isInside(await realpath(folder), file)) continue;
      // A folder of this name among the chosen files doesn't hide an installed file.
      if ((await stat(file)).isFile()) return file;
    }
    return null;
  }

  async read(spaceId: string, reference: string): Promise<Uint8Array | null> {
    const file = await this.find(spaceId, reference);
    return file === null ? null : readFile(file);
  }

  /**
   * Reads one of the files that `list` returned, which may have changed since. Returns null if it
   * is gone.
   */
  readPrepared(spaceId: string, path: string): Promise<Uint8Array | null> {
    // The `catch` covers only the reading. Whatever `checkAssetPath` throws reaches the caller at
    // once, not through the promise.
    return readFile(join(this.folderOf(spaceId), checkAssetPath(path))).catch(() => null);
  }

  list(spaceId: string): Promise<BundleAsset[]> {
    const known = this.lists.get(spaceId) ?? this.readList(spaceId);
    this.lists.set(spaceId, known);
    return known;
  }

  private async readList(spaceId: string): Promise<BundleAsset[]> {
    const folder = this.folderOf(spaceId);
    // A folder that can't be listed counts as empty, and that result is cached too.
    const entries = await listTree(folder).catch(() => []);
    const files = entries.filter((entry) => entry.isFile());
    const assets = await Promise.all(
      files.map(async (entry): Promise<BundleAsset> => {
        const place = join(entry.parentPath, entry.name);
        const content = await readFile(place);
        // Paths are relative and use slashes on every platform. One execute bit is enough for
        // `executable`: 0o755 & 0o111 is 0o111, but 0o644 & 0o111 is 0.
        return {
          logical_path: relative(folder, place).replaceAll(sep, '/'),
          content_digest: sha256(content),
          media_type: mime.getType(entry.name) ?? 'application/octet-stream',
          size_bytes: content.length,
          provenance: 'agent_plugin',
          executable: ((await stat(place)).mode & 0o111) !== 0,
        };
      }),
    );
    // Compares code units, so the order depends neither on the locale nor on how the tree was
    // read.
    return assets.sort((a, b) => (a.logical_path < b.logical_path ? -1 : 1));
  }

  async remove(spaceId: string): Promise<void> {
    for (const folder of [this.chosenOf(spaceId), this.folderOf(spaceId)]) {
      await rm(folder, { recursive: true, force: true });
    }
    this.lists.delete(spaceId);
  }

  /**
   * Writes the files to a temporary folder. They replace the old ones once the profile has been
   * saved.
   */
  async replace(spaceId: string, files: Map<string, AssetFile>) {
    const folder = this.folderOf(spaceId);
    // A sibling of the final folder, so that `rename` stays within one file system. The random
    // part keeps simultaneous drafts of a Space apart.
    const draft = `${folder}.${randomUUID()}`;
    // Does no harm after `accept`, when the draft has moved away, because `force` ignores missing
    // folders.
    const discard = () => rm(draft, { recursive: true, force: true });
    try {
      await mkdir(draft, { recursive: true });
      for (const [path, { content, isExecutable }] of files) {
        const place = join(draft, checkAssetPath(path));
        await mkdir(dirname(place), { recursive: true });
        await writeFile(place, content, { mode: isExecutable ? 0o755 : 0o644 });
      }
    } catch (error) {
      await discard();
      throw error;
    }
    return {
      accept: async (): Promise<void> => {
        await rm(this.chosenOf(spaceId), { recursive: true, force: true });
        // The old folder has to go first: `rename` fails if its target is a folder with content.
        await rm(folder, { recursive: true, force: true });
        await rename(draft, folder);
        this.lists.delete(spaceId);
      },
      discard,
    };
  }
}
