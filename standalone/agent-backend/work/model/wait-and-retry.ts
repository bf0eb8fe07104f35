import { setTimeout as sleep } from 'node:timers/promises';
import { say } from '../../../texts/index.ts';
import type { Run } from '../../runs/run.ts';
import type { Answer, Model, Question } from './model.ts';
import { ModelFailed } from './model-failed.ts';
import { inTurn } from './questions-at-once.ts';
import { withoutRefusedTools } from './refused-tools.ts';

/** What a run knows about its model's service. */
interface Service {
  /**
   * Whether it has answered, even if only that there is too much to do. Then it is down for a while, rather
   * than set up wrongly.
   */
  isThere: boolean;
  /** Whether the model has answered. What was begun isn't given up while the service is away. */
  hasWorked: boolean;
  /** What the user knows to be wrong. Agents that ask at the same time all meet the same failure. */
  told?: string;
}

const services = new WeakMap<Run, Service>();
const MOST_FAILURES = { inSettings: 2, atFirst: 3, later: 8 };
/** Before the next attempts, unless the service says how long to wait. */
const WAITS_MS = [1000, 4000, 15_000, 30_000];
/** Overloaded services often ask for a second at most, and then need minutes. */
const MOST_SHORT_WAITS = 3;
const WAIT_LIMITS_MS = { shortest: 1000, longest: 60_000 };
/** Whatever passes sooner isn't worth a word, and what doesn't pass is explained when the run fails. */
const NOTICEABLE_MS = 10_000;

/**
 * Asks again after failures that pass. `tell` receives what the agent is waiting for. `hasWorked` is whether the
 * model has answered to the task before, perhaps in an earlier attempt.
 */
export function retryingModel(
  given: Model,
  run: Run,
  tell: (notice: string) => void,
  hasWorked = false,
): Model {
  const model = withoutRefusedTools(given, tell);
  const service = services.get(run) ?? { isThere: hasWorked, hasWorked };
  services.set(run, service);

  function tellOnce(notice: string): void {
    // Who is stopped while waiting for a turn still stands in the line.
    if (run.signal.aborted || notice === service.told) return;
    service.told = notice;
    tell(notice);
  }
  const onLongWait = () =>
    tellOnce(
      say('{model} is busy with other answers. The agent waits for its turn.', {
        model: model.name,
      }),
    );

  async function ask(question: Question): Promise<Answer> {
    const failures = { inSettings: 0, atFirst: 0, later: 0 };
    for (let attempt = 0; ; attempt++) {
      try {
        const asking = inTurn(model, () => model.ask(question), { onLongWait });
        const answer = await run.unlessStopped(asking);
        Object.assign(service, { isThere: true, hasWorked: true, told: undefined });
        return answer;
      } catch (error) {
        run.signal.throwIfAborted();
        if (!(error instanceof ModelFailed) || !error.repeat) throw error;
        const isLimit = error.repeat === 'until answered';
        const isAway = error.isUnreachable || error.isOverloaded;
        const needsOnlyTime = isLimit || (isAway && service.hasWorked);
        service.isThere ||= isLimit || error.isOverloaded;
        const isDown = !error.refused && service.isThere;
        const kind = isDown ? 'later' : error.settings ? 'inSettings' : 'atFirst';
        if (!needsOnlyTime) failures[kind] += 1;
        if (failures[kind] > MOST_FAILURES[kind]) throw error;
        const reason = error.reason.replace(/([^.。])$/, '$1.');
        const notice = needsOnlyTime
          ? say('{reason} The agent waits and then goes on by itself.', { reason })
          : say('{reason} Trying again.', { reason });
        const { shortest, longest } = WAIT_LIMITS_MS;
        const usual = WAITS_MS[attempt] ?? longest;
        const isHeard = isLimit || attempt < MOST_SHORT_WAITS;
        const wanted = isHeard ? (error.waitMs ?? usual) : Math.max(error.waitMs ?? 0, usual);
        const waitMs = Math.min(Math.max(wanted, shortest), longest);
        if (isLimit || waitMs >= NOTICEABLE_MS) tellOnce(notice);
        await run.unlessStopped(sleep(waitMs));
      }
    }
  }
  return { ...model, ask };
}
