/** What is still to be written. Other output than before starts over. */
export function unwrittenText(written: string[], lines: string[]) {
  const last = written.length - 1;
  // Output only grows, unless its task was read anew.
  const isContinuation = last < 0 || written[last] === lines[last];
  const text = lines
    .slice(isContinuation ? written.length : 0)
    .map((line) => `${line.replace(/\r?\n$/, '')}\r\n`)
    .join('');
  return { text, isContinuation };
}
