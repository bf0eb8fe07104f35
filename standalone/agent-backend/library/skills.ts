import { randomUUID } from 'node:crypto';
import { cp, mkdir, readFile, realpath, rename, rm, stat, writeFile } from 'node:fs/promises';
import { dirname, join, relative, sep } from 'node:path';
import mime from 'mime';
import { decodeText } from '#api/decode-text.ts';
import { parseSkillMarkdown } from '#api/skill-markdown.ts';
import { numberNames } from '#api/skill-names.ts';
import type { SkillFile, SkillImport, SkillSummary } from '#api/skills.ts';
import { isInside } from '#disk/inside.ts';
import { listTree } from '#disk/list-tree.ts';
import { replaceText } from '#disk/replace-text.ts';
import { checkAssetPath } from '../../bundles/manifest.ts';
import { Refused } from '../../http/routes.ts';
import { say } from '../../texts/index.ts';
import { readArchive } from './archive.ts';
import { findSkillPackages, MAIN_FILE, type SkillPackage } from './find-skills.ts';
import { findMainFile, type SkillFolder, type SkillFolders } from './skill-folders.ts';

/** The skills that one account sees: its own, and those that come with the application. */
export class Skills {
  constructor(private readonly folders: SkillFolders) {}

  async all(): Promise<SkillSummary[]> {
    return withOwnNames(await this.asWritten());
  }

  /** Several skills may have the same name. */
  private async asWritten(): Promise<SkillSummary[]> {
    const names = (await this.folders.names()).sort();
    const found = await Promise.all(
      names.map(async (skillDirName) => {
        const folder = await this.folders.find(skillDirName);
        const path = folder && (await findMainFile(folder.path));
        const text = path && (await readText(path).catch(() => ''));
        const skill = text && parseSkillMarkdown(text);
        if (!folder || !path || !skill) return [];
        const { name, description } = skill;
        return [{ name, description, path, skillDirName, isExample: folder.isExample }];
      }),
    );
    return found.flat();
  }

  async read(name: string): Promise<string> {
    const path = await findMainFile((await this.find(name)).path);
    if (!path) throw notFound();
    return readText(path);
  }

  async write(name: string, content: string): Promise<void> {
    const known = await this.folders.find(name);
    const folder = await this.folders.reserve(name);
    // The account gets a copy of a skill that others see, too.
    if (known?.isExample) await cp(known.path, folder, { recursive: true });
    await replaceText((await findMainFile(folder)) ?? join(folder, MAIN_FILE), content);
  }

  async remove(name: string): Promise<void> {
    const { path, isExample } = await this.find(name);
    if (isExample) throw new Refused(409, say('A skill that comes with Quelix stays'));
    await rm(path, { recursive: true });
  }

  async files(name: string): Promise<SkillFile[]> {
    const { path: folder } = await this.find(name);
    const entries = await listTree(folder);
    return Promise.all(
      entries
        .filter((entry) => entry.isFile())
        .map(async (entry) => {
          const path = join(entry.parentPath, entry.name);
          return {
            path: relative(folder, path).replaceAll(sep, '/'),
            size: (await stat(path)).size,
            mimeType: mime.getType(entry.name) ?? 'application/octet-stream',
          };
        }),
    );
  }

  async findFile(name: string, path: string): Promise<string> {
    const folder = await realpath((await this.find(name)).path);
    const file = await realpath(join(folder, path)).catch(() => '');
    if (!isInside(folder, file)) throw new Refused(404, say('File not found'));
    return file;
  }

