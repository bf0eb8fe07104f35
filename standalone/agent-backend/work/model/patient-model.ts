import { setTimeout as sleep } from 'node:timers/promises';
import { say } from '../../../texts/index.ts';
import { ModelFailed } from './failures.ts';
import type { Answer, Model, Question } from './model.ts';

const MOST_AT_ONCE = 4;
/** A service that has already answered is down for a while, rather than set up wrongly. */
const MOST_FAILURES = { atFirst: 3, later: 8 };
/** Before the next attempts, unless the service says how long to wait. */
const WAITS_MS = [1000, 4000, 15_000];
const WAIT_LIMITS_MS = { shortest: 1000, longest: 60_000 };

/** Asks again after failures that pass. `tell` receives what the agent is waiting for. */
export function patientModel(model: Model, tell: (notice: string) => void): Model {
  let hasAnswered = false;
  return {
    ...model,
    async ask(question) {
      const answer = await askPatiently(model, question, { tell, hasAnswered });
      hasAnswered = true;
      return answer;
    },
  };
}

async function askPatiently(
  model: Model,
  question: Question,
  { tell, hasAnswered }: { tell(notice: string): void; hasAnswered: boolean },
): Promise<Answer> {
  const { signal } = question;
  let told = '';
  let failures = 0;
  for (let attempt = 0; ; attempt++) {
    try {
      return await inTurn(model.service, signal, () => model.ask(question));
    } catch (error) {
      signal.throwIfAborted();
      if (!(error instanceof ModelFailed) || !error.repeat) throw error;
      const isLimit = error.repeat === 'until answered';
      if (!isLimit) failures += 1;
      const isDown = hasAnswered && !error.refused;
      if (failures > (isDown ? MOST_FAILURES.later : MOST_FAILURES.atFirst)) throw error;
      const reason = error.reason.replace(/([^.。])$/, '$1.');
      const notice = isLimit
        ? say('{reason} The agent waits and then goes on by itself.', { reason })
        : say('{reason} Trying again.', { reason });
      if (notice !== told) tell(notice);
      told = notice;
      const { shortest, longest } = WAIT_LIMITS_MS;
      const wanted = error.waitMs ?? WAITS_MS[attempt] ?? longest;
      const waitMs = Math.min(Math.max(wanted, shortest), longest);
      await sleep(waitMs, undefined, { signal }).catch(() => signal.throwIfAborted());
    }
  }
}

interface Turns {
  taken: number;
  /** Lets the next one begin. */
  waiting: Set<() => void>;
}

const turnsByService = new Map<string, Turns>();

/** Many services refuse to answer more questions at once. */
async function inTurn(
  service: string,
  signal: AbortSignal,
  ask: () => Promise<Answer>,
): Promise<Answer> {
  const turns = turnsByService.get(service) ?? { taken: 0, waiting: new Set() };
  turnsByService.set(service, turns);
  if (turns.taken < MOST_AT_ONCE) turns.taken += 1;
  else await turnOf(turns, signal);
  try {
    return await ask();
  } finally {
    const [next] = turns.waiting;
    if (next) next();
    else turns.taken -= 1;
  }
}

function turnOf({ waiting }: Turns, signal: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    function begin(): void {
      waiting.delete(begin);
      signal.removeEventListener('abort', leave);
      resolve();
    }
    function leave(): void {
      waiting.delete(begin);
      reject(signal.reason);
    }
    waiting.add(begin);
    signal.addEventListener('abort', leave, { once: true });
  });
}
