/*
 * Routes each raw step to its handler by the step's name. The groups of handlers are merged into
 * one table, and handleStep wraps the raw step with a key, a time and its order before passing it
 * on. It waits for the handler, so a caller that awaits it can keep steps in sequence.
 */
import { generateId } from '#page/foundation/ids.ts';
import { asRecord } from '../../events/json-value.ts';
import type { RunStep } from '../../transcript/run-step.ts';
import type { RawStep } from '../stream/journal-steps.ts';
import type { RunStream } from '../stream/run-stream.ts';
import { agentSteps } from './agents.ts';
import { answerSteps, showStep } from './answers.ts';
import { artifactSteps } from './artifacts.ts';
import { askSteps } from './asks.ts';
import { confirmed } from './confirmed.ts';
import { end } from './end.ts';
import { failureSteps } from './failures.ts';
import { planSteps } from './plan.ts';
import { queueSteps } from './queue.ts';
import type { StepHandlers } from './step-handler.ts';
import { todoState } from './todos.ts';
import { toolSteps } from './tools.ts';

/**
 * If two groups had the same step name, the later one here would win.
 */
const handlers: Partial<StepHandlers> = {
  confirmed,
  ...planSteps,
  ...agentSteps,
  ...toolSteps,
  todo_state: todoState,
  ...askSteps,
  ...artifactSteps,
  ...answerSteps,
  ...queueSteps,
  ...failureSteps,
  end,
};

type AnyHandler = (run: RunStream, data: object, step: RunStep) => void | Promise<void>;

export async function handleStep(run: RunStream, step: RawStep): Promise<void> {
  // Steps that this page doesn't know are shown as text.
  const known = Object.hasOwn(handlers, step.step);
  // The own-property check keeps a step named like an inherited member, such as "toString", from
  // being taken as a handler.
  const handle = (known ? handlers[step.step] : showStep) as AnyHandler;
  const { timelineSequence: order = 0, data } = step;
  const runStep = { step: step.step, data, key: generateId(), at: Date.now(), order };
  // Handlers get the data as a record for its fields, and the untouched data in runStep, which
  // some of them read as plain text.
  await handle(run, asRecord(data), runStep);
}
