import { setTimeout as sleep } from 'node:timers/promises';
import { say } from '../../../texts/index.ts';
import type { Run } from '../../runs/run.ts';
import { Turns } from '../../turns.ts';
import { ModelFailed } from './failures.ts';
import type { Answer, Model, Question } from './model.ts';
import { withoutRefusedTools } from './refused-tools.ts';

/** Many services refuse to answer more questions at once. */
const turns = new Turns(4);
/**
 * Once a run has had an answer, even if only that there is too much to do, its service is down for a
 * while, rather than set up wrongly.
 */
const answered = new WeakSet<Run>();
/** What the user of each run knows to be wrong. Agents that ask at the same time all meet the same failure. */
const told = new WeakMap<Run, string>();
const MOST_FAILURES = { inSettings: 2, atFirst: 3, later: 8 };
/** Before the next attempts, unless the service says how long to wait. */
const WAITS_MS = [1000, 4000, 15_000, 30_000];
/** Overloaded services often ask for a second at most, and then need minutes. */
const MOST_SHORT_WAITS = 3;
const WAIT_LIMITS_MS = { shortest: 1000, longest: 60_000 };
/** Whatever passes sooner isn't worth a word, and what doesn't pass is explained when the run fails. */
const NOTICEABLE_MS = 10_000;

/** Asks again after failures that pass. `tell` receives what the agent is waiting for. */
export function retryingModel(given: Model, run: Run, tell: (notice: string) => void): Model {
  const model = withoutRefusedTools(given, tell);
  async function ask(question: Question): Promise<Answer> {
    const failures = { inSettings: 0, atFirst: 0, later: 0 };
    for (let attempt = 0; ; attempt++) {
      try {
        const asking = turns.run(model.service, () => model.ask(question));
        const answer = await run.unlessStopped(asking);
        answered.add(run);
        told.delete(run);
        return answer;
      } catch (error) {
        run.signal.throwIfAborted();
        if (!(error instanceof ModelFailed) || !error.repeat) throw error;
        const isLimit = error.repeat === 'until answered';
        if (isLimit || error.isOverloaded) answered.add(run);
        const isDown = !error.refused && answered.has(run);
        const kind = isDown ? 'later' : error.settings ? 'inSettings' : 'atFirst';
        if (!isLimit) failures[kind] += 1;
        if (failures[kind] > MOST_FAILURES[kind]) throw error;
        const reason = error.reason.replace(/([^.。])$/, '$1.');
        const notice = isLimit
          ? say('{reason} The agent waits and then goes on by itself.', { reason })
          : say('{reason} Trying again.', { reason });
        const { shortest, longest } = WAIT_LIMITS_MS;
        const usual = WAITS_MS[attempt] ?? longest;
        const isHeard = isLimit || attempt < MOST_SHORT_WAITS;
        const wanted = isHeard ? (error.waitMs ?? usual) : Math.max(error.waitMs ?? 0, usual);
        const waitMs = Math.min(Math.max(wanted, shortest), longest);
        if ((isLimit || waitMs >= NOTICEABLE_MS) && notice !== told.get(run)) {
          told.set(run, notice);
          tell(notice);
        }
        await run.unlessStopped(sleep(waitMs));
      }
    }
  }
  return { ...model, ask };
}
