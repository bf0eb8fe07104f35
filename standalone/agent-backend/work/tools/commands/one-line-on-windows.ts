const COMMENT = /^(rem(\s|$)|::|#)/i;
/** Everything that follows one of these in the same line belongs to it. */
const GREEDY = /^(if|for)\s/i;

/**
 * Joins the lines of a command for the shell of Windows, which otherwise runs only the first. From a
 * file it would leave out what follows "npm …". The output is in UTF-8.
 */
export function asOneLine(command: string): string {
  const lines = command
    .replace(/\^\r?\n/g, '')
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => line && !COMMENT.test(line));
  const statements: string[] = [];
  let openBlocks = 0;
  for (const line of lines) {
    const last = statements.at(-1) ?? '';
    const isLinked = /[&|(]$/.test(last) || /^[&|)]/.test(line);
    if (isLinked || openBlocks > 0) {
      statements.splice(-1, 1, `${last}${isLinked ? '' : '&'}${line}`);
    } else {
      statements.push(line);
    }
    openBlocks += Number(line.endsWith('(')) - Number(line.startsWith(')'));
  }
  const closed = statements.map((one) => (GREEDY.test(one) ? `(${one})` : one));
  // A space before "&" would become part of what "echo" prints and "set" stores.
  return ['chcp 65001 >nul', ...closed].join('&');
}
