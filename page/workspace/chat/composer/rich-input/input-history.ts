/** One edit: at this position, `removed` was replaced by `inserted`. */
interface Change {
  at: number;
  removed: string;
  inserted: string;
  /** A single typed or deleted character, which can be merged with the next one. */
  isTyping: boolean;
}

export interface TextAndCaret {
  text: string;
  caret: number;
}

const MAX_CHANGES = 500;

/**
 * Undo and redo. The browser loses its own history whenever the field is re-rendered, which every
 * new chip requires.
 */
export class InputHistory {
  private changes: Change[] = [];
  /** How many changes are currently applied. */
  private appliedCount = 0;

  record(before: string, after: string): void {
    const change = changeBetween(before, after);
    if (!change) return;
    this.changes.length = this.appliedCount;
    const last = this.changes.at(-1);
    const joined = last && joinTyping(last, change);
    if (joined) this.changes.pop();
    this.changes.push(joined || change);
    if (this.changes.length > MAX_CHANGES) this.changes.shift();
    this.appliedCount = this.changes.length;
  }

  undo(text: string): TextAndCaret | undefined {
    const change = this.changes[this.appliedCount - 1];
    if (!change) return undefined;
    this.appliedCount--;
    return replace(text, change.at, change.inserted, change.removed);
  }

  redo(text: string): TextAndCaret | undefined {
    const change = this.changes[this.appliedCount];
    if (!change) return undefined;
    this.appliedCount++;
    return replace(text, change.at, change.removed, change.inserted);
  }

  clear(): void {
    this.changes = [];
    this.appliedCount = 0;
  }
}

function replace(text: string, at: number, old: string, wanted: string): TextAndCaret {
  return {
    text: text.slice(0, at) + wanted + text.slice(at + old.length),
    caret: at + wanted.length,
  };
}

function changeBetween(before: string, after: string): Change | undefined {
  if (before === after) return undefined;
  const shorter = Math.min(before.length, after.length);
  let at = 0;
  while (at < shorter && before[at] === after[at]) at++;
  let rest = 0;
  while (rest < shorter - at && before.at(-1 - rest) === after.at(-1 - rest)) rest++;
  const removed = before.slice(at, before.length - rest);
  const inserted = after.slice(at, after.length - rest);
  return { at, removed, inserted, isTyping: removed.length + inserted.length === 1 };
}

/** Typing is undone word by word, and consecutive deletions all at once. */
function joinTyping(last: Change, next: Change): Change | undefined {
  if (!last.isTyping || !next.isTyping) return undefined;
  if (last.inserted && next.inserted && next.at === last.at + last.inserted.length) {
    const isNewWord = /\s$/.test(last.inserted) && /\S/.test(next.inserted);
    return isNewWord ? undefined : { ...last, inserted: last.inserted + next.inserted };
  }
  if (last.removed && next.removed && next.at + 1 === last.at) {
    return { ...next, removed: next.removed + last.removed };
  }
  return undefined;
}
