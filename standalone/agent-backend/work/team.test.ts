/*
 * Runs plans through a Team whose surroundings are small fakes, and checks where the outcome goes:
 * into the text that the coordinator gets back, into the `known` lines that carryOut receives, and
 * into the steps that the run shows. teamWith gives the defaults, some of which each test
 * replaces. Where a later plan must know of an earlier one, both share a conversation, and a
 * `make_plan` result is added to it between them, as if that call had ended.
 */
import { expect, test } from 'vitest';
import type { Subtask } from '#api/run-stream.ts';
import type { Run } from '../runs/run.ts';
import { Conversation } from './conversation.ts';
import { TooWeak } from './model/weak-model.ts';
import { type Task, Team } from './team.ts';
import type { WorkLog } from './work-log.ts';

const how = { signal: new AbortController().signal, print() {}, wrote() {} };

/**
 * Further arguments are the ids that the task depends on: `task('4', 'Make tea', '2', '3')` needs
 * 2 and 3.
 */
const task = (id: string, content: string, ...depends_on: string[]): Task => {
  return { id, content, agent: 'a', depends_on };
};

/** Lets the user agree to each plan, unless `run` says otherwise. */
function teamWith(run: object, more: Partial<ConstructorParameters<typeof Team>[0]>): Team {
  const agreeing = { step() {}, confirmPlan: async (lines: Subtask[]) => lines, ...run };
  return new Team({
    run: { request: { question: 'Tea' }, signal: how.signal, ...agreeing } as unknown as Run,
    log: { recall() {}, remember() {} } as unknown as WorkLog,
    conversation: new Conversation(() => {}),
    idOf: (member) => member,
    members: () => ['a', 'browser_agent'],
    carryOut: async () => '',
    changesFor: () => [],
    ...more,
  });
}

test('coordinator and members learn what the user made of the plan, and answered to one of them', async () => {
  // Leaves out the second line, rewords the third under its old id and adds one with a new id, so
  // that a single plan has a removal, a change and an addition.
  const confirmPlan = async ([water, , milk, tea]: Subtask[]) => [
    water,
    { ...milk, content: 'Buy oat milk' },
    tea,
    { id: 'own', content: 'Wake Ann' },
  ];
  const plans: unknown[] = [];
  const step = (name: string, data: { sub_tasks?: Subtask[] }) =>
    name === 'to_sub_tasks' && plans.push(data.sub_tasks?.map(({ id }) => id));
  const conversation = new Conversation(() => {});
  const told = new Map<string, string>();
  const team = teamWith(
    { confirmPlan, step },
    {
      conversation,
      async carryOut({ id }, known) {
        told.set(id, known.join('\n'));
        // The question is answered while task 1 is still at work and already has its `known`
        // lines, so only tasks that begin later can learn of it.
        if (id === '1') team.hear({ agent: 'a', process_task_id: id }, 'How hot?', 'Tepid!\n- Ha');
        return `Done ${id}`;
      },
    },
  );
  // Task 4 needs 1 only through 2. Once the user has removed 2, the result of 1 must reach 4
  // directly.
  const tasks = [
    task('1', 'Boil water'),
    task('2', 'Add sugar', '1'),
    task('3', 'Buy milk', '1'),
    task('4', 'Make tea', '2', '3'),
  ];
  const result = await team.planTool.use({ title: 'Breakfast', tasks }, how);

  const changes =
    '- Removed 2: Add sugar\n- Changed 3, which is now: Buy oat milk\n- Added own: Wake Ann';
  // The line break stays escaped. Otherwise `- Ha` would look like another entry in this list.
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
  // So does whoever looks on from another device.
  expect(plans).toEqual([['1', '3', '4', 'own']]);
  // If the task is stopped, there is no result.
  expect(JSON.stringify(conversation.entries)).toContain('Removed 2');
});

test('another attempt at a task also learns what the user removed before it', async () => {
  const conversation = new Conversation(() => {});
  const attempts: string[] = [];
  const team = teamWith(
    { confirmPlan: async (lines: Subtask[]) => lines.slice(1) },
    {
      conversation,
      async carryOut(_, known) {
        attempts.push(known.join());
        throw new Error('The kettle is broken');
      },
    },
  );
  const tea = task('2', 'Make tea', '1');
  await team.planTool.use({ title: 'Tea', tasks: [task('1', 'Add sugar'), tea] }, how);
  conversation.add({ result: '', call: { id: '', name: 'make_plan', input: {} } });
  // Nothing in this plan mentions the sugar, so the second attempt can know of its removal only
  // from what the first plan left behind.
  await team.planTool.use({ title: 'Tea', tasks: [task('2', 'Make tea in a pan')] }, how);
  expect(attempts).toEqual(Array(2).fill(expect.stringContaining('Removed 1: Add sugar')));
});

