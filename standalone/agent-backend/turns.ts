/** Carries out only so much work with the same key at once, in the order in which it came. */
export class Turns {
  private readonly lines = new Map<string, { atWork: number; waiting: (() => void)[] }>();

  constructor(private readonly mostAtOnce = 1) {}

  async run<Result>(key: string, work: () => Promise<Result>): Promise<Result> {
    const line = this.lines.get(key) ?? { atWork: 0, waiting: [] };
    this.lines.set(key, line);
    if (line.atWork < this.mostAtOnce) line.atWork += 1;
    else await new Promise<void>((begin) => line.waiting.push(begin));
    try {
      return await work();
    } finally {
      const next = line.waiting.shift();
      if (next) next();
      else line.atWork -= 1;
      if (line.atWork === 0) this.lines.delete(key);
    }
  }
}
