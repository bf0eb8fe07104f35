import { diffLines } from 'diff';

/** How much is shown before and after what was used, in characters. */
const NEAR = 1500;
const MOST_NEW_LINES = 20;
const COMPARING_LIMIT_MS = 1000;

/** Returns the text near an element, and what is new in the rest. Null if the element is gone. */
export function changesAround(ref: string, text: string, before: string): string | null {
  const at = text.indexOf(`[${ref}]`);
  if (at < 0) return null;
  const start = at > NEAR ? text.lastIndexOf('\n', at - NEAR) + 1 : 0;
  const end = text.indexOf('\n', at + NEAR);
  const near = text.slice(start, end < 0 ? undefined : end);
  if (near === text) return text;
  const rest = `${text.slice(0, start)}\n${end < 0 ? '' : text.slice(end)}`;
  const added = newLines(rest, before).slice(0, MOST_NEW_LINES);
  const news = added.length > 0 ? `New elsewhere:\n${added.join('\n')}\n…\n` : '';
  return `${start > 0 ? '…\n' : ''}${near}\n…\n${news}read_page shows the rest.`;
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
  const changes = diffLines(`${before}\n`, `${now}\n`, { timeout: COMPARING_LIMIT_MS });
  if (!changes) return `${newLines(now, before).join('\n')}\n`;
  const added = changes.filter((change) => change.added);
  return added.map(({ value }) => value).join('');
}
