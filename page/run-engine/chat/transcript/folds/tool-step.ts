/*
 * Cleans a tool step's toolkit name and message in a copy, leaving the given step as it was, and
 * shapes steps into log entries.
 */
import type { StepName } from '#api/run-stream.ts';
import { asRecord, type JsonRecord } from '../../../json-value.ts';
import type { AgentLogEntry } from '../../task/task-types.ts';
import type { RunStep } from '../run-step.ts';
import { toDisplayText } from './step-text.ts';

/** A tool's message as the user should read it: without the call's own syntax. */
export function normalizeToolkitStep(step: RunStep): RunStep & { data: JsonRecord } {
  const data = asRecord(step.data);
  const given = typeof data.toolkit_name === 'string' ? data.toolkit_name : '';
  // Names that contain `Search ` share one name; a value that isn't a string passes through as it
  // is.
  const toolkit = given.includes('Search ') ? 'Search Toolkit' : data.toolkit_name;
  let message = toDisplayText(data.message);
  if (toolkit === 'Note Taking Toolkit') {
    // `content='a', update=False` becomes `a`.
    message = message.replace(/content='|', update=(False|True)/g, '');
  }
  if (data.method_name === 'scrape' && message.includes("url='")) {
    // `url='x'` becomes `x`: the slice drops the last character, here the closing quote.
    message = message.replaceAll("url='", '').slice(0, -1);
  }
  return { ...step, data: { ...data, toolkit_name: toolkit, message } };
}

export function logEntry({ step, data, order }: RunStep): AgentLogEntry {
  return { step: step as StepName, data: asRecord(data), timelineSequence: order };
}
