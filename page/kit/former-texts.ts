/**
 * What the texts of a field were meant for, as an undo or redo may bring each of them back. The browser and our
 * own field undo a run of deletions at once, so that only its beginning is remembered.
 */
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
    if (last && (beginsToShrink || !next || isBack)) this.meanings.set(last, meaning);
    const known = isBack && this.meanings.has(next);
    return known ? { meaning: this.meanings.get(next) as Meaning } : undefined;
  }
}
