/*
 * Checks how a flat list of messages is cut into query groups. Each case gives the messages and
 * the expected groups as short strings, which keeps the table readable. One shared body also
 * checks which group owns the work log.
 */
import { expect, test } from 'vitest';
import type { ChatMessage } from '#page/run-engine/chat/index.ts';
import { groupQueryMessages } from './query-groups.ts';

const user = (id: string, interactionResponseTo?: string): ChatMessage => ({
  id,
  role: 'user',
  content: id,
  interactionResponseTo,
});
const agent = (id: string, step?: ChatMessage['step']): ChatMessage => ({
  id,
  role: 'agent',
  content: id,
  step,
});
/**
 * Its step makes a user message right after it an answer. An answer that stands elsewhere needs an
 * id of its own, and any id will do: 'i0' matches no question here, yet starts no group.
 */
const ask: ChatMessage = {
  ...agent('ask', 'ask'),
  interaction: { interaction_id: 'i1', interaction_type: 'question' },
};

test.each<[string, ChatMessage[], string[]]>([
  [
    'queries with what followed them',
    [user('q1'), agent('a1', 'end'), user('q2'), agent('a2')],
    ['q1: a1', 'q2: a2'],
  ],
  ['what came before any query', [agent('hello'), user('q1')], ['orphan-hello: hello', 'q1:']],
  ['an answer with its question', [user('q1'), ask, user('yes'), agent('a1')], ['q1: ask a1']],
  [
    'an answer that names its question, wherever it stands',
    [user('q1'), ask, agent('a1'), user('yes', 'i1'), user('old', 'i0'), agent('a2')],
    ['q1: ask a1 a2'],
  ],
  [
    'a plan with its query, once',
    [user('q1'), agent('p1', 'to_sub_tasks'), agent('a1'), agent('p1', 'to_sub_tasks')],
    ['q1 (p1): a1'],
  ],
  [
    'a second plan for itself',
    [user('q1'), agent('p1', 'to_sub_tasks'), agent('p2', 'to_sub_tasks'), agent('a1')],
    ['q1 (p1):', 'task-p2 (p2): a1'],
  ],
])('groups %s', (_, messages, expected) => {
  const groups = groupQueryMessages(messages);
  // A group with plan p1 and one more message a1 becomes "q1 (p1): a1"; without other messages it
  // ends at the colon.
  const summaries = groups.map(({ queryId, taskMessage, otherMessages }) => {
    const plan = taskMessage ? ` (${taskMessage.id})` : '';
    return [`${queryId}${plan}:`, ...otherMessages.map(({ id }) => id)].join(' ');
  });
  expect(summaries).toEqual(expected);
  // This holds for the orphan case too, where q1 is only the second group.
  const owners = groups.filter(({ ownsRunWorkLog }) => ownsRunWorkLog);
  expect(owners.map(({ queryId }) => queryId)).toEqual(['q1']);
});
