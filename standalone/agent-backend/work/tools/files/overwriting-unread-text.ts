import { basename } from 'node:path';
import type { KeptPart } from './edit-passage.ts';
import type { Place, ShownPart } from './read-in-parts.ts';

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

interface Learned {
  known: Known;
  /**
   * Set if a call has read the file: the number of the answer with that call, and what the model knew when it
   * gave it. It sees what was read only afterwards.
   */
  before?: { answer: number; known: Known | undefined };
}

/** What has happened in the agent's conversation. */
export interface Progress {
  /** How many answers the model has given. */
  answers: number;
  /** How often a summary has taken the place of what the agent knew. */
  summaries: number;
  /**
   * Returns the results that the model had seen when it gave its latest answer. `isTaskAlone` leaves out those of
   * earlier tasks.
   */
  resultsSeen(isTaskAlone?: boolean): { result: string; call: { input: unknown } }[];
}

interface Edit {
  before: string | null;
  text: string;
  kept: KeptPart[];
}

/** What an agent knows of the files that it has read or written. */
export class KnownTexts {
  private readonly texts = new Map<string, Learned>();
  /** The files that the answer with this number has read until now, be they text or not. */
  private latest = { answer: 0, paths: new Set<string>() };

  constructor(private readonly progress: () => Progress) {}

  read(path: string, text: string, { from, to }: ShownPart): void {
    const start = positionOf(text, from);
    const end = positionOf(text, to);
    const known = this.knownOf(this.texts.get(path)?.known, text);
    const unread = known.unread.flatMap((range) => [
      { start: range.start, end: Math.min(range.end, start) },
      { start: Math.max(range.start, end), end: range.end },
    ]);
    const isWhole = start === 0 && end === text.length;
    const before = { answer: this.progress().answers, known: this.seen(path) };
    this.texts.set(path, {
      before,
      known: {
        text,
        unread: unread.filter((range) => range.start < range.end),
        summaries: isWhole ? undefined : known.summaries,
      },
    });
  }

  opened(path: string): void {
    const { answers: answer } = this.progress();
    if (this.latest.answer !== answer) this.latest = { answer, paths: new Set() };
    this.latest.paths.add(path);
  }

  /** Returns the files that the model hadn't seen yet when it gave its latest answer, which reads them. */
  justOpened(): string[] {
    const { answer, paths } = this.latest;
    if (answer !== this.progress().answers || paths.size === 0) return [];
    const inputs = this.progress()
      .resultsSeen()
      .flatMap(({ result, call }) =>
        result.startsWith('Error: ') ? [] : JSON.stringify(call.input),
      );
    return [...paths].filter(
      (path) => !this.seen(path) && !inputs.some((input) => input.includes(basename(path))),
    );
  }

  wrote(path: string, text: string): void {
    this.texts.set(path, { known: { text, unread: [] } });
  }

  edited(path: string, edit: Edit): void {
    const learned = this.texts.get(path);
    if (!learned) return;
    const { known, before } = learned;
    this.texts.set(path, {
      known: afterEdit(known, edit),
      before: before && { ...before, known: before.known && afterEdit(before.known, edit) },
    });
  }

  /** Throws if the agent would lose something that it doesn't know when it replaces this text. */
  refuseUnread(path: string, text: string, name: string): void {
    const known = this.seen(path);
    const hasJustRead = known !== this.texts.get(path)?.known;
    if (!known && !hasJustRead) {
      throw new Error(`${name} exists. Read it before you change it. ${UNLESS_MEANT}`);
    }
    const { unread } = this.knownOf(known, text);
    if (unread.length === 0) return;
    if (hasJustRead) {
      throw new Error(
        `You had not seen ${name} yet when you wrote this. Write it now that you have read it. ${UNLESS_MEANT}`,
      );
    }
    if (known?.text !== text) {
      throw new Error(`${name} has changed since you read it. Read it again. ${UNLESS_MEANT}`);
    }
    const lines = unread.slice(0, MOST_NAMED).map((range) => linesIn(text, range));
    const more = unread.length > MOST_NAMED ? ' and more' : '';
    throw new Error(
      `You don't know all of ${name}, and these lines would be lost: ${lines.join(', ')}${more}. Change it with edit_file, or read them first. ${UNLESS_MEANT}`,
    );
  }

  /** What the model knew when it gave its latest answer. */
  private seen(path: string): Known | undefined {
    const { known, before } = this.texts.get(path) ?? {};
    return before?.answer === this.progress().answers ? before.known : known;
  }

  private knownOf(known: Known | undefined, text: string): Known {
    const { summaries } = this.progress();
    const isForgotten = known?.summaries !== undefined && known.summaries < summaries;
    if (known?.text === text && !isForgotten) return known;
    return { text, unread: text ? [{ start: 0, end: text.length }] : [], summaries };
  }
}

function afterEdit(known: Known, { before, text, kept }: Edit): Known {
  // Otherwise the agent still doesn't know what others have changed.
  if (before === null || known.text !== before) return known;
  const unread = kept.flatMap(({ start, end, moved }) =>
    known.unread
      .map((range) => ({
        start: afterBreaks(before, Math.max(range.start, start)),
        end: Math.min(range.end, end),
      }))
      .filter((range) => range.start < range.end)
      .map((range) => ({ start: range.start + moved, end: range.end + moved })),
  );
  return { ...known, text, unread };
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
