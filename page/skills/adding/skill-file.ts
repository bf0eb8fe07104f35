import { decodeText } from '#api/decode-text.ts';
import { parseSkillMarkdown } from '#api/skill-markdown.ts';
import { extensionOf } from '#page/foundation/file-names.ts';
import type { NewSkill } from '../skills-store.ts';

const MARKDOWN_MAX_BYTES = 1024 * 1024;
const SKILL_ZIP_MAX_BYTES = 50 * 1024 * 1024;

export const SKILL_FILE_TYPES = '.skill,.md,.zip';

export type SkillFileContent =
  | { archive: Uint8Array<ArrayBuffer> }
  | { markdown: string }
  | 'other-type'
  | 'archive-too-large'
  | 'markdown-too-large';

/** Reads a file that the user wants to add, unless it is none or too large. */
export async function readSkillFile(file: File): Promise<SkillFileContent> {
  const isArchive = await isSkillArchive(file);
  if (isArchive === null) return 'other-type';
  if (isArchive) {
    if (file.size > SKILL_ZIP_MAX_BYTES) return 'archive-too-large';
    return { archive: new Uint8Array(await file.arrayBuffer()) };
  }
  if (file.size > MARKDOWN_MAX_BYTES) return 'markdown-too-large';
  return { markdown: decodeText(new Uint8Array(await file.arrayBuffer())) };
}

/** Null for a file that can't be a skill. */
async function isSkillArchive(file: File): Promise<boolean | null> {
  switch (extensionOf(file.name)) {
    case 'zip':
      return true;
    case 'md':
      return false;
    case 'skill':
      return (await file.slice(0, 4).text()) === 'PK\x03\x04';
    default:
      return null;
  }
}

/** A name and description for any Markdown file, even if it wasn't written as a skill. */
export function describeMarkdown(
  fileName: string,
  text: string,
): Pick<NewSkill, 'name' | 'description'> {
  const skill = parseSkillMarkdown(text);
  if (skill) return skill;
  const fallbackName = fileName.replace(/\.[^./]+$/, '');
  if (!text.startsWith('#')) return { name: fallbackName, description: '' };
  const [first = '', ...rest] = text.split('\n');
  const title = /^#\s+(.+)/.exec(first)?.[1]?.trim();
  const description = rest.map((line) => line.trim()).find((line) => line && !line.startsWith('#'));
  return { name: title || fallbackName, description: description ?? '' };
}

/** A new skill, enabled for all agents. */
export function newSkill(
  { name, description }: Pick<NewSkill, 'name' | 'description'>,
  filePath: string,
  fileContent: string,
): NewSkill {
  const scope = { isGlobal: true, selectedAgents: [] };
  return { name, description, filePath, fileContent, scope, enabled: true };
}
