import { parse, parseDocument } from 'yaml';

const FRONT_MATTER_FENCE = '---';

export interface SkillText {
  name: string;
  description: string;
  /** What agents read when they use the skill. */
  body: string;
}

/** Reads a SKILL.md; null when it has no name or no description. */
export function parseSkillMarkdown(text: string): SkillText | null {
  const { frontmatter, body } = splitFrontMatter(text);
  if (frontmatter === null) return null;
  const { name, description } =
    parseHeader(neededFields(frontmatter)) ??
    parseHeader(frontmatter) ??
    parseFrontMatterFields(frontmatter);
  if (name === undefined || description === undefined) return null;
  return { name: name.trim(), description: description.trim(), body: body.trim() };
}

/**
 * Returns the text in a form that backends can read. It stays as its author wrote it if it has a
 * name and a description; otherwise they are taken from the given ones.
 */
export function completeSkillMarkdown(
  text: string,
  given: Pick<SkillText, 'name' | 'description'>,
): { name: string; description: string; text: string } {
  const { frontmatter, body } = splitFrontMatter(text);
  const header = frontmatter === null ? null : readHeader(frontmatter);
  if (header) return { ...header, text };
  const fields = parseFrontMatterFields(frontmatter ?? '');
  const name = fields.name || given.name;
  const description = fields.description || given.description;
  return { name, description, text: buildSkillMarkdown({ name, description, body }) };
}

/** Changes the name in a text that has one, and nothing else. */
export function renameSkillMarkdown(text: string, name: string): string {
  const { frontmatter, body } = splitFrontMatter(text);
  const header = parseDocument(frontmatter ?? '', { uniqueKeys: false });
  header.set('name', name);
  return [
    FRONT_MATTER_FENCE,
    header.toString({ lineWidth: 0 }).trimEnd(),
    FRONT_MATTER_FENCE,
    body,
  ].join('\n');
}

export function buildSkillMarkdown({ name, description, body }: SkillText): string {
  const title = onOneLine(name);
  return [
    FRONT_MATTER_FENCE,
    `name: ${isPlainYaml(title) ? title : quote(title)}`,
    `description: ${quote(onOneLine(description))}`,
    FRONT_MATTER_FENCE,
    '',
    body,
  ].join('\n');
}

export function splitFrontMatter(text: string): { frontmatter: string | null; body: string } {
  const [first, ...lines] = text.replace(/^\uFEFF?\s*/, '').split('\n');
  const end = lines.findIndex((line) => line.trim() === FRONT_MATTER_FENCE);
  if (first?.trim() !== FRONT_MATTER_FENCE || end < 0) return { frontmatter: null, body: text };
  return {
    frontmatter: lines.slice(0, end).join('\n'),
    body: lines.slice(end + 1).join('\n'),
  };
}

type Header = Pick<SkillText, 'name' | 'description'>;

/** Parsing a longer text would hold up everything else for too long. */
const LONGEST_PARSED = 5000;
/** The fields that are needed, with the lines that belong to them. */
const NEEDED_FIELDS = /^(?:name|description)[^\S\n]*:.*(?:\n(?:[^\S\n].*)?)*/gm;

const MOST_REMEMBERED = 5000;
/** The same skills are listed again and again, and parsing takes by far the most time. */
const remembered = new Map<string, Header | null>();

function neededFields(frontmatter: string): string {
  return (frontmatter.match(NEEDED_FIELDS) ?? []).join('\n');
}

function readHeader(frontmatter: string): Header | null {
  const isLong = frontmatter.length > LONGEST_PARSED;
  return parseHeader(isLong ? neededFields(frontmatter) : frontmatter);
}

function parseHeader(yaml: string): Header | null {
  if (yaml.length > LONGEST_PARSED) return null;
  const known = remembered.get(yaml);
  if (known !== undefined) return known;
  if (remembered.size >= MOST_REMEMBERED) remembered.clear();
  const header = parseFields(yaml);
  remembered.set(yaml, header);
  return header;
}

function parseFields(yaml: string): Header | null {
  try {
    const fields = parse(yaml, { logLevel: 'error', prettyErrors: false }) ?? {};
    const [name, description] = [fields.name, fields.description].map((value) =>
      // Lists and placeholders such as "{{name}}" are better read as they are written.
      value instanceof Object ? '' : String(value ?? '').trim(),
    );
    return name && description ? { name, description } : null;
  } catch {
    return null;
  }
}

/** A field with the lines that belong to it: those further to the right, and empty ones. */
const FIELD = /^([^\S\n]*)([a-z_]\w*)[^\S\n]*:(.*(?:\n(?:\1[^\S\n].*|[^\S\n]*$))*)/gim;
/** Says that the text begins on the next line. */
const BLOCK_MARK = /^\s*[|>][-+\d]*\s*\n/;

/** Reads headers that are almost YAML, for example with a colon in an unquoted description. */
function parseFrontMatterFields(frontmatter: string): Record<string, string | undefined> {
  const fields = frontmatter.replaceAll('\r\n', '\n').matchAll(FIELD);
  return Object.fromEntries(
    [...fields].map(([, , key = '', value = '']) => [
      key.toLowerCase(),
      unquote(value.replace(BLOCK_MARK, '').replace(/\s+/g, ' ').trim()),
    ]),
  );
}

function unquote(value: string): string {
  const [, mark, inner = ''] = /^(["'])(.*)\1$/.exec(value) ?? [];
  if (mark === '"') return inner.replace(/\\([\\"])/g, '$1').trim();
  return mark ? inner.replaceAll("''", "'").trim() : value;
}

function quote(value: string): string {
  return `"${value.replace(/[\\"]/g, '\\$&')}"`;
}

/** Replaces line breaks, which would start another field or end the header. */
function onOneLine(value: string): string {
  return value.replace(/[\p{Cc}\u2028\u2029]+/gu, ' ').trim();
}

function isPlainYaml(value: string): boolean {
  try {
    // Backends may read YAML 1.1, in which more words are not plain text.
    return parse(`name: ${value}`, { version: '1.1' }).name === value;
  } catch {
    return false;
  }
}
