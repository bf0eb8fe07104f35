import { decodeText } from '#api/decode-text.ts';
import { parseSkillMarkdown } from '#api/skill-markdown.ts';
import { toSkillDirName } from '#api/skill-names.ts';
import { say } from '../../texts/index.ts';
import { checkNames, type PackedFile } from './archive.ts';

export interface SkillPackage {
  /** Where its files were found; empty, or with a slash at the end. */
  folder: string;
  folderName: string;
  name: string;
  description: string;
  /** By path within the skill's folder. */
  files: PackedFile[];
}

export const MAIN_FILE = 'SKILL.md';
const MAIN_FILE_PATTERN = /^(.*\/)?skill\.md$/i;

export function isMainFile(path: string): boolean {
  return path.toLowerCase() === MAIN_FILE.toLowerCase();
}

/**
 * Each folder with a SKILL.md is a skill. It owns everything below it, including further SKILL.md
 * files.
 */
export async function findSkillPackages(files: PackedFile[]): Promise<SkillPackage[]> {
  const packages: SkillPackage[] = [];
  const owners: string[] = [];
  const known = new Set<string>();
  const candidates = files
    .flatMap((file) => {
      const found = MAIN_FILE_PATTERN.exec(file.path);
      return found ? [{ file, folder: found[1] ?? '' }] : [];
    })
    .sort((a, b) => a.folder.length - b.folder.length);
  for (const { file, folder } of candidates) {
    if (owners.some((outer) => folder.startsWith(outer))) continue;
    const text = decodeText(await file.read());
    const skill = parseSkillMarkdown(text);
    if (!skill) continue;
    owners.push(folder);
    const folderName = toSkillDirName(folder.split('/').at(-2) ?? skill.name);
    // Repositories keep copies for several programs, each in a folder of its own.
    const copy = `${folderName}\n${text}`;
    if (known.has(copy)) continue;
    known.add(copy);
    const own = files.filter(({ path }) => path.startsWith(folder));
    const link = own.find(({ isLink }) => isLink);
    if (link) throw new Error(say('A skill contains a symbolic link: {path}', { path: link.path }));
    packages.push({
      folder,
      folderName,
      name: skill.name,
      description: skill.description,
      files: own.map((one) => ({
        ...one,
        path: one.path.slice(folder.length),
        // Agents expect UTF-8.
        ...(one === file && { read: async () => Buffer.from(text) }),
      })),
    });
  }
  checkNames(packages.map(({ folderName }) => folderName));
  return packages;
}
