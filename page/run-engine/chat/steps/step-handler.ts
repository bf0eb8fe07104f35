import type { StepName } from '#api/run-stream.ts';
import type { Given } from '../../transcript/folds/fold.ts';
import type { RunStep } from '../../transcript/run-step.ts';
import type { RunStream } from '../stream/run-stream.ts';

/**
 * What a step does to the stream's current task. Handlers also get the step itself, because its data may be
 * a plain string.
 */
export type StepHandlers<Names extends StepName = StepName> = {
  [Name in Names]: (run: RunStream, data: Given<Name>, step: RunStep) => void | Promise<void>;
};
