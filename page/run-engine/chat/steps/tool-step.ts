/*
 * Prepares raw tool steps for display and for an agent's log, copying the step instead of changing
 * it.
 */
import { asRecord } from '../../events/json-value.ts';
import type { RawStep } from '../stream/journal-steps.ts';
import type { AgentLogEntry } from '../task/task-types.ts';
import { toDisplayText } from './step-text.ts';

/** A tool's message as the user should read it: without the call's own syntax. */
export function normalizeToolkitStep(step: RawStep): RawStep {
  const data = asRecord(step.data);
  const given = typeof data.toolkit_name === 'string' ? data.toolkit_name : '';
  // A name such as "Web Search Tool" becomes "Search Toolkit", while one that isn't a string
  // passes unchanged.
  const toolkit = given.includes('Search ') ? 'Search Toolkit' : data.toolkit_name;
  let message = toDisplayText(data.message);
  if (toolkit === 'Note Taking Toolkit') {
    message = message.replace(/content='|', update=(False|True)/g, '');
  }
  if (data.method_name === 'scrape' && message.includes("url='")) {
    // The slice drops the closing quote: url='abc' becomes abc.
    message = message.replaceAll("url='", '').slice(0, -1);
  }
  return { ...step, data: { ...data, toolkit_name: toolkit, message } };
}

export function logEntry({ step, data, timelineSequence }: RawStep): AgentLogEntry {
  return { step, data: asRecord(data), timelineSequence };
}
