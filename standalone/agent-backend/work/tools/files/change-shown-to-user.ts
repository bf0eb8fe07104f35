import { say } from '../../../../texts/index.ts';
import { linesOf } from './read-in-parts.ts';

/** One after the other. What takes their place is shown whole: the user must know all that they approve. */
const MOST_REMOVED = 500;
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
  const shown = parts.flatMap(({ newStart, lines }) => [
    ...(before === null ? [] : [say('Line {number}:', { number: String(newStart) })]),
    ...withoutMostRemoved(lines),
  ]);
  return shown.join('\n');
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
    const isLast = !lines[index + 1]?.startsWith('-');
    return isLast ? say('… and {count} more lines', { count: removed - MOST_REMOVED }) : [];
  });
}
