/*
 * Checks which icon state a session gets, from a live task in the first table and from the cloud's
 * history record in the second. The live rows lay a few fields over a new task, and many of them
 * combine signals that compete, so together they fix the order in which the states are tested. The
 * cloud rows hold just the fields that the lookup reads.
 */
import { expect, test } from 'vitest';
import type { GroupedHistoryProject } from '#api/cloud.ts';
import { newTask } from '../chat/task/task.ts';
import type { ChatMessage, ChatTask, Subtask } from '../chat/task/task-types.ts';
import { type NavLead, navLeadForHistoryProject, navLeadForTask } from './session-status.ts';

const subtask = (status: Subtask['status']): Subtask => ({ id: 's', content: 'Look', status });
/**
 * Counts as open through its step together with its interaction id; a message without that id is
 * skipped in the search for open questions.
 */
const ask: ChatMessage = {
  id: 'ask',
  role: 'agent',
  content: 'Which one?',
  step: 'ask',
  interaction: { interaction_id: 'i', interaction_type: 'question' },
};
/**
 * Names no question, so it answers by position: in [ask, reply] it settles 'i', while alone it
 * settles nothing.
 */
const reply: ChatMessage = { id: 'reply', role: 'user', content: 'The first' };
/**
 * Has no interaction, so its 'hitl' can't come from the search for open questions but from the
 * task's 'confirm' phase.
 */
const plan: ChatMessage = { id: 'plan', role: 'agent', content: '', step: 'to_sub_tasks' };
const said = (message: Partial<ChatMessage>): ChatMessage => ({
  id: 'said',
  role: 'agent',
  content: 'Done',
  ...message,
});

// The failed subtask shows the order best: with an open question it gives 'hitl', with work going
// on 'running', and only at the end 'error'. A pause is still 'running' but has no spin, because
// that depends on the status alone.
test.each<[string, Partial<ChatTask>, NavLead]>([
  ['nothing yet', {}, { kind: 'idle' }],
  [
    'an open question after a subtask has failed',
    { taskRunning: [subtask('failed')], activeAsk: 'browser_agent' },
    { kind: 'hitl' },
  ],
  [
    'work that goes on after a subtask has failed',
    { taskRunning: [subtask('failed')], status: 'running', sessionMode: 'single-agent' },
    { kind: 'running', spin: true },
  ],
  [
    'an end with a failed subtask',
    { taskRunning: [subtask('failed')], status: 'finished' },
    { kind: 'error' },
  ],
  ['a failure in any language', { messages: [said({ isFailure: true })] }, { kind: 'error' }],
  [
    'a failure saved long ago',
    { messages: [said({ content: ' ❌ **Error**: x' })] },
    { kind: 'error' },
  ],
  ['no room for more words', { isContextExceeded: true, status: 'pause' }, { kind: 'warning' }],
  ['an open question', { messages: [ask], status: 'running' }, { kind: 'hitl' }],
  [
    'an answered question',
    { messages: [ask, reply], status: 'running', sessionMode: 'single-agent' },
    { kind: 'running', spin: true },
  ],
  ['a plan to confirm', { messages: [plan] }, { kind: 'hitl' }],
  [
    'a question that nobody waits for',
    { messages: [ask], status: 'finished' },
    { kind: 'finished' },
  ],
  ['a question in a playback', { messages: [ask], type: 'share' }, { kind: 'splitting' }],
  [
    'a run that was cut off',
    { durableRunStatus: 'interrupted', status: 'finished' },
    { kind: 'hitl' },
  ],
  [
    'an answer on its way',
    {
      activeAsk: 'x',
      isPending: true,
      durableRunStatus: 'running',
      status: 'running',
      sessionMode: 'single-agent',
    },
    { kind: 'running', spin: true },
  ],
  ['a blocked subtask', { taskInfo: [subtask('blocked')], status: 'running' }, { kind: 'blocked' }],
  ['a plan being made', { messages: [reply] }, { kind: 'splitting' }],
  ['a pause', { status: 'pause', sessionMode: 'single-agent' }, { kind: 'running' }],
  [
    'an answer without a plan',
    { hasWaitConfirm: true, messages: [reply, said({ step: 'wait_confirm' })] },
    { kind: 'finished' },
  ],
  ['an end', { status: 'finished' }, { kind: 'finished' }],
  ['a stop', { status: 'finished', durableRunStatus: 'stopped' }, { kind: 'idle' }],
])('%s shows as it should', (_, task, lead) => {
  // Compares the whole lead, so a missing or extra spin fails as well.
  expect(navLeadForTask({ ...newTask(), ...task })).toEqual(lead);
});

// The first entry of tasks is the newest and decides alone: status 2 before status 1 gives
// 'finished'. The totals count only when there are no tasks, and latest_task_failed comes before
// both.
test.each<[string, object, NavLead['kind']]>([
  ['ongoing tasks', { total_ongoing_tasks: 3, total_completed_tasks: 1 }, 'idle'],
  ['completed tasks only', { total_ongoing_tasks: 0, total_completed_tasks: 2 }, 'finished'],
  ['a failed subtask at the end', { tasks: [{ status: 2 }], latest_task_failed: true }, 'error'],
  ['a completed newest task', { tasks: [{ status: 2 }, { status: 1 }] }, 'finished'],
  [
    'a stopped newest task',
    { tasks: [{ status: 2, summary: '<summary>Task stopped</summary>By you.' }] },
    'idle',
  ],
])('a session that only the cloud knows, with %s', (_, project, kind) => {
  expect(navLeadForHistoryProject(project as GroupedHistoryProject).kind).toBe(kind);
});
