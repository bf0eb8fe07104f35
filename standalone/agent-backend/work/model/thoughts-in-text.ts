const START = '<think>';
const END = '</think>';
/**
 * Both, unless the end stands between quotation marks: then the text speaks of it. A mark after a word closes
 * something else.
 */
const TAGS = /(?<!\w[\w.!?])(["'`])<\/think>\\?\1|[“„«‘「『]<\/think>[”“»’」』]|<\/?think>/g;
/** Only the next letter tells whether this is such an end. */
const UNDECIDED = /["'`“„«‘「『]<\/think>\\?$/;
/** Others, which always mark both ends. */
const OTHER_FORMS: [start: RegExp, end: string][] = [
  [/^\s*\[THINK\]/, '[/THINK]'],
  [/^\s*(?:<\|start\|>assistant)?<\|channel\|>(?:analysis|commentary)<\|message\|>/, '<|end|>'],
];
/** Where the answer itself begins after such thoughts. */
const ANSWER = /^\s*(?:<\|start\|>assistant)?<\|channel\|>final\s*<\|message\|>/;
/** What a server leaves at the end if it doesn't know the model's form. */
const LAST_MARKS = /(?:(?:<\|(?:im_end|end|return|eot_id|endoftext)\|>|<end_of_turn>)\s*)+$/;

/** Models that mark only the end of their thoughts. */
const silentThinkers = new Set<string>();

/** Many services include the model's thoughts in its answer, some of them without the opening tag. */
export function withoutThoughts(written: string): string {
  return written.slice(endOfThoughts(written)).replace(ANSWER, '').replace(LAST_MARKS, '').trim();
}

/** Returns the thoughts that such an answer includes. */
export function thoughtsIn(written: string): string {
  return written.slice(0, endOfThoughts(written));
}

function endOfThoughts(written: string): number {
  const marked = markedEnd(written);
  if (marked > 0) return marked;
  if (written.trimStart().startsWith(START)) return written.length;
  const end = OTHER_FORMS.find(([start]) => start.test(written))?.[1];
  if (!end) return 0;
  const last = written.replace(LAST_MARKS, '').lastIndexOf(end);
  return last < 0 ? written.length : last + end.length;
}

/** Returns 0 if no tag ends them. */
function markedEnd(written: string): number {
  const isOpened = written.trimStart().startsWith(START);
  let end = 0;
  for (const { 0: tag, index } of written.matchAll(TAGS)) {
    if (tag === END) end = index + END.length;
    // From here on, the answer itself is about thoughts.
    if (tag === START && (!isOpened || end > 0)) break;
  }
  return end;
}

/** Returns what can be read of an answer that the model is still writing. */
export function withoutThoughtsSoFar(written: string, model: string): string {
  const text = written.replace(UNDECIDED, '');
  const isThoughtOver = markedEnd(text) > 0;
  if (isThoughtOver && !text.trimStart().startsWith(START)) silentThinkers.add(model);
  return isThoughtOver || !silentThinkers.has(model) ? withoutThoughts(text) : '';
}
