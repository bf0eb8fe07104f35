import type { StepData, StepName } from '#api/run-stream.ts';
import { asRecord } from '#page/foundation/json-value.ts';
import type { ChatTask } from '../task/task-types.ts';

/** Things that happen to a run without a step in its chat stream. */
export type RunTurn = 'attempt:begun' | 'attempt:ended' | 'files:found';

/** One thing that happened in a run, whichever way the page learned of it. */
export interface RunStep {
  step: StepName | RunTurn;
  data: unknown;
  /** Its name within the run: the same in the live stream and in the journal. */
  key: string;
  /** Epoch milliseconds. */
  at: number;
  /** Grows with every step of its run, so that the work of several agents can be put in order. */
  order: number;
}

/** The fields that a step has by its contract. Any of them may be missing. */
export type Given<Name extends StepName> = Partial<Extract<StepData[Name], object>>;

/**
 * What a step changes in its task. It sees nothing else, so that the same steps always make the same
 * task. The step itself comes too, for those whose data may be a bare text.
 */
export type Folds<Names extends StepName = StepName> = {
  [Name in Names]: (task: ChatTask, data: Given<Name>, step: RunStep) => Partial<ChatTask>;
};

/** Returns the interaction that a question's key names, or undefined if the question came without an id. */
export function interactionIdOfAsk(key: string): string | undefined {
  return /^ask:(.*)$/s.exec(key)?.[1];
}

/**
 * Names the steps of one source in their order. The live stream doesn't number its steps, but both sources
 * begin with the run, so the third tool call in one is also the third in the other.
 */
export function createStepNamer(): (step: RunStep['step'], data: unknown) => string {
  const counts = new Map<string, number>();
  return (step, data) => {
    const identity = identityOf(step, data);
    if (identity) return `${step}:${identity}`;
    const count = (counts.get(step) ?? 0) + 1;
    counts.set(step, count);
    return `${step}#${count}`;
  };

  /** Steps with an id of their own may arrive more than once. */
  function identityOf(step: RunStep['step'], data: unknown): unknown {
    switch (step) {
      case 'ask':
      case 'human_reply':
        return asRecord(data).interaction_id;
      case 'error':
        // Each attempt may fail once.
        return `run${counts.get('attempt:begun') ?? ''}`;
      default:
        return undefined;
    }
  }
}
