/*
 * Checks what viewTurn makes of a task at different stages, without rendering anything. Each row
 * changes a few fields of a new task, groups its messages by query and reads the resulting view.
 * The first table turns the view of the last turn into a short text, so that a whole view fits in
 * one expectation; the second looks at the message that is being typed out.
 */
import { expect, test } from 'vitest';
import type { ChatMessage, ChatTask } from '#page/run-engine/chat/index.ts';
import { newTask } from '#page/run-engine/chat/task/task.ts';
import { groupQueryMessages } from '../list/query-groups.ts';
import { viewTurn } from './turn-view.ts';

const query = (id = 'q1'): ChatMessage => ({ id, role: 'user', content: 'Write the report' });
const answer: ChatMessage = { id: 'a', role: 'agent', content: 'Done', step: 'end' };
/**
 * The flag decides the area below the query: a plan with false gives 'planner', one with true
 * gives 'tasks'.
 */
const plan = (isConfirm: boolean): ChatMessage => ({
  id: 'p',
  role: 'agent',
  content: '',
  step: 'to_sub_tasks',
  isConfirm,
});
const single = { sessionMode: 'single-agent' } as const;

/** Describes what the last turn shows, from top to bottom. */
function shown(change: Partial<ChatTask>): string {
  const task = { ...newTask(), ...change };
  const groups = groupQueryMessages(task.messages);
  const group = groups.at(-1);
  if (!group) return '';
  const view = viewTurn(task, groups, group);
  // Parts that don't apply are false or undefined and drop out in the filter. Preparing is
  // reported just together with a work log.
  return [
    view.area,
    view.hasWorkLog && view.isPreparing && 'preparing',
    view.hasWorkLog && 'log',
    view.isAnswerMissing && 'no answer',
    view.hasPlannerAtEnd && 'planner at the end',
  ]
    .filter(Boolean)
    .join(', ');
}

// Rows without a status keep that of newTask, and viewTurn reports preparing just for 'pending'. A
// draft ends it: the second row adds answerDraft to the first and loses 'preparing'. In the
// stopped row the one message is the user's, so the finished run lacks an answer. In the last row,
// the newer query q2 shows nothing of its own yet.
test.each<[string, Partial<ChatTask>, string]>([
  ['sent', { messages: [query()], isPending: true }, 'preparing, log'],
  ['being answered', { messages: [query()], isPending: true, answerDraft: answer }, 'log'],
  ['splitting', { messages: [query()], streamingDecomposeText: '<task>' }, 'planner at the end'],
  ['with a plan to confirm', { messages: [query(), plan(false)] }, 'planner, log'],
  ['about to start', { messages: [query(), plan(true)] }, 'tasks, preparing, log'],
  ['at work', { messages: [query(), plan(true)], status: 'running' }, 'tasks, log'],
  ['of one agent, sent', { ...single, messages: [query()], isPending: true }, 'preparing, log'],
  ['of one agent, at work', { ...single, messages: [query()], status: 'running' }, 'log'],
  [
    'answered without a plan',
    { ...single, messages: [query(), answer], hasWaitConfirm: true },
    'log',
  ],
  [
    'stopped',
    { ...single, messages: [query()], status: 'finished', durableRunStatus: 'stopped' },
    'log, no answer',
  ],
  [
    'answered',
    { ...single, messages: [query(), answer], status: 'finished', durableRunStatus: 'completed' },
    'log',
  ],
  ['asked again', { ...single, messages: [query(), answer, query('q2')], status: 'running' }, ''],
])('a task %s', (_, change, parts) => {
  expect(shown(change)).toBe(parts);
});

test.each<[string, Partial<ChatTask>, string | undefined]>([
  ['the newest message of a task at work', { status: 'running' }, 'a'],
  ['nothing of a finished one', { status: 'finished' }, undefined],
])('types out %s', (_, change, typedId) => {
  const task = { ...newTask(), ...single, messages: [query(), answer], ...change };
  const groups = groupQueryMessages(task.messages);
  // One query makes one group, so the list holds a single entry.
  expect(groups.map((group) => viewTurn(task, groups, group).typedMessageId)).toEqual([typedId]);
});
