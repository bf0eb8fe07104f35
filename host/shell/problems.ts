import type { Question } from '#host/platform/index.ts';
import { texts } from '#host/texts/index.ts';

/** A function, because the language is only known once the page is shown. */
export type Problem = () => Pick<Question, 'title' | 'message' | 'detail'>;

/** Explains problems that only the host knows about, as soon as there is a page to show them on. */
export function createProblems(ask: (question: Question) => Promise<unknown>) {
  let isPainted = false;
  let waiting: Problem[] = [];

  async function explain(problem: Problem): Promise<void> {
    if (!isPainted) return void waiting.push(problem);
    // When the page is reloaded, or there is no window, the next page explains it.
    await ask({ ...problem(), buttons: [texts.ok] }).catch(() => waiting.push(problem));
  }

  return {
    explain,
    pagePainted(): void {
      isPainted = true;
      const due = waiting;
      waiting = [];
      for (const problem of due) void explain(problem);
    },
  };
}