  /**
   * Adds the skills in the archive. Existing skills are reported, or replaced if the user chose to.
   */
  async import(bytes: Uint8Array, replacements: string[] | null): Promise<SkillImport> {
    const packages = await findSkillPackages(await readArchive(bytes));
    if (packages.length === 0) {
      return {
        success: false,
        error: say('The archive holds no SKILL.md with a name and a description'),
      };
    }
    if (process.platform === 'win32') {
      for (const { folderName, files } of packages) {
        for (const { path } of files) checkAssetPath(`${folderName}/${path}`);
      }
    }
    const conflicts: NonNullable<SkillImport['conflicts']> = [];
    const added: SkillPackage[] = [];
    // The page joins the names with commas, which can also be part of one.
    const mayReplace = (folder: string) => `,${replacements?.join()},`.includes(`,${folder},`);
    const replaced = findReplaced(packages, await this.asWritten());
    const taken = new Set<string>();
    for (const one of packages) {
      const known = replaced.get(one);
      if (known !== undefined && !mayReplace(known)) {
        conflicts.push({ folderName: known, skillName: one.name });
        continue;
      }
      const folderName = known ?? (await this.freeFolder(one.folderName, taken));
      taken.add(folderName.toLowerCase());
      added.push({ ...one, folderName });
    }
    await this.add(added);
    // A request with replacements has already decided about every conflict.
    return conflicts.length > 0 && replacements === null
      ? { success: false, conflicts }
      : { success: true };
  }

  private async freeFolder(wanted: string, taken: ReadonlySet<string>): Promise<string> {
    const isTaken = async (name: string) =>
      taken.has(name.toLowerCase()) || (await this.folders.find(name)) !== null;
    let free = wanted;
    for (let number = 2; await isTaken(free); number++) free = `${wanted}-${number}`;
    return free;
  }

  /** Prepares all skills before moving the first into place, so that a failure changes nothing. */
  private async add(packages: SkillPackage[]): Promise<void> {
    const drafts = packages.map((one) => ({ ...one, draft: this.hiddenPath() }));
    try {
      for (const { draft, files } of drafts) {
        for (const { path, isExecutable, read } of files) {
          const place = join(draft, path);
          await mkdir(dirname(place), { recursive: true });
          await writeFile(place, await read(), { mode: isExecutable ? 0o755 : 0o644 });
        }
      }
      for (const { draft, folderName } of drafts) {
        await this.replace(await this.folders.reserve(folderName), draft);
      }
    } finally {
      for (const { draft } of drafts) await rm(draft, { recursive: true, force: true });
    }
  }

  private async replace(target: string, draft: string): Promise<void> {
    await mkdir(dirname(target), { recursive: true });
    const former = this.hiddenPath();
    const hadFormer = await rename(target, former).then(
      () => true,
      () => false,
    );
    try {
      await rename(draft, target);
    } catch (error) {
      if (hadFormer) await rename(former, target);
      throw error;
    }
    await rm(former, { recursive: true, force: true });
  }

  private hiddenPath(): string {
    return join(this.folders.common, `.${randomUUID()}`);
  }

  private async find(name: string): Promise<SkillFolder> {
    const folder = await this.folders.find(name);
    if (!folder) throw notFound();
    return folder;
  }
}

/** Returns the folders of the skills that have exactly the names of those in the packages. */
function findReplaced(packages: SkillPackage[], skills: SkillSummary[]): Map<SkillPackage, string> {
  const known = new Map<string, string[]>();
  for (const { name, skillDirName } of skills) {
    const folders = known.get(name);
    if (folders) folders.push(skillDirName);
    else known.set(name, [skillDirName]);
  }
  const replaced = new Map<SkillPackage, string>();
  // Of several with one name, each first gets the folder that an earlier import has put it in.
  for (const isOwnFolder of [true, false]) {
    for (const one of packages) {
      const folders = replaced.has(one) ? [] : (known.get(one.name) ?? []);
      const index = isOwnFolder ? folders.indexOf(one.folderName) : 0;
      const [folder] = index < 0 ? [] : folders.splice(index, 1);
      if (folder !== undefined) replaced.set(one, folder);
    }
  }
  return replaced;
}

/** Numbers skills whose names are taken by others before them. */
export function withOwnNames(skills: SkillSummary[]): SkillSummary[] {
  const ownName = numberNames();
  return skills.map((skill) => ({ ...skill, name: ownName(skill.name) }));
}

export async function readText(path: string): Promise<string> {
  return decodeText(await readFile(path));
}

function notFound(): Refused {
  return new Refused(404, say('Skill not found'));
}
