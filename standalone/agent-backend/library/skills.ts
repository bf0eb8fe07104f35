import { randomUUID } from 'node:crypto';
import { mkdir, readdir, readFile, realpath, rename, rm, stat, writeFile } from 'node:fs/promises';
import { dirname, join, relative, sep } from 'node:path';
import mime from 'mime';
import { parseSkillMarkdown, splitFrontMatter } from '#api/skill-markdown.ts';
import type { SkillFile, SkillImport, SkillSummary } from '#api/skills.ts';
import { isInside } from '#disk/inside.ts';
import { writeWholeFile } from '#disk/whole-file.ts';
import { Refused } from '../../http/routes.ts';
import { say } from '../../texts/index.ts';
import { readArchive } from './archive.ts';
import { findSkillPackages, isMainFile, MAIN_FILE, type SkillPackage } from './skill-packages.ts';

/** The skills on this computer. Each is a folder with a SKILL.md. */
export class Skills {
  constructor(readonly folder: string) {}

  async all(): Promise<SkillSummary[]> {
    const names = await readdir(this.folder).catch(() => []);
    const found = await Promise.all(
      names.map(async (skillDirName) => {
        // These are still being written.
        if (skillDirName.startsWith('.')) return [];
        const path = await findMainFile(join(this.folder, skillDirName));
        const text = path && (await readFile(path, 'utf8').catch(() => ''));
        const skill = text && parseSkillMarkdown(text);
        if (!path || !skill) return [];
        const { name, description } = skill;
        return [{ name, description, path, skillDirName, isExample: isExample(text) }];
      }),
    );
    return found.flat();
  }

  async read(name: string): Promise<string> {
    return readFile(await this.mainFileOf(name), 'utf8');
  }

  async write(name: string, content: string): Promise<void> {
    const folder = this.pathOf(name);
    await writeWholeFile((await findMainFile(folder)) ?? join(folder, MAIN_FILE), content);
  }

  async remove(name: string): Promise<void> {
    if (isExample(await this.read(name))) {
      throw new Refused(409, say('A skill that comes with Quelix stays'));
    }
    await rm(this.pathOf(name), { recursive: true });
  }

  async files(name: string): Promise<SkillFile[]> {
    const folder = this.pathOf(name);
    const entries = await readdir(folder, { recursive: true, withFileTypes: true }).catch(() => {
      throw new Refused(404, say('Skill not found'));
    });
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
    const folder = await realpath(this.pathOf(name)).catch(() => '');
    const file = await realpath(join(folder, path)).catch(() => '');
    if (!folder || !file || !isInside(folder, file)) throw new Refused(404, say('File not found'));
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
    const conflicts: NonNullable<SkillImport['conflicts']> = [];
    const added: SkillPackage[] = [];
    for (const one of packages) {
      const { folderName, name } = one;
      const exists = await stat(this.pathOf(folderName)).catch(() => null);
      if (exists && !replacements?.includes(folderName)) {
        conflicts.push({ folderName, skillName: name });
      } else added.push(one);
    }
    await this.add(added);
    // A request with replacements has already decided about every conflict.
    return conflicts.length > 0 && replacements === null
      ? { success: false, conflicts }
      : { success: true };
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
      for (const { draft, folderName } of drafts) await this.replace(folderName, draft);
    } finally {
      for (const { draft } of drafts) await rm(draft, { recursive: true, force: true });
    }
  }

  private async replace(name: string, draft: string): Promise<void> {
    const target = this.pathOf(name);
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
    return join(this.folder, `.${randomUUID()}`);
  }

  /** Returns the skill's folder. Refuses names that are paths. */
  private pathOf(name: string): string {
    if (!name || name.startsWith('.') || /[\\/]/.test(name)) {
      throw new Refused(422, say('This is no name of a skill'));
    }
    return join(this.folder, name);
  }

  private async mainFileOf(name: string): Promise<string> {
    const path = await findMainFile(this.pathOf(name));
    if (!path) throw new Refused(404, say('Skill not found'));
    return path;
  }
}

/** Skills made elsewhere may spell the file's name in another case. */
async function findMainFile(folder: string): Promise<string | null> {
  const names = await readdir(folder).catch((): string[] => []);
  const name = names.includes(MAIN_FILE) ? MAIN_FILE : names.find(isMainFile);
  return name ? join(folder, name) : null;
}

/** Whether the skill comes with the application. */
function isExample(text: string): boolean {
  return /^example:[^\S\n]*true\s*$/m.test(splitFrontMatter(text).frontmatter ?? '');
}
