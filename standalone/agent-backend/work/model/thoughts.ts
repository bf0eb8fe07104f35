const START = '<think>';
const END = '</think>';

/** Models that mark only the end of their thoughts. */
const silentThinkers = new Set<string>();

/** Many services include the model's thoughts in its answer, some of them without the opening tag. */
export function withoutThoughts(text: string): string {
  const end = text.lastIndexOf(END);
  if (end >= 0) return text.slice(end + END.length).trim();
  return text.trimStart().startsWith(START) ? '' : text.trim();
}

/** Returns what can be read of an answer that the model is still writing. */
export function withoutThoughtsSoFar(text: string, model: string): string {
  const isThoughtOver = text.includes(END);
  if (isThoughtOver && !text.trimStart().startsWith(START)) silentThinkers.add(model);
  return isThoughtOver || !silentThinkers.has(model) ? withoutThoughts(text) : '';
}
