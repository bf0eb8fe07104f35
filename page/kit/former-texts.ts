/** What the texts of a field were meant for, as an undo or redo may bring each of them back. */
export class FormerTexts<Meaning> {
  private readonly meanings = new Map<string, Meaning>();
  private isShrinking = false;

  /** To be called with each change. Returns what `next` was meant for if `isBack` says that it was there before. */
  change(
    last: string,
    next: string,
    meaning: Meaning,
    isBack: boolean,
  ): { meaning: Meaning } | undefined {
    const wasShrinking = this.isShrinking;
    this.isShrinking = next.length < last.length;
    const beginsToShrink = this.isShrinking && !wasShrinking;
    if (last && (beginsToShrink || !next || isBack)) {
      // The latest one comes last.
      this.meanings.delete(last);
      this.meanings.set(last, meaning);
    }
    return isBack && next ? this.find(next) : undefined;
  }

  /** Of a text that was deleted letter by letter only the whole is known, but each letter may come back alone. */
  private find(text: string): { meaning: Meaning } | undefined {
    const known = [...this.meanings].reverse();
    const found =
      known.find(([one]) => one === text) ?? known.find(([one]) => one.startsWith(text));
    return found && { meaning: found[1] };
  }
}
