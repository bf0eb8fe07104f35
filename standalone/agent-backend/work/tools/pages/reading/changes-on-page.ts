import { diffArrays } from 'diff';
import { shortLine } from '../../shorten.ts';

/** How much is shown before and after what was used, in characters. The more is new, the less. */
const NEAR = { most: 1500, least: 500 };
const MOST_NEW = 8000;
const COMPARING_LIMIT_MS = 1000;

interface Line {
  text: string;
  isNew: boolean;
}

/** Returns what is new, and what is near an element, in the order of the page. Null if the element is gone. */
export function changesAround(ref: string, text: string, before: string): string | null {
  const used = text.split('\n').findIndex((line) => line.includes(`[${ref}]`));
  if (used < 0) return null;
  const lines = compare(before, text);
  const shown = new Set<number>();
  let length = 0;
  let heading: number | undefined;
  for (const [index, line] of lines.entries()) {
    if (line.text.startsWith('# ')) heading = index;
    if (!line.isNew) continue;
    length += line.text.length;
    // A new price could otherwise seem to be that of something else.
    if (length <= MOST_NEW) shown.add(heading ?? index).add(index);
  }
  for (const step of [-1, 1]) {
    let room = Math.max(NEAR.least, NEAR.most - length / 2);
    for (let index = used; room > 0 && index >= 0 && index < lines.length; index += step) {
      if (!shown.has(index)) room -= lines[index]?.text.length ?? 0;
      shown.add(index);
    }
  }
  const parts = lines.map((line, index) => {
    if (shown.has(index)) return line.text;
    return index === 0 || shown.has(index - 1) ? '…' : null;
  });
  if (!parts.includes('…')) return text;
  const rest =
    length > MOST_NEW
      ? 'Not all that is new is shown here: read_page shows it.'
      : 'Only what has not changed is left out: read_page shows it.';
  return [...parts.filter((part) => part !== null), rest].join('\n');
}

/** Returns the lines that weren't there before, or not so often. */
export function newLines(text: string, before: string): string[] {
  const known = new Map<string, number>();
  for (const line of before.split('\n')) known.set(line, (known.get(line) ?? 0) + 1);
  return text.split('\n').filter((line) => {
    const left = known.get(line) ?? 0;
    known.set(line, left - 1);
    return line && left <= 0;
  });
}

/** Returns the lines that came in between, also those that say the same as others, such as a price. */
export function addedText(before: string, now: string): string {
  const added = compare(before, now).filter(({ isNew }) => isNew);
  return added.map(({ text }) => `${text}\n`).join('');
}

/** Says in a line what is no longer there. */
export function goneText(before: string, now: string): string {
  const gone = addedText(now, before).replace(/ ?\[e\d+\] ?/g, '');
  const lines = gone.split('\n').filter(Boolean);
  return lines.length > 0 ? `No longer on the page: ${shortLine(lines.join('; '))}` : '';
}

function compare(before: string, now: string): Line[] {
  const options = { timeout: COMPARING_LIMIT_MS };
  const changes = diffArrays(before.split('\n'), now.split('\n'), options);
  if (!changes) {
    const added = new Set(newLines(now, before));
    return now.split('\n').map((text) => ({ text, isNew: added.has(text) }));
  }
  return changes.flatMap(({ value, added, removed }) =>
    removed ? [] : value.map((text) => ({ text, isNew: added })),
  );
}
