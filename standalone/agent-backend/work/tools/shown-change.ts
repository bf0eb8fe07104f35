import { say } from '../../../texts/index.ts';
import { linesOf } from './text-parts.ts';

const MOST_LINES = 500;
/** One after the other, if there are too many lines: what takes their place must be seen, too. */
const MOST_REMOVED = 200;
/** Comparing texts that differ more would hold up everything else. */
const MOST_EDITS = 1000;

interface Part {
  newStart: number;
  /** With "+", "-" or a blank in front. */
  lines: string[];
}

/**
 * Returns the changed lines of a file, which the user reads before they allow the change. `before` is
 * null for a new file.
 */
export async function showChange(before: string | null, after: string): Promise<string> {
  const parts = await compare(before ?? '', after);
  const all = parts.flatMap(({ newStart, lines }) => [
    ...(before === null ? [] : [say('Line {number}:', { number: String(newStart) })]),
    ...lines,
  ]);
  if (all.length <= MOST_LINES) return all.join('\n');
  const lines = withoutMostRemoved(all);
  const rest = lines.length - MOST_LINES;
  return [...lines.slice(0, MOST_LINES), ...(rest > 0 ? [andMore(rest)] : [])].join('\n');
}

async function compare(before: string, after: string): Promise<Part[]> {
  const { structuredPatch } = await import('diff');
  const options = { context: 3, maxEditLength: MOST_EDITS };
  const patch = structuredPatch('', '', before, after, '', '', options);
  if (!patch) return [replaceFromFirstChange(linesOf(before), linesOf(after))];
  return patch.hunks.map(({ newStart, lines }) => ({
    newStart,
    // Leaves out remarks about the end of the file, and carriage returns.
    lines: lines.filter((line) => !line.startsWith('\\')).map((line) => line.replace('\r', '')),
  }));
}

function replaceFromFirstChange(old: string[], current: string[]): Part {
  let same = 0;
  while (same < old.length && old[same] === current[same]) same += 1;
  const removed = old.slice(same).map((line) => `-${line}`);
  const added = current.slice(same).map((line) => `+${line}`);
  return { newStart: same + 1, lines: [...removed, ...added] };
}

function withoutMostRemoved(lines: string[]): string[] {
  let removed = 0;
  return lines.flatMap((line, index) => {
    removed = line.startsWith('-') ? removed + 1 : 0;
    if (removed <= MOST_REMOVED) return line;
    return lines[index + 1]?.startsWith('-') ? [] : andMore(removed - MOST_REMOVED);
  });
}

/** The user must know that there is more to approve. */
function andMore(count: number): string {
  return say('… and {count} more lines', { count });
}
