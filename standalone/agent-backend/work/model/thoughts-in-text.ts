const START = '<think>';
const END = '</think>';
/** Others, which always mark both ends. */
const OTHER_FORMS: [start: RegExp, end: string][] = [
  [/^\s*\[THINK\]/, '[/THINK]'],
  [/^\s*(?:<\|start\|>assistant)?<\|channel\|>(?:analysis|commentary)<\|message\|>/, '<|end|>'],
];
/** Where the answer itself begins after such thoughts. */
const ANSWER = /^\s*(?:<\|start\|>assistant)?<\|channel\|>final\s*<\|message\|>/;
/** What a server leaves at the end if it doesn't know the model's form. */
const LAST_MARKS = /(?:\s*(?:<\|(?:im_end|end|return|eot_id|endoftext)\|>|<end_of_turn>))+\s*$/;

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
  const after = written.lastIndexOf(END);
  if (after >= 0) return after + END.length;
  if (written.trimStart().startsWith(START)) return written.length;
  const end = OTHER_FORMS.find(([start]) => start.test(written))?.[1];
  if (!end) return 0;
  const last = written.replace(LAST_MARKS, '').lastIndexOf(end);
  return last < 0 ? written.length : last + end.length;
}

/** Returns what can be read of an answer that the model is still writing. */
export function withoutThoughtsSoFar(text: string, model: string): string {
  const isThoughtOver = text.includes(END);
  if (isThoughtOver && !text.trimStart().startsWith(START)) silentThinkers.add(model);
  return isThoughtOver || !silentThinkers.has(model) ? withoutThoughts(text) : '';
}
