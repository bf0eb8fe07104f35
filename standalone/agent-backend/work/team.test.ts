import { expect, test } from 'vitest';
import type { Subtask } from '#api/run-stream.ts';
import type { Run } from '../runs/run.ts';
import { Conversation } from './conversation.ts';
import { type Task, Team } from './team.ts';
import type { WorkLog } from './work-log.ts';

test('coordinator and members learn what the user made of the plan, and answered to one of them', async () => {
  const run = {
    request: { question: 'Make breakfast' },
    signal: new AbortController().signal,
    step() {},
    confirmPlan: async ([water, , milk, tea]: Subtask[]) => [
      water,
      { ...milk, content: 'Buy oat milk' },
      tea,
      { id: 'own', content: 'Wake Ann' },
    ],
  };
  const conversation = new Conversation(() => {});
  const told = new Map<string, string>();
  const team = new Team({
    run: run as unknown as Run,
    log: { recall() {}, remember() {} } as unknown as WorkLog,
    conversation,
    idOf: (member) => member,
    hasMember: () => true,
    async carryOut({ id }, known) {
      told.set(id, known.join('\n'));
      if (id === '1') team.hear({ agent: 'a', process_task_id: id }, 'How hot?', 'Tepid!\n- Ha');
      return `Done ${id}`;
    },
  });
  const task = (id: string, content: string, ...depends_on: string[]): Task => {
    return { id, content, agent: 'a', depends_on };
  };
  const tasks = [
    task('1', 'Boil water'),
    task('2', 'Add sugar', '1'),
    task('3', 'Buy milk', '1'),
    task('4', 'Make tea', '2', '3'),
  ];
  const how = { signal: run.signal, print() {}, wrote() {} };
  const result = await team.planTool.use({ title: 'Breakfast', tasks }, how);

  const changes =
    '- Removed 2: Add sugar\n- Changed 3, which is now: Buy oat milk\n- Added own: Wake Ann';
  const answer = '- a asked "How hot?", and the user answered "Tepid!\\n- Ha"';
  expect(result).toMatch(/^The user changed the plan .* must not be done/);
  expect(result).toContain(
    `:\n${changes}\n\n**1**\n\nDone 1\n\n**3**\n\nDone 3\n\n**4**\n\nDone 4\n\n**own**\n\nDone own\n\n`,
  );
  expect(result).toContain(`:\n${answer}`);
  // Only who needed what was removed could miss it, and now gets what that task needed.
  expect([...told].filter(([, known]) => known.includes(changes)).map(([id]) => id)).toEqual(['4']);
  expect(told.get('4')).toMatch(/Done 1[\s\S]*Done 3/);
  expect([...told].filter(([, known]) => known.includes(answer)).map(([id]) => id)).toEqual([
    '3',
    '4',
    'own',
  ]);
  // If the task is stopped, there is no result.
  expect(JSON.stringify(conversation.entries)).toContain('Removed 2');
});
