import type { StepData, StepName } from '#api/run-stream.ts';
import type { RawStep } from '../stream/journal-steps.ts';
import type { RunStream } from '../stream/run-stream.ts';

/** The fields that a step has by its contract. Any of them may be missing. */
export type Given<Name extends StepName> = Partial<Extract<StepData[Name], object>>;

/**
 * What a step does to the task that its stream feeds. The step itself comes too, for those whose data
 * may be a bare text.
 */
export type StepHandlers<Names extends StepName = StepName> = {
  [Name in Names]: (run: RunStream, data: Given<Name>, step: RawStep) => void | Promise<void>;
};
