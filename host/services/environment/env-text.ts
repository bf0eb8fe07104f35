/**
 * Reads and edits the text of an environment file. The application writes only inside a block of
 * its own; all other lines are the user's.
 */
const BLOCK_START = '# === MCP INTEGRATION ENV START ===';
const BLOCK_END = '# === MCP INTEGRATION ENV END ===';

export function setValue(text: string, key: string, value: string): string {
  const line = `${key}=${value}`;
  const lines = text.split('\n');
  const block = findBlock(lines);
  if (!block) {
    const before = text === '' || text.endsWith('\n') ? text : `${text}\n`;
    return `${before}${BLOCK_START}\n${line}\n${BLOCK_END}\n`;
  }
  const managed = lines.slice(block.start, block.end);
  const place = managed.findLastIndex((other) => other.startsWith(`${key}=`));
  if (place < 0) managed.push(line);
  else managed[place] = line;
  return lines.toSpliced(block.start, block.end - block.start, ...managed).join('\n');
}

export function removeValue(text: string, key: string): string {
  const lines = text.split('\n');
  const block = findBlock(lines);
  if (!block) return text;
  const kept = lines.filter(
    (line, index) => index < block.start || index >= block.end || !line.startsWith(`${key}=`),
  );
  return kept.join('\n');
}

/** As everywhere, the last line with the key wins. */
export function readValue(text: string, key: string): string | null {
  const line = text.split('\n').findLast((line) => line.startsWith(`${key}=`));
  if (line === undefined) return null;
  const value = line.slice(key.length + 1).trim();
  return /^(["'])(.*)\1$/.exec(value)?.[2] ?? value;
}

/** Finds the lines between the markers. Ignores a marker without its counterpart. */
function findBlock(lines: string[]): { start: number; end: number } | null {
  let start: number | null = null;
  for (const [index, line] of lines.entries()) {
    if (line.trimEnd() === BLOCK_START) start = index + 1;
    else if (line.trimEnd() === BLOCK_END && start !== null) return { start, end: index };
  }
  return null;
}
