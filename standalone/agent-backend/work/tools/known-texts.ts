import type { KeptPart } from './edited-text.ts';
import type { Place, ShownPart } from './text-parts.ts';

const MOST_NAMED = 5;
const UNLESS_MEANT = 'If its text should go, use a command.';

/** From one character of a text up to another, which isn't part of it. */
interface Range {
  start: number;
  end: number;
}

interface Known {
  /** The file's text when the agent last read or changed it. */
  text: string;
  /** What the agent hasn't read of it. */
  unread: Range[];
  /** Set if the agent read it in pieces: how often it had forgotten its work by then. */
  summaries?: number;
}

interface Edit {
  before: string | null;
  text: string;
  kept: KeptPart[];
}

/** What an agent knows of the files that it has read or written. */
export class KnownTexts {
  private readonly texts = new Map<string, Known>();

  /** `summaries` returns how often a summary has taken the place of what the agent knew. */
  constructor(private readonly summaries: () => number) {}

  read(path: string, text: string, { from, to }: ShownPart): void {
    const start = positionOf(text, from);
    const end = positionOf(text, to);
    const known = this.knownOf(path, text);
    const unread = known.unread.flatMap((range) => [
      { start: range.start, end: Math.min(range.end, start) },
      { start: Math.max(range.start, end), end: range.end },
    ]);
    const isWhole = start === 0 && end === text.length;
    this.texts.set(path, {
      text,
      unread: unread.filter((range) => range.start < range.end),
      summaries: isWhole ? undefined : known.summaries,
    });
  }

  wrote(path: string, text: string): void {
    this.texts.set(path, { text, unread: [] });
  }

  edited(path: string, { before, text, kept }: Edit): void {
    const known = this.texts.get(path);
    // Otherwise the agent still doesn't know what others have changed.
    if (before === null || known?.text !== before) return;
    const unread = kept.flatMap(({ start, end, moved }) =>
      known.unread
        .map((range) => ({
          start: afterBreaks(before, Math.max(range.start, start)),
          end: Math.min(range.end, end),
        }))
        .filter((range) => range.start < range.end)
        .map((range) => ({ start: range.start + moved, end: range.end + moved })),
    );
    this.texts.set(path, { ...known, text, unread });
  }

  /** Throws if the agent would lose something that it doesn't know when it replaces this text. */
  refuseUnread(path: string, text: string, name: string): void {
    const known = this.texts.get(path);
    if (!known) throw new Error(`${name} exists. Read it before you change it. ${UNLESS_MEANT}`);
    const { unread } = this.knownOf(path, text);
    if (unread.length === 0) return;
    if (known.text !== text) {
      throw new Error(`${name} has changed since you read it. Read it again. ${UNLESS_MEANT}`);
    }
    const lines = unread.slice(0, MOST_NAMED).map((range) => linesIn(text, range));
    const more = unread.length > MOST_NAMED ? ' and more' : '';
    throw new Error(
      `You don't know all of ${name}, and these lines would be lost: ${lines.join(', ')}${more}. Change it with edit_file, or read them first. ${UNLESS_MEANT}`,
    );
  }

  private knownOf(path: string, text: string): Known {
    const known = this.texts.get(path);
    const summaries = this.summaries();
    const isForgotten = known?.summaries !== undefined && known.summaries < summaries;
    if (known?.text === text && !isForgotten) return known;
    return { text, unread: text ? [{ start: 0, end: text.length }] : [], summaries };
  }
}

function positionOf(text: string, { line, column }: Place): number {
  let start = 0;
  for (let number = 1; number < line; number++) {
    const end = text.indexOf('\n', start);
    if (end < 0) return text.length;
    start = end + 1;
  }
  return Math.min(start + column - 1, text.length);
}

/** The end of a line that the agent has written isn't news. */
function afterBreaks(text: string, position: number): number {
  const length = /^[\r\n]*/.exec(text.slice(position, position + 2))?.[0].length ?? 0;
  return position + length;
}

/** As in "12" or "40–58". */
function linesIn(text: string, { start, end }: Range): string {
  const lineAt = (position: number) => text.slice(0, position).split('\n').length;
  const [first, last] = [lineAt(start), lineAt(end - 1)];
  return first === last ? `${first}` : `${first}–${last}`;
}
