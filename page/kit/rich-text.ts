import { escapeHtml } from '#api/escape-html.ts';

/**
 * What the user types mixes words with links, skills ("#report") and connectors ("@slack").
 * The text stays plain; these are views of it, so the pieces joined are always the whole text.
 */
export interface RichTextToken {
  type: 'url' | 'skill' | 'connector' | 'text';
  text: string;
}

const RICH_URL_PATTERN = /^https?:\/\/[^\s<>"'`“”‘’「」『』【】《》（），。、；：！？]+/i;

/** A skill's folder name may contain anything but spaces and characters that file names can't have. */
const RICH_SKILL_PATTERN =
  /^#[\p{L}\p{M}\p{N}_](?:[\p{L}\p{M}\p{N}\p{So}_+&~=%$-]|\([^\s()]*\)|[.'!](?=[\p{L}\p{N}_]))*/u;

const RICH_CONNECTOR_PATTERN = /^@[\p{L}\p{M}\p{N}._-]*[\p{L}\p{M}\p{N}_-]/u;

/** Where a token may start. The patterns below decide whether one does. */
const PIECE_START = /https?:\/\/|[#@]/gi;

/** The skills and connectors that exist, as they are written in a text. */
export type Mentions = Pick<ReadonlySet<string>, 'has'>;

/** Without `mentions`, everything that is written like one counts. */
export function tokenizeRichText(text: string, mentions?: Mentions): RichTextToken[] {
  const tokens: RichTextToken[] = [];
  let position = 0;
  while (position < text.length) {
    const found = readPiece(text, position) ?? [
      { type: 'text', text: text.slice(position, nextPieceStart(text, position + 1)) },
    ];
    for (const token of found) {
      const isMention = token.type === 'skill' || token.type === 'connector';
      const exists = !isMention || !mentions || mentions.has(token.text);
      tokens.push(exists ? token : { ...token, type: 'text' });
      position += token.text.length;
    }
  }
  return tokens;
}

function readPiece(text: string, position: number): RichTextToken[] | undefined {
  const rest = text.slice(position);
  const [link] = RICH_URL_PATTERN.exec(rest) ?? [];
  const url = link && trimRichUrl(link);
  if (url) {
    const tail = link.slice(url.length);
    return [{ type: 'url', text: url }, ...(tail ? [{ type: 'text', text: tail } as const] : [])];
  }
  const [skill] = RICH_SKILL_PATTERN.exec(rest) ?? [];
  if (skill) return [{ type: 'skill', text: skill }];
  const [connector] =
    (isConnectorMentionStart(text, position) && RICH_CONNECTOR_PATTERN.exec(rest)) || [];
  return connector ? [{ type: 'connector', text: connector }] : undefined;
}

function nextPieceStart(text: string, from: number): number {
  PIECE_START.lastIndex = from;
  for (let found = PIECE_START.exec(text); found; found = PIECE_START.exec(text)) {
    const { index } = found;
    const isStart =
      text[index] === '@'
        ? isConnectorMentionStart(text, index)
        : [RICH_URL_PATTERN, RICH_SKILL_PATTERN].some((pattern) => pattern.test(text.slice(index)));
    if (isStart) return index;
    PIECE_START.lastIndex = index + 1;
  }
  return text.length;
}

/** The "@" of an e-mail address starts no mention, but one after a Chinese word may. */
function isConnectorMentionStart(text: string, index: number): boolean {
  return index === 0 || !/[\w.%+-]/.test(text[index - 1] ?? '');
}

const OPENING: Record<string, string> = { ')': '(', ']': '[', '}': '{' };

/** Removes punctuation that belongs to the sentence around the link. */
function trimRichUrl(link: string): string {
  let url = link;
  for (;;) {
    const last = url.at(-1) ?? '';
    const opening = OPENING[last];
    const isSurplus = opening
      ? url.split(last).length > url.split(opening).length
      : /[.,;:!?*_~…]/.test(last);
    if (!isSurplus) break;
    url = url.slice(0, -1);
  }
  return /^https?:\/\/./i.test(url) ? url : '';
}

/** The address to open; null when it isn't a web address. */
export function normalizeRichUrl(text: string): string | null {
  if (!URL.canParse(text.trim())) return null;
  const { protocol, href } = new URL(text.trim());
  return protocol === 'https:' || protocol === 'http:' ? href : null;
}

/** Stable: equal texts always have the same hash. */
export function hashChipText(text: string): number {
  let hash = 0;
  for (let index = 0; index < text.length; index++) {
    hash = (Math.imul(hash, 31) + text.charCodeAt(index)) >>> 0;
  }
  return hash;
}

/** The name decides which way a chip runs, so that its mark stays before it. */
export const CHIP_BASE_CLASS =
  'rounded-4 box-decoration-clone px-1 py-0.5 font-medium [unicode-bidi:plaintext]';
export const CONNECTOR_CHIP_CLASS =
  'bg-ds-category-amber-background-default text-ds-category-amber-text-default';
/** A skill's chip has the one at `hashChipText`, modulo their number. */
export const SKILL_CHIP_CLASSES = [
  'bg-ds-category-purple-background-default text-ds-category-purple-text-default',
  'bg-ds-category-blue-background-default text-ds-category-blue-text-default',
  'bg-ds-category-teal-background-default text-ds-category-teal-text-default',
  'bg-ds-category-pink-background-default text-ds-category-pink-text-default',
  'bg-ds-category-green-background-default text-ds-category-green-text-default',
  'bg-ds-category-indigo-background-default text-ds-category-indigo-text-default',
];

const LINK_CLASS =
  'text-ds-information-text underline decoration-ds-border-information-default-default underline-offset-2';

/** For the field in which the user types. */
export function renderRichTextHtml(tokens: RichTextToken[]): string {
  return tokens.map(tokenHtml).join('');
}

function tokenHtml({ type, text }: RichTextToken): string {
  const shown = escapeHtml(text);
  switch (type) {
    case 'text':
      return shown.replaceAll('\n', '<br>');
    case 'url': {
      const address = normalizeRichUrl(text);
      if (!address) return shown;
      return `<a href="${escapeHtml(address)}" data-rich-url="1" class="${LINK_CLASS}">${shown}</a>`;
    }
    case 'connector':
      return chipHtml('data-rich-connector', CONNECTOR_CHIP_CLASS, shown);
    case 'skill': {
      const color = SKILL_CHIP_CLASSES[hashChipText(text) % SKILL_CHIP_CLASSES.length] ?? '';
      return chipHtml('data-rich-skill', color, shown);
    }
  }
}

function chipHtml(mark: string, color: string, shown: string): string {
  return `<span ${mark}="1" contenteditable="false" class="${CHIP_BASE_CLASS} ${color}">${shown}</span>`;
}

/** The token that the connector picker inserts into the text. */
export function buildConnectorToken(name: string): string {
  const word = name.replace(/[^\p{L}\p{M}\p{N}._-]+/gu, '-').replace(/\.+$/, '');
  return `@${word || '-'}`;
}

/** Whether the name is safe to use as a folder name. */
export function isOpenableSkillName(name: string): boolean {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what it looks for.
  return name !== '' && !/^\.+$|[/\\\u0000-\u001f\u007f]/.test(name);
}
