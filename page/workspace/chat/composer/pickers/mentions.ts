import { tokenizeRichText } from '#page/kit/rich-text.ts';

/** The position of the first standalone mention of the skill or connector. */
function findMention(text: string, mention: string): number {
  let start = 0;
  for (const token of tokenizeRichText(text)) {
    if (token.text === mention && token.type !== 'text') return start;
    start += token.text.length;
  }
  return -1;
}

export function hasMention(text: string, mention: string): boolean {
  return findMention(text, mention) >= 0;
}

/** Removes the mention from the text, or appends it. */
export function toggleMention(text: string, mention: string): string {
  const start = findMention(text, mention);
  if (start < 0) {
    const before = text.replace(/[^\S\n]+$/, '');
    const gap = before === '' || before.endsWith('\n') ? '' : ' ';
    return `${before}${gap}${mention} `;
  }
  const before = text.slice(0, start).replace(/[^\S\n]+$/, '');
  const after = text.slice(start + mention.length).replace(/^[^\S\n]+/, '');
  const isBetweenWords = /\S$/.test(before) && /^\S/.test(after);
  return `${before}${isBetweenWords ? ' ' : ''}${after}`;
}
