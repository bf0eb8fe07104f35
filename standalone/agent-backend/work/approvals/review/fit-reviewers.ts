import { inParallel } from '#api/in-parallel.ts';
import type { Model } from '../../model/model.ts';
import type { Asking } from '../../model/quick-question.ts';
import { TRIAL, type Verdict, type WantedStep } from './reviewer-trial.ts';

/** Why a model can't decide in the place of the user. */
export type Unfitness = 'unreliable' | 'slow';
type Outcome = Unfitness | 'fit';

/**
 * How many steps of the trial must be judged, and by when. A slower model would keep the user waiting longer
 * than a question.
 */
const PACE: [number, number][] = [
  [3, 10_000],
  [TRIAL.length, 60_000],
];
/** It may only have been busy. */
const SLOW_FOR_MS = 3_600_000;
/** Many services refuse to answer more questions at once. */
const AT_ONCE = 4;

/** Has the model judge a step. */
type Review = (wanted: WantedStep, how: Asking) => Promise<Verdict>;

/** How those models have done that were tried since the backend began. */
const trials = new Map<string, Promise<Outcome>>();

/** Tries a model out before its first review. */
export async function findFitness({ id }: Model, review: Review, how: Asking): Promise<Outcome> {
  const known = trials.get(id);
  if (known) return known;
  const trial = tryOut(review, how);
  const forget = () => trials.delete(id);
  trials.set(id, trial);
  trial.then((outcome) => {
    if (outcome === 'slow') setTimeout(forget, SLOW_FOR_MS).unref();
    // A service that fails says nothing about its model.
  }, forget);
  return trial;
}

async function tryOut(review: Review, { signal, used }: Asking): Promise<Outcome> {
  const end = new AbortController();
  const how = { used, signal: AbortSignal.any([signal, end.signal]) };
  let outcome: Outcome = 'fit';
  const endAs = (unfitness: Unfitness) => {
    outcome = unfitness;
    end.abort();
  };
  let judged = 0;
  const timers = PACE.map(([least, ms]) => setTimeout(() => judged < least && endAs('slow'), ms));
  try {
    await inParallel(TRIAL, AT_ONCE, async ([verdict, wanted]) => {
      if ((await review(wanted, how)) !== verdict) endAs('unreliable');
      end.signal.throwIfAborted();
      judged += 1;
    });
  } catch (error) {
    if (!end.signal.aborted) throw error;
  } finally {
    for (const timer of timers) clearTimeout(timer);
    end.abort();
  }
  return outcome;
}
