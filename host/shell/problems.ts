import type { Question } from '#host/platform/index.ts';
import { texts } from '#host/texts/index.ts';

/** A function, because the language is only known once the page is shown. */
export type Problem = () => Pick<Question, 'title' | 'message' | 'detail'>;

/** Explains problems that only the host knows about, as soon as there is a page to show them on. */
export function createProblems(ask: (question: Question) => Promise<unknown> | undefined) {
  let isPainted = false;
  let waiting: Problem[] = [];

  async function explain(problem: Problem): Promise<void> {
    if (isPainted) await ask({ ...problem(), buttons: [texts.ok] });
    else waiting.push(problem);
  }

  return {
    explain,
    pagePainted(): void {
      isPainted = true;
      for (const problem of waiting) void explain(problem);
      waiting = [];
    },
  };
}
