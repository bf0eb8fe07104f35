/*
 * Runs the phase and failure functions over tables of cases, each naming only the fields that
 * matter. Those fields are laid over a new task or a blank agent message, so the defaults decide
 * the rest. Both phases are read from the same task, which shows where they differ.
 */
import { expect, test } from 'vitest';
import { newTask } from './task.ts';
import { getTaskActivityPhase, getTaskPhase, hasTaskFailed } from './task-phase.ts';
import type { ChatMessage, ChatTask } from './task-types.ts';

const plan = (isConfirm: boolean): ChatMessage => ({
  id: 'p',
  role: 'agent',
  content: '',
  step: 'to_sub_tasks',
  isConfirm,
});
const asked: ChatMessage = { id: 'u', role: 'user', content: 'Hi' };

// The columns after the fields are the expected phase, then the expected activity. A question
// without a plan gives "input" but "splitting", except for a single agent or once `hasWaitConfirm`
// is set.
test.each<[string, Partial<ChatTask>, string, string]>([
  ['new', {}, 'input', 'default'],
  ['asked', { messages: [asked] }, 'input', 'splitting'],
  ['asked of one agent', { messages: [asked], sessionMode: 'single-agent' }, 'input', 'default'],
  ['planned', { messages: [asked, plan(false)], status: 'running' }, 'confirm', 'splitting'],
  ['at work', { messages: [asked, plan(true)], status: 'running' }, 'running', 'running'],
  ['paused', { messages: [plan(true)], status: 'pause' }, 'running', 'running'],
  ['answered', { messages: [asked], hasWaitConfirm: true }, 'input', 'default'],
  ['finished', { messages: [asked], status: 'finished' }, 'input', 'default'],
  ['played back', { status: 'finished', type: 'share' }, 'finished', 'default'],
])('a task that is %s', (_name, more, phase, activity) => {
  const task = { ...newTask(), ...more };
  expect(getTaskPhase(task)).toBe(phase);
  expect(getTaskActivityPhase(task)).toBe(activity);
});

// The mark works in whatever language the text is; without it, the English prefix counts even
// after a space. The user's own message never counts as a failure.
test.each<[boolean, Partial<ChatMessage>]>([
  [true, { content: 'Fehler', isFailure: true }],
  [true, { content: ' ❌ **Error**: saved long ago' }],
  [true, { step: 'failed' }],
  [false, { role: 'user', content: '❌ **Error**' }],
])('a task failed: %s, with %o', (failed, message) => {
  const messages: ChatMessage[] = [{ id: 'm', role: 'agent', content: '', ...message }];
  expect(hasTaskFailed({ messages })).toBe(failed);
});
