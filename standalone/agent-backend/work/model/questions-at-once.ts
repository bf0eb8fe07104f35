import type { Model } from './model.ts';
import { ModelFailed } from './model-failed.ts';
import { isOwnServer } from './own-server.ts';

/** Every service answers so many questions at once, and the user's own computer hardly more. */
const LEAST = 4;
/** After a refusal, a service may be asked one question more at once each time this has passed. */
const MORE_AFTER_MS = 60_000;
const NOTICEABLE_MS = 10_000;

interface Line {
  atWork: number;
  waiting: (() => void)[];
  /** How many questions the service answered when it last refused another one, and when that was. */
  refusal?: { most: number; at: number };
}

/** By their services. */
const lines = new Map<string, Line>();

interface Turn {
  /** Whether it comes before those that wait already. */
  isUrgent?: boolean;
  /** Called if the turn is long in coming. */
  onLongWait?(): void;
}

/** Asks a model when its service is likely to take another question. */
export async function inTurn<Result>(
  { service }: Pick<Model, 'service'>,
  ask: () => Promise<Result>,
  { isUrgent = false, onLongWait = () => {} }: Turn = {},
): Promise<Result> {
  const line = lines.get(service) ?? { atWork: 0, waiting: [] };
  lines.set(service, line);
  const begun = new Promise<void>((begin) => line.waiting[isUrgent ? 'unshift' : 'push'](begin));
  const admit = () => admitNext(line, isOwnServer(service) ? LEAST : limitOf(line));
  admit();
  const noticing = setTimeout(onLongWait, NOTICEABLE_MS);
  // All answers that are under way may take longer than the service needs to recover.
  const growing = setInterval(admit, MORE_AFTER_MS);
  await begun;
  clearTimeout(noticing);
  clearInterval(growing);
  try {
    return await ask();
  } catch (error) {
    if (isForTooMany(error)) {
      const most = Math.max(LEAST, Math.min(line.atWork - 1, limitOf(line)));
      line.refusal = { most, at: performance.now() };
    }
    throw error;
  } finally {
    line.atWork -= 1;
    admit();
  }
}

function admitNext(line: Line, most: number): void {
  while (line.waiting.length > 0 && line.atWork < most) {
    line.atWork += 1;
    line.waiting.shift()?.();
  }
}

function limitOf({ refusal }: Line): number {
  if (!refusal) return Number.POSITIVE_INFINITY;
  return refusal.most + Math.floor((performance.now() - refusal.at) / MORE_AFTER_MS);
}

function isForTooMany(error: unknown): boolean {
  return error instanceof ModelFailed && (error.repeat === 'until answered' || error.isOverloaded);
}
