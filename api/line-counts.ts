export interface LineCounts {
  added: number;
  removed: number;
}

/** Beyond this a change is hardly readable, and counting it would make the window wait. */
const MAX_DIFF_EDIT_DISTANCE = 5000;

/** A last line without a break counts as ended like the first one. */
function splitTextLines(text: string): string[] {
  if (!text) return [];
  const [lineBreak] = text.match(/\r?\n/) ?? ['\n'];
  const lines = text.endsWith('\n') ? text : text + lineBreak;
  return lines.slice(0, -1).split('\n');
}

/** Returns null when more than `MAX_DIFF_EDIT_DISTANCE` lines differ. */
export function countLineChanges(before: string, after: string): LineCounts | null {
  const old = splitTextLines(before);
  const current = splitTextLines(after);
  let start = 0;
  while (start < Math.min(old.length, current.length) && old[start] === current[start]) start += 1;
  let end = 0;
  const rest = Math.min(old.length, current.length) - start;
  while (end < rest && old.at(-1 - end) === current.at(-1 - end)) end += 1;

  const distance = myersEditDistance(
    old.slice(start, old.length - end),
    current.slice(start, current.length - end),
    MAX_DIFF_EDIT_DISTANCE,
  );
  if (distance === null) return null;
  const growth = current.length - old.length;
  return { added: (distance + growth) / 2, removed: (distance - growth) / 2 };
}

/** How many lines the shortest script inserts and deletes, by Myers' greedy algorithm. */
function myersEditDistance(old: string[], current: string[], maximum: number): number | null {
  const bound = Math.min(maximum, old.length + current.length);
  const offset = bound + 1;
  /** How far each diagonal has got in the old lines. */
  const reached = new Int32Array(2 * bound + 3);
  const at = (diagonal: number) => reached[offset + diagonal] ?? 0;
  for (let distance = 0; distance <= bound; distance += 1) {
    for (let diagonal = -distance; diagonal <= distance; diagonal += 2) {
      const inserts =
        diagonal === -distance || (diagonal !== distance && at(diagonal - 1) < at(diagonal + 1));
      let x = inserts ? at(diagonal + 1) : at(diagonal - 1) + 1;
      while (x < old.length && x - diagonal < current.length && old[x] === current[x - diagonal]) {
        x += 1;
      }
      reached[offset + diagonal] = x;
      if (x >= old.length && x - diagonal >= current.length) return distance;
    }
  }
  return null;
}
