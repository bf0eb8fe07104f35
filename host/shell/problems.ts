import type { Question } from '#host/platform/index.ts';

export interface Problem {
  title: string;
  message: string;
  detail: string;
}

/** Explains problems that only the host knows about, as soon as there is a page to show them on. */
export function createProblems(ask: (question: Question) => Promise<unknown> | undefined) {
  let isPainted = false;
  let waiting: Problem[] = [];

  async function explain(problem: Problem): Promise<void> {
    if (isPainted) await ask({ ...problem, buttons: ['OK'] });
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
