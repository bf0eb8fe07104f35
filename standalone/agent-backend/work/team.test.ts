import { expect, test } from 'vitest';
import type { Subtask } from '#api/run-stream.ts';
import type { Run } from '../runs/run.ts';
import { Conversation } from './conversation.ts';
import { Team } from './team.ts';
import type { WorkLog } from './work-log.ts';

test('the coordinator learns what the user has made of its plan, and no text that it knows', async () => {
  const run = {
    request: { question: 'Make breakfast' },
    signal: new AbortController().signal,
    step() {},
    confirmPlan: async ([water, milk]: Subtask[]) => [
      water,
      { ...milk, content: 'Buy oat milk' },
      { id: 'own', content: 'Wake Ann' },
    ],
  };
  const team = new Team({
    run: run as unknown as Run,
    log: { recall() {}, remember() {} } as unknown as WorkLog,
    conversation: new Conversation(() => {}),
    idOf: (member) => member,
    hasMember: () => true,
    carryOut: async () => 'Done',
  });
  const task = { agent: 'developer_agent', depends_on: [] };
  const tasks = [
    { id: '1', content: 'Boil water', ...task },
    { id: '2', content: 'Buy milk', ...task },
  ];
  const how = { signal: run.signal, print() {}, wrote() {} };
  expect(await team.planTool.use({ title: 'Breakfast', tasks }, how)).toBe(
    '**1**\n\nDone\n\n**2. Buy oat milk**\n\nDone\n\n**own. Wake Ann**\n\nDone',
  );
});
