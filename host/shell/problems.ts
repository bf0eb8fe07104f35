import type { Question } from '#host/platform/index.ts';
import { texts } from '#host/texts/index.ts';

/** A function, because the language is only known once the page is shown. */
export type Problem = () => Pick<Question, 'title' | 'message' | 'detail'>;

/** Explains problems that only the host knows about, as soon as there is a page to show them on. */
export function createProblems(
  ask: (question: Question, settled?: AbortSignal) => Promise<unknown>,
) {
  let isPainted = false;
  let waiting: (() => Promise<void>)[] = [];

  /** Takes the explanation back once the problem has `settled`. */
  async function explain(problem: Problem, settled?: AbortSignal): Promise<void> {
    if (settled?.aborted) return;
    const again = () => explain(problem, settled);
    if (!isPainted) return void waiting.push(again);
    // When the page is reloaded, or there is no window, the next page explains it.
    await ask({ ...problem(), buttons: [texts.ok] }, settled).catch(() => waiting.push(again));
  }

  return {
    explain,
    pagePainted(): void {
      isPainted = true;
      const due = waiting;
      waiting = [];
      for (const explainAgain of due) void explainAgain();
    },
  };
}