test('what was done before a task failed is told to the coordinator and to all who begin later', async () => {
  const conversation = new Conversation(() => {});
  const told = new Map<string, string>();
  const results: string[] = [];
  const team = teamWith(
    {
      // The user adds a step at the end.
      confirmPlan: async (lines: Subtask[]) => [...lines, { id: 'own', content: 'Tidy up' }],
      step: (_: string, { result }: { result?: string }) => result && results.push(result),
    },
    {
      conversation,
      changesFor: ({ id }) => (id === '1' ? ['send_message: to Ann', 'send_message: to Bob'] : []),
      async carryOut({ id, content }, known) {
        told.set(content, known.join('\n'));
        // Only task 1 throws. Task 2 would succeed if it were carried out, so its failure below
        // comes from depending on 1.
        if (id === '1') throw new Error('small gives no answer');
        return `Done: ${content}`;
      },
    },
  );
  const done = '- 1: send_message: to Ann\n- 1: send_message: to Bob';
  const tasks = [task('1', 'Write to all'), task('2', 'Count the answers', '1')];
  const result = await team.planTool.use({ title: 'Party', tasks }, how);
  expect(result).toMatch(/\*\*2 \(failed\)\*\*[\s\S]*\*\*own\*\*\n\nDone: Tidy up/);
  expect(result).toContain(done);
  // The user's own step names no dependency and still runs after the failures. It is told of both,
  // with the reason on the same line as task 1.
  expect(told.get('Tidy up')).toMatch(/^Task 1 failed, .*small gives no answer\nTask 2 failed, /);
  expect(told.get('Tidy up')).toContain(done);
  expect(results.join()).not.toContain('send_message');

  conversation.add({ result: '', call: { id: '', name: 'make_plan', input: {} } });
  await team.planTool.use({ title: 'Party', tasks: [task('3', 'Write again')] }, how);
  // Task 3 depends on nothing and comes in a later plan, and still it must know what task 1 had
  // done before it failed.
  expect(told.get('Write again')).toContain(done);
});

test('a task that failed keeps its id when it is planned again, even after an interruption', async () => {
  const facts = new Map<string, unknown>();
  // Copying on the way in and out leaves no shared objects. As `work` makes a new Team for each
  // plan, the second one knows only what was remembered here or stands in the conversation.
  const log = {
    recall: (fact: string) => structuredClone(facts.get(fact)),
    remember: (fact: string, value: unknown) => facts.set(fact, structuredClone(value)),
  } as unknown as WorkLog;
  const conversation = new Conversation(() => {});
  const shown: string[] = [];
  const step = (name: string, data: Record<string, unknown>) => {
    const { task_id, state, failure_count } = data;
    if (task_id && state !== 'waiting') shown.push(`${name} ${task_id} ${state} ${failure_count}`);
  };
  async function work(tasks: Task[]): Promise<unknown> {
    const team = teamWith(
      { step },
      {
        ...{ log, conversation },
        async carryOut({ content }) {
          if (content === 'Add milk') throw new Error('There is none');
          return `Done: ${content}`;
        },
      },
    );
    const result = await team.planTool.use({ title: 'Tea', tasks }, how);
    conversation.add({ result: '', call: { id: '', name: 'make_plan', input: {} } });
    return result;
  }
  await work([task('1', 'Boil water'), task('2', 'Add milk')]);
  shown.length = 0;
  // Task 2 failed before, so it keeps its id and its one failure, and it runs although it names
  // itself as a dependency. The id 1 belongs to a finished task, so Serve becomes 1-2 and starts
  // with no failures.
  expect(await work([task('2', 'Add oat milk', '2'), task('1', 'Serve', '2')])).toBe(
    '**2**\n\nDone: Add oat milk\n\n**1-2**\n\nDone: Serve',
  );
  expect(shown).toEqual([
    'assign_task 2 running 1',
    'task_state 2 DONE 1',
    'assign_task 1-2 running 0',
    'task_state 1-2 DONE 0',
  ]);
});

test('agents may be named in other ways, as long as it is clear who is meant', async () => {
  const names: string[] = [];
  // `push` returns the new length, which serves as the task's result, while `names` records whom
  // the Team took each name to mean.
  const team = teamWith({}, { carryOut: async ({ agent }) => String(names.push(agent)) });
  const plan = (...agents: string[]) =>
    team.work({
      title: 'Tea',
      tasks: agents.map((agent, index) => ({ ...task(`${index}`, 'Pour'), agent })),
    });
  await expect(plan('cook')).rejects.toThrow('There is no agent cook. There are: a, browser_agent');
  await plan('Browser Agent', 'browser');
  // The plan for the cook left no name here, so it was rejected before carryOut was called.
  expect(names).toEqual(['browser_agent', 'browser_agent']);
});

test('what was too hard for an agent is not planned once more in the same words', async () => {
  const carryOut = async () => {
    throw new TooWeak('Gets nowhere');
  };
  const conversation = new Conversation(() => {});
  const team = teamWith({}, { carryOut, conversation });
  const plan = (content: string) => {
    conversation.add({ result: '', call: { id: '', name: 'make_plan', input: {} } });
    return team.work({ title: 'Tea', tasks: [task('1', content)] });
  };
  expect(await plan('Make tea')).toContain('Gets nowhere');
  // The id is 1 in all three plans, so the words decide. A first failure is told in the result,
  // but planning the same words again rejects, and other words get through.
  await expect(plan('Make tea')).rejects.toThrow('smaller steps');
  expect(await plan('Boil water')).toContain('Gets nowhere');
});
