/** After a wrong password. Nobody types another one faster. */
const PAUSE_MS = 2000;

/**
 * Slows down whoever guesses passwords. They are checked one after the other, the newest first: so
 * many guesses at once only delay each other, and not the owner.
 */
export class PasswordTries {
  private readonly waiting: (() => void)[] = [];
  private isClosed = false;

  async check(isRight: () => Promise<boolean>): Promise<boolean> {
    if (this.isClosed) await new Promise<void>((begin) => this.waiting.push(begin));
    this.isClosed = true;
    let pause = PAUSE_MS;
    try {
      const found = await isRight();
      if (found) pause = 0;
      return found;
    } finally {
      setTimeout(() => this.next(), pause).unref();
    }
  }

  private next(): void {
    const begin = this.waiting.pop();
    if (begin) begin();
    else this.isClosed = false;
  }
}
