/*
 * Checks two decisions about a task that is waiting for an answer: whether its question leaves the
 * message log, and whether the task can be stopped.
 */
import { expect, test } from 'vitest';
import type { ChatMessage, InteractionRequest } from '#page/run-engine/chat/index.ts';
import { newTask } from '#page/run-engine/chat/task/task.ts';
import { canStopTask, withoutQuestionInComposer } from './bottom-box-state.ts';

test.each<[string, Partial<InteractionRequest>, boolean]>([
  ['question', {}, false],
  ['question', { options: [{ id: 'green', label: 'Green' }] }, true],
  ['choice', {}, true],
  ['approval', {}, false],
])('asks only in one place: %s %j', (interaction_type, more, isInLog) => {
  // With no options a plain question is shown by the composer, so the log becomes empty. One with
  // the option "green" stays in the log.
  const interaction = { interaction_id: 'i1', interaction_type, ...more };
  const ask: ChatMessage = { id: 'ask', role: 'agent', content: '', step: 'ask', interaction };
  const task = { ...newTask(), status: 'running' as const, activeAsk: 'B', messages: [ask] };
  expect(withoutQuestionInComposer(task)).toEqual(isInLog ? [ask] : []);
  // Without an active ask there is no live question, so the log keeps the message whatever its
  // type.
  expect(withoutQuestionInComposer({ ...task, activeAsk: '' })).toEqual([ask]);
});

test('a task can be stopped while its plan is made, also if the user is asked about it', () => {
  const ask: ChatMessage = { id: 'ask', role: 'agent', content: 'Which?', step: 'ask' };
  const plan: ChatMessage = { id: 'plan', role: 'agent', content: '', step: 'to_sub_tasks' };
  const isAsked = { ...newTask(), messages: [ask], activeAsk: 'coordinator_agent' };
  expect(canStopTask({ ...newTask(), isPending: true })).toBe(true);
  expect(canStopTask(isAsked)).toBe(true);
  // The plan has arrived and nothing is asked or pending, so there is nothing left to stop.
  expect(canStopTask({ ...isAsked, messages: [ask, plan], activeAsk: '' })).toBe(false);
});
