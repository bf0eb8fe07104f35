import type { StepData, StepName } from '#api/run-stream.ts';
import type { ChatTask } from '../../task/task-types.ts';
import type { RunStep } from '../run-step.ts';

/** The fields that a step has by its contract. Any of them may be missing. */
export type Given<Name extends StepName> = Partial<Extract<StepData[Name], object>>;

/**
 * What a step changes in its task. It sees nothing else, so that the same steps always make the same
 * task. The step itself comes too, for those whose data may be a bare text.
 */
export type Folds<Names extends StepName = StepName> = {
  [Name in Names]: (task: ChatTask, data: Given<Name>, step: RunStep) => Partial<ChatTask>;
};
