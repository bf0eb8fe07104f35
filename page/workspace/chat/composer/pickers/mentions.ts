import { tokenizeRichText } from '#page/kit/rich-text.ts';

/** Where the skill or connector first stands in the text as a mention of its own. */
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

/** Takes the mention out of the text, or puts it at its end. */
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
