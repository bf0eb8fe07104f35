/** Returns the text that is still to be written. If the output isn't the same as before, that is all of it. */
export function unwrittenText(written: string[], lines: string[]) {
  const last = written.length - 1;
  // Output only grows, unless its task was loaded again.
  const isContinuation = last < 0 || written[last] === lines[last];
  const text = lines
    .slice(isContinuation ? written.length : 0)
    .map((line) => `${line.replace(/\r?\n$/, '')}\r\n`)
    .join('');
  return { text, isContinuation };
}
