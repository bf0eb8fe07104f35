import { escapeHtml } from '#page/kit/escape-html.ts';

/** A piece of a message. All pieces together are the message, character by character. */
export interface RichTextToken {
  /** "skill" begins with "#", "connector" with "@". */
  type: 'url' | 'skill' | 'connector' | 'text';
  text: string;
}

/** A full stop or an apostrophe belongs to a name only when the name goes on behind it. */
const NAME = String.raw`[\p{L}\p{N}_](?:[\p{L}\p{M}\p{N}_+-]|[.&'](?=[\p{L}\p{N}-])|\([\p{L}\p{N}_.-]+\))*`;
const MENTION_OR_LINK = new RegExp(
  [
    String.raw`(?<![\p{L}\p{N}])(?:https?:\/\/|www\.)[^\s<>"。、，；：！？）」』】]+`,
    `#${NAME}`,
    // Not that of an e-mail address.
    String.raw`(?<![\p{L}\p{N}_.+-])@${NAME}`,
  ].join('|'),
  'giu',
);

export function tokenizeRichText(text: string): RichTextToken[] {
  const tokens: RichTextToken[] = [];
  let end = 0;
  for (const { 0: match, index } of text.matchAll(MENTION_OR_LINK)) {
    const type = match.startsWith('#') ? 'skill' : match.startsWith('@') ? 'connector' : 'url';
    const found = type === 'url' ? trimRichUrl(match) : match;
    if (index > end) tokens.push({ type: 'text', text: text.slice(end, index) });
    tokens.push({ type, text: found });
    end = index + found.length;
  }
  if (end < text.length) tokens.push({ type: 'text', text: text.slice(end) });
  return tokens;
}

/** What ends the sentence or closes the bracket around a link isn't part of it. */
function trimRichUrl(link: string): string {
  const trimmed = link.replace(/[.,;:!?'*_~]+$/, '');
  const isInBrackets =
    trimmed.endsWith(')') && trimmed.split(')').length > trimmed.split('(').length;
  if (isInBrackets) return trimRichUrl(trimmed.slice(0, -1));
  return trimmed;
}

/** The address to open; null for a text that names none. */
export function normalizeRichUrl(link: string): string | null {
  const address = /^www\./i.test(link) ? `https://${link}` : link;
  if (!URL.canParse(address)) return null;
  const { protocol, href } = new URL(address);
  return protocol === 'https:' || protocol === 'http:' ? href : null;
}

/** How a connector is named in a message; read back as one token. */
export function buildConnectorToken(name: string): string {
  const word = name.replace(/[^\p{L}\p{M}\p{N}._-]+/gu, '-').replace(/^[.-]+|[.-]+$/g, '');
  return `@${word}`;
}

/** Inline: into a block Chromium would put the caret when the user goes to the end of the line. */
export const CHIP_BASE_CLASS =
  'rounded-4 box-decoration-clone px-1 py-0.5 font-medium whitespace-nowrap';
export const CONNECTOR_CHIP_CLASS =
  'bg-ds-bg-information-subtle-default text-ds-text-information-strong-default';
export const SKILL_CHIP_CLASSES = [
  'bg-ds-bg-success-default-default/25',
  'bg-ds-bg-workforce-default-default/25',
  'bg-ds-bg-document-default-default/25',
  'bg-ds-bg-single-agent-default-default/25',
  'bg-ds-bg-browser-default-default/25',
  'bg-ds-bg-warning-default-default/25',
];
const LINK_CLASS =
  'text-ds-text-information-default-default underline decoration-ds-border-information-default-default underline-offset-2';

/** The same for the same text, so that a skill has one colour everywhere. */
export function hashChipText(text: string): number {
  let hash = 0;
  for (const character of text) hash = (hash * 31 + (character.codePointAt(0) ?? 0)) >>> 0;
  return hash;
}

/** For the field that the message is written in. */
export function renderRichTextHtml(tokens: readonly RichTextToken[]): string {
  return tokens.map(renderToken).join('');
}

function renderToken({ type, text }: RichTextToken): string {
  const shown = escapeHtml(text);
  if (type === 'text') return shown.replaceAll('\n', '<br>');
  if (type === 'url') {
    const address = normalizeRichUrl(text);
    if (!address) return shown;
    return `<a data-rich-url="1" href="${escapeHtml(address)}" class="${LINK_CLASS}">${shown}</a>`;
  }
  const color =
    type === 'connector'
      ? CONNECTOR_CHIP_CLASS
      : SKILL_CHIP_CLASSES[hashChipText(text) % SKILL_CHIP_CLASSES.length];
  return `<span data-rich-${type}="1" contenteditable="false" class="${CHIP_BASE_CLASS} ${color}">${shown}</span>`;
}
