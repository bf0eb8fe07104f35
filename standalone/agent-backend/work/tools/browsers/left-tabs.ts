import type { KeptFacts } from '../kept-facts.ts';

/** The tabs that a task has left open. */
export interface LeftTabs {
  /** Of their browser. */
  port: number;
  /** The browser's ids for them. */
  ids: string[];
  /** Which of them was used last, and where it was. */
  used: string;
  address: string;
}

/** What the next task of a session needs to know of the pages in this one. */
export class SessionPages {
  /** Counts the refs. None is used twice, because agents still read the old ones in their conversation. */
  readonly refNumbers: { last: number };

  constructor(private readonly log: KeptFacts) {
    this.refNumbers = { last: log.recall('last ref') ?? 0 };
  }

  get left(): LeftTabs | undefined {
    return this.log.recall('tabs');
  }

  leave(tabs: LeftTabs): void {
    this.remember('tabs', tabs);
  }

  /** Call this before an agent reads new refs. */
  keepRefNumbers(): void {
    this.remember('last ref', this.refNumbers.last);
  }

  private remember(fact: string, value: unknown): void {
    const isKnown = JSON.stringify(this.log.recall(fact)) === JSON.stringify(value);
    if (!isKnown) this.log.remember(fact, value);
  }
}
