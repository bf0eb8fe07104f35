/*
 * Replays short, hand-written agent logs through `foldStep` to get a `ChatTask`, builds the work
 * log from it and compares the result as short strings. `work` folds the logs of given agents,
 * each with one subtask named after it, while `workAsTeam` folds a single run of steps in which
 * subtasks are assigned, fail or end. `summarize` and `shownGroups` turn blocks and items into
 * text, so a test fails with a readable difference. Questions to the user are tested both through
 * whole tasks and by calling `attachHumanInputs` with messages directly.
 */
import { expect, test } from 'vitest';
import type { StepName } from '#api/run-stream.ts';
import type {
  AgentLogEntry,
  ChatMessage,
  ChatTask,
  InteractionRequest,
  TaskAgent,
} from '#page/run-engine/chat/index.ts';
import { newTask } from '#page/run-engine/chat/task/task.ts';
import { foldStep } from '#page/run-engine/chat/transcript/fold-step.ts';
import { attachHumanInputs } from './human-inputs.ts';
import { isNarrationText } from './log-items.ts';
import type { WorkLogItem } from './log-records.ts';
import { getTaskRunOutcome, workLogParts } from './run-state.ts';
import { buildAgentWorkLog, flattenAgentLogs, foldRepeatedToolCalls } from './work-log.ts';

/**
 * Counts on through all tests of the module, so no two entries made by `entry` share a key.
 * Expectations shouldn't contain these numbers, as they shift when a test is added.
 */
let entryCount = 0;
/**
 * Copies the data, so entries made from one object don't share it. An entry without
 * `timelineSequence` has no place in the run, and one such entry makes `flattenAgentLogs` give up
 * sorting.
 */
function entry(step: StepName, data: object = {}, timelineSequence?: number): AgentLogEntry {
  entryCount += 1;
  return { step, data: { ...data }, key: `${step}#${entryCount}`, timelineSequence };
}
/**
 * The message is the input when the call is activated and the output when it is deactivated.
 */
const call = (toolkit_name: string, method_name: string, message = '') => ({
  toolkit_name,
  method_name,
  message,
});
/**
 * One name serves as id, name and type, so a test can compare any of these with the same letter.
 */
function agent(name: string, ...log: AgentLogEntry[]): TaskAgent {
  return { agent_id: name, name, type: name, tasks: [], log };
}
function message(id: string, more: Partial<ChatMessage>): ChatMessage {
  return { id, role: 'agent', content: '', ...more };
}
type Mode = 'workforce' | 'single-agent';

/** The task after its agents have taken the steps in their logs. */
function work(agents: TaskAgent[], sessionMode: Mode = 'workforce', before?: ChatTask): ChatTask {
  // The logs are emptied here because the reducer below puts the steps in again. The subtask has
  // the agent's name as its id, which is what `process_task_id` refers to below, so every step
  // finds its subtask.
  const taskAssigning = agents.map((one) => {
    return { ...one, log: [], tasks: [{ id: one.name, content: one.name }] };
  });
  // Must be running, since `buildAgentWorkLog` marks all blocks of any other task as done. If
  // `before` is given, this task is dropped, and agents that are missing from `before` aren't
  // added.
  const begun: ChatTask = { ...newTask(), sessionMode, status: 'running', taskAssigning };
  // Folds agent after agent, whatever the `timelineSequence` says. A test that needs the steps of
  // several agents interleaved has to call this once for each step.
  return agents
    .flatMap(({ name, log }) => log.map((one) => ({ name, ...one })))
    .reduce((task, { name, step, data, key, timelineSequence: order = 0 }) => {
      // The ids come last, so they win over ids in the data of an entry.
      const own = { ...data, agent_id: name, process_task_id: name };
      return foldStep(task, { step, data: own, key, at: 0, order });
    }, before ?? begun);
}
/**
 * Passes no known items, so every log is read from scratch.
 */
const build = (agents: TaskAgent[], sessionMode?: Mode) =>
  buildAgentWorkLog(work(agents, sessionMode));

/** Describes an item in a few words. */
function summarize(item: WorkLogItem): string {
  // An open question has no response and reads "asked Which? > undefined", which the expectations
  // below rely on.
  if (item.kind === 'human-input') return `asked ${item.question} > ${item.response}`;
  if (item.kind === 'message') return `${item.source} ${item.text}${item.running ? ' …' : ''}`;
  const receipt = item.humanInput ? ` (${summarize(item.humanInput)})` : '';
  return `${item.rowTitle} [${item.input}>${item.output}] ${item.status}${receipt}`;
}

// Places 3, 1, 2 for A, B, C sort to B, C, A. With `undefined` in the list nothing is sorted, not
// even the two entries that have a place. Equal places keep their order because sorting is stable.
test.each<[string, (number | undefined)[], string[]]>([
  ['in the order of the run', [3, 1, 2], ['B', 'C', 'A']],
  ['agent after agent when one entry has no place', [3, 1, undefined], ['A', 'B', 'C']],
  ['as they came when places are equal', [1, 1, 1], ['A', 'B', 'C']],
])('lists the work of several agents %s', (_, places, order) => {
  const agents = ['A', 'B', 'C'].map((name, index) =>
    agent(name, entry('activate_agent', {}, places[index])),
  );
  // The agents go in directly and not through `work`, so the places arrive exactly as the table
  // has them.
  expect(flattenAgentLogs(agents).map(({ agentId }) => agentId)).toEqual(order);
});

// Entries that end a call give no item of their own, so an output is visible only on the item of
// the call it was matched with. Without an id the latest equal call is closed: "/home" goes to
// "pwd", and "ls" goes on running. With ids, "Sencha" reaches call 1 although call 2 began later.
test.each<[string, AgentLogEntry[], string[]]>([
  [
    'closes the later of two equal calls',
    [
      entry('activate_toolkit', call('Shell', 'run', 'ls')),
      entry('activate_toolkit', call('Shell', 'run', 'pwd')),
      entry('deactivate_toolkit', call('Shell', 'run', '/home')),
    ],
    ['Shell · Run [ls>] running', 'Shell · Run [pwd>/home] done'],
  ],
  [
    'gives each call its own output, whichever ends first',
    [
      entry('activate_toolkit', { ...call('Shell', 'run', 'cat tea'), tool_call_id: '1' }),
      entry('activate_toolkit', { ...call('Shell', 'run', 'cat coffee'), tool_call_id: '2' }),
      entry('deactivate_toolkit', { ...call('Shell', 'run', 'Sencha'), tool_call_id: '1' }),
    ],
    ['Shell · Run [cat tea>Sencha] done', 'Shell · Run [cat coffee>] running'],
  ],
  [
    'keeps the columns of an output in line',
    [
      entry('activate_toolkit', call('Shell', 'run', 'nl tea.txt')),
      entry('deactivate_toolkit', call('Shell', 'run', ' \n   9 Sencha\n  10 Matcha\n')),
    ],
    ['Shell · Run [nl tea.txt>   9 Sencha\n  10 Matcha] done'],
  ],
  [
    'leaves all as it is when nothing runs that could end',
    [entry('activate_agent'), entry('deactivate_toolkit', call('Shell', 'run', 'late'))],
    [],
  ],
  [
    'knows a call without a toolkit again',
    [
      entry('activate_toolkit', call(' ', 'run', '1')),
      entry('deactivate_toolkit', call('', 'run', '2')),
    ],
    ['Tool · Run [1>2] done'],
  ],
  [
    'takes the toolkit "Notice" for a message',
    [entry('activate_toolkit', call('Notice', 'send', 'Done soon'))],
    ['notice Done soon'],
  ],
  [
    'narrates a call until it ends',
    [
      entry('activate_toolkit', call('Shell', 'run', 'Count the open orders')),
      entry('deactivate_toolkit', call('Shell', 'run', '12')),
    ],
    ['toolkit_message Count the open orders', 'Shell · Run [Count the open orders>12] done'],
  ],
  [
    'never shows what goes through a call that asks the user',
    [
      entry(
        'activate_toolkit',
        call('Human Toolkit', 'ask human via gui', 'What is the password?'),
      ),
      entry('deactivate_toolkit', call('Human Toolkit', 'ask human via gui', 'hunter2')),
    ],
    ['Human Toolkit · Ask a question [>] done'],
  ],
  [
    'joins the title and the text of a notice',
    [entry('notice', { title: 'Sources', notice: 'Three found' })],
    ['notice Sources · Three found'],
  ],
])('the work log %s', (_, log, items) => {
  // Joins the items of all blocks, so these cases say nothing about grouping. An `activate_agent`
  // without a message opens a group but adds no item, hence the empty list for the late end.
  expect(build([agent('A', ...log)]).flatMap((block) => block.items.map(summarize))).toEqual(items);
});

/**
 * Calls made with this count as preparation, and their row title starts with the agent named in
 * the message: "a" is shown as "A · Planner".
 */
const register = (message: string) => call('Planner', 'Register Agent', message);
const run = (message: string, tool_call_id?: string) => ({
  ...call('Shell', 'run', message),
  tool_call_id,
});
// Each step is paired with the agent that reports it, because the end of a call may come from
// another agent than its start. In the second case the end has no id, so it closes "ls", although
// "pwd" began later: a call with an id isn't matched by an end without one.
test.each<[string, [string, AgentLogEntry][], string[]]>([
  [
    'with its id, even if another agent reports the end',
    [
      ['A', entry('activate_toolkit', run('ls', '1'))],
      ['B', entry('activate_toolkit', run('pwd', '2'))],
      ['B', entry('deactivate_toolkit', run('a.txt', '1'))],
    ],
    ['Shell · Run [ls>a.txt] done', 'Shell · Run [pwd>] running'],
  ],
  [
    'without an id, beside calls that have one',
    [
      ['A', entry('activate_toolkit', run('ls'))],
      ['A', entry('activate_toolkit', run('pwd', '1'))],
      ['A', entry('deactivate_toolkit', run('a.txt'))],
    ],
    ['Shell · Run [ls>a.txt] done', 'Shell · Run [pwd>] running'],
  ],
  [
    'that prepares the same agent',
    [
      ['A', entry('activate_toolkit', register('a'))],
      ['B', entry('activate_toolkit', register('b'))],
      ['A', entry('deactivate_toolkit', register('A is ready'))],
    ],
    ['A · Planner [a>A is ready] done', 'B · Planner [b>] running'],
  ],
])('ends the call %s', (_, steps, items) => {
  // Both agents have to be in the task from the start, since `work` takes the agents from `before`
  // when it continues a task.
  const begun = work([agent('A'), agent('B')]);
  // One call for each step keeps the order of the table across agents.
  const task = steps.reduce(
    (before, [name, step]) => work([agent(name, step)], 'workforce', before),
    begun,
  );
  const shown = buildAgentWorkLog(task).flatMap((block) => block.items.map(summarize));
  expect(shown).toEqual(items);
});

// The first call is narrated and therefore gives two items, a message and a tool row. That makes
// four items for the first three entries: reasoning, message, "Run" and "List".
test("continues a growing log, and keeps the items that haven't changed", () => {
  const log = [
    entry('activate_agent', { message: 'I look' }, 1),
    entry('activate_toolkit', call('Shell', 'run', 'Count the open orders'), 2),
    entry('activate_toolkit', call('Shell', 'list', 'ls'), 3),
    entry('deactivate_toolkit', call('Shell', 'run', '12'), 4),
  ];
  // Has to be the same map in each build below, as it is what carries the items over. Its keys are
  // the entry objects, so a replaced entry is read again.
  const known = new WeakMap();
  const begun = work([agent('A', ...log.slice(0, 3))]);
  const early = buildAgentWorkLog(begun, known)[0]?.items ?? [];
  expect(early.map(summarize)[2]).toBe('Shell · Run [Count the open orders>] running');

  // Only the last step is new here. It ends "Run", the second entry of the log.
  const worked = work([agent('A', ...log.slice(3))], 'workforce', begun);
  const whole = buildAgentWorkLog(worked, known);
  // Reusing items must not change the result: it equals a log that is built in one go.
  expect(whole).toEqual(build([agent('A', ...log)]));
  // Compares by identity. Both items of the "Run" entry are new because that entry has changed,
  // while the reasoning and the "List" call are still the same objects.
  const kept = whole[0]?.items.map((item, index) => item === early[index]);
  expect(kept).toEqual([true, false, false, true]);

  // Retrying a subtask removes its steps from the log.
  const taskAssigning = worked.taskAssigning.map((one) => ({ ...one, log: one.log.slice(2) }));
  // The known items of the removed entries are still in the map, but must not show up again. What
  // is left is "List", and an end without its call.
  const [retried] = buildAgentWorkLog({ ...worked, taskAssigning }, known);
  expect(retried?.items).toEqual(build([agent('A', ...log.slice(2))])[0]?.items);
});

/** A team at work: each of its subtasks is named after the agent and a number. */
function workAsTeam(...steps: [StepName, object][]): ChatTask {
  // The agents start without subtasks. Those come from the `assign_task` steps.
  const agents = ['A', 'B', 'C', 'D'].map((name) => agent(name));
  const begun: ChatTask = { ...newTask(), sessionMode: 'workforce', taskAssigning: agents };
  // Places start at 1, because `flattenAgentLogs` takes 0 for a missing place.
  return steps.reduce(
    (task, [step, data], index) =>
      foldStep(task, { step, data, key: `${step}#${index}`, at: 0, order: index + 1 }),
    begun,
  );
}
/**
 * Assigns a subtask and lets its agent start on it. The agent is the first character of the id, so
 * "B2" belongs to B. The message equals the id and shows up as "reasoning B2", which tells the
 * groups apart.
 */
const begin = (task_id: string, failure_count = 0): [StepName, object][] => {
  const [agent_id] = task_id;
  const assigned = { assignee_id: agent_id, task_id, content: task_id, state: 'running' };
  return [
    ['assign_task', { ...assigned, failure_count }],
    ['activate_agent', { agent_id, process_task_id: task_id, message: task_id }],
  ];
};
/**
 * The id of the question is "ask" and the subtask, such as "ask B2". Replies have to name it in
 * this form.
 */
const asks = (process_task_id: string, interaction_type: string): [StepName, object] => {
  const [agent] = process_task_id;
  const interaction_id = `ask ${process_task_id}`;
  const question = `${process_task_id}?`;
  return ['ask', { interaction_id, interaction_type, agent, process_task_id, question }];
};
/**
 * A waiting block has the status "running" too, so `isWaiting` is looked at first.
 */
const shownGroups = (task: ChatTask) =>
  buildAgentWorkLog(task).map(({ status, isWaiting, items }) =>
    [isWaiting ? 'waiting' : status, ...items.map(summarize)].join(', '),
  );

// B has two subtasks with an open question each, B2 having asked first. A1 is at work again once
// its approval is answered, and C1 and D1 have ended, one by failing.
test('each subtask of a team is a group, at work for as long as its agent has it or waits for the user', () => {
  const steps: [StepName, object][] = [
    ...['A1', 'B1', 'B2', 'C1', 'D1'].flatMap((id) => begin(id)),
    asks('A1', 'approval'),
    asks('B2', 'choice'),
    asks('B1', 'choice'),
    ['task_state', { task_id: 'C1', state: 'FAILED', failure_count: 1 }],
    ['task_state', { task_id: 'D1', state: 'DONE' }],
    ['human_reply', { interaction_id: 'ask A1', decision: {} }],
  ];
  const before = workAsTeam(...steps);
  // Both groups of B wait, but only the question that was asked first is listed. B1's question
  // follows below, when B2 has its answer. The approval of A1 gives no item at all.
  expect(shownGroups(before)).toEqual([
    'running, reasoning A1',
    'waiting, reasoning B1',
    'waiting, reasoning B2, asked B2? > undefined',
    'done, reasoning C1',
    'done, reasoning D1',
  ]);
  const reply = { interaction_id: 'ask B2', reply: 'Tea' };
  // The same agent takes up another subtask, and the failed one goes to somebody else.
  const next = begin('C1', 1).map(([step, data]): [StepName, object] => [
    step,
    { ...data, assignee_id: 'D', agent_id: 'D' },
  ]);
  // Replays everything from the beginning with the new steps at the end. C1 now has two groups,
  // since the id of a group is made of agent and subtask: the one of C stays done, and the one of
  // D is running.
  const after = workAsTeam(...steps, ['human_reply', reply], ...begin('A2'), ...next);
  expect(shownGroups(after)).toEqual([
    'running, reasoning A1',
    'waiting, reasoning B1, asked B1? > undefined',
    'running, reasoning B2, asked B2? > Tea',
    'done, reasoning C1',
    'done, reasoning D1',
    'running, reasoning A2',
    'running, reasoning C1',
  ]);
});

// The retry has the same agent and subtask and so lands in the same group, where an old answer
// could be mistaken for the answer to the new question.
test('what an agent asked before it failed stands apart from what it asks when it tries again', () => {
  const asking = (id: string): [StepName, object][] => {
    // No message, so both input and output are empty and the row reads "[>]".
    const tool = call('Human Toolkit', 'ask human via gui');
    const made = { ...tool, agent_id: 'A', process_task_id: 'A1', tool_call_id: id };
    const question = { interaction_id: id, interaction_type: 'question', question: `${id}?` };
    return [
      ['activate_toolkit', made],
      ['ask', { ...question, agent: 'A', process_task_id: 'A1' }],
      ['human_reply', { interaction_id: id, reply: 'Yes' }],
      ['deactivate_toolkit', made],
    ];
  };
  const failed: [StepName, object] = ['task_state', { task_id: 'A1', state: 'FAILED' }];
  // Takes only the first step, the call that is about to ask. `asking` returns four steps, so the
  // default is never used.
  const [again = failed] = asking('Again');
  const before = [...begin('A1'), ...asking('First'), failed, ...begin('A1', 1)];
  // The answered question of the failed attempt stays, but the reasoning before it is gone. The
  // new call has no receipt, as its question hasn't been asked yet.
  expect(shownGroups(workAsTeam(...before, again))).toEqual([
    'running, Human Toolkit · Ask a question [>] done (asked First? > Yes), reasoning A1, Human Toolkit · Ask a question [>] running',
  ]);
});

// The question names no subtask, so it can't belong to a group of the team and gets a block of its
// own.
test('what the leader was told stays in view until somebody begins another subtask', () => {
  const question = { interaction_id: 'i', interaction_type: 'question', question: 'Which?' };
  const steps: [StepName, object][] = [
    ...begin('B1'),
    ['task_state', { task_id: 'B1', state: 'DONE' }],
    ['ask', { ...question, agent: 'coordinator_agent' }],
    ['human_reply', { interaction_id: 'i', reply: 'Tea' }],
  ];
  const told = 'asked Which? > Tea';
  // The block counts as running although the question is answered, because nobody has taken up
  // work since. As soon as B2 begins, the block is done and moves below it.
  expect(shownGroups(workAsTeam(...steps))).toEqual(['done, reasoning B1', `running, ${told}`]);
  expect(shownGroups(workAsTeam(...steps, ...begin('B2')))).toEqual([
    'done, reasoning B1',
    'running, reasoning B2',
    `done, ${told}`,
  ]);
});

// The end of a subtask adds no item, so `workLogParts` has to differ by something other than new
// items.
test('the log changes when a subtask ends, even if nobody does anything after that', () => {
  const steps = begin('A1');
  const end: [StepName, object] = ['task_state', { task_id: 'A1', state: 'DONE' }];
  expect(workLogParts(workAsTeam(...steps, end))).not.toEqual(workLogParts(workAsTeam(...steps)));
});

// By their places the turns are A, B, A.
test('shows one group for each turn if no subtask is known, and one group for a single agent', () => {
  const turns = [
    agent('A', entry('activate_agent', {}, 1), entry('activate_agent', {}, 3)),
    agent('B', entry('activate_agent', {}, 2)),
  ];
  // `work` gives each agent a subtask, so the subtasks are taken away again afterwards. Then a
  // change of agent opens a new group, numbered by the groups so far: A gets turn 0 and turn 2.
  // Only the latest group is running.
  const worked = work(turns);
  const taskAssigning = worked.taskAssigning.map((one) => ({ ...one, tasks: [] }));
  const groups = buildAgentWorkLog({ ...worked, taskAssigning });
  expect(groups.map(({ agentId, status }) => [agentId, status])).toEqual([
    ['A', 'done'],
    ['B', 'done'],
    ['A', 'running'],
  ]);
  // With a single agent the groups depend on the agent alone, so both entries of A share one.
  expect(build(turns, 'single-agent').map(({ agentId }) => agentId)).toEqual(['A', 'B']);
});

// A starts work before the preparation is logged, and B reports its end. The block still comes
// first, and it is done because a group of work exists.
test('shows the preparation of agents first', () => {
  const [preparation, group] = build([
    agent('A', entry('activate_agent'), entry('activate_toolkit', register('A'))),
    agent('B', entry('deactivate_toolkit', register('A')), entry('activate_agent')),
  ]);
  expect(preparation).toMatchObject({ kind: 'preparation', status: 'done' });
  expect(preparation?.items.map(summarize)).toEqual(['A · Planner [A>A] done']);
  expect(group).toMatchObject({ kind: 'agent-group', agentId: 'A' });
});

// The call to "Shell" separates the searches, so the last one stands alone: 2, 1, 1. The messages
// are too short to be narrated. A message item between two calls would break the run as well.
test('merges consecutive searches, whatever they search with', () => {
  const [group] = build([
    agent(
      'A',
      entry('activate_toolkit', call('Search Toolkit', 'search_google', 'a')),
      entry('activate_toolkit', call('Search Toolkit', 'search querit', 'b')),
      entry('activate_toolkit', call('Shell', 'run', 'c')),
      entry('activate_toolkit', call('Search Toolkit', 'search_google', 'd')),
    ),
  ]);
  const folded = foldRepeatedToolCalls(group?.items ?? []);
  expect(folded.map((item) => (item.kind === 'repeated-tool' ? item.calls.length : 1))).toEqual([
    2, 1, 1,
  ]);
});

const interaction = (interaction_id: string, interaction_type: string): InteractionRequest => ({
  interaction_id,
  interaction_type,
});
/**
 * Has no interaction, so an answer can't refer to it by id.
 */
const ask = message('ask', { step: 'ask', content: 'Which?', agent_name: 'B' });

// Agents A and B make the same call, but the question comes from B, so only B's row may get the
// receipt. Without an id the user's message after the question is the answer, and "skip" is shown
// as "Skipped". With an id the answer to "i2" is passed over, and the text typed into a form is
// replaced by a general phrase.
test.each<[string, ChatMessage[], string[][]]>([
  [
    'at the call of the agent that asked',
    [ask, message('answer', { role: 'user', content: 'skip' })],
    [
      ['Human Toolkit · Ask a question [>] running'],
      ['Human Toolkit · Ask a question [>] running (asked Which? > Skipped)'],
    ],
  ],
  [
    'with the answer that names it, wherever that stands, and no secrets of a form',
    [
      { ...ask, interaction: interaction('i1', 'form') },
      message('other', { role: 'user', content: 'no', interactionResponseTo: 'i2' }),
      message('answer', { role: 'user', content: 'key: 123', interactionResponseTo: 'i1' }),
    ],
    [
      ['Human Toolkit · Ask a question [>] running'],
      ['Human Toolkit · Ask a question [>] running (asked Which? > Response submitted)'],
    ],
  ],
  [
    'unless it is an approval',
    [{ ...ask, interaction: interaction('i1', 'approval') }],
    [
      ['Human Toolkit · Ask a question [>] running'],
      ['Human Toolkit · Ask a question [>] running'],
    ],
  ],
])('shows a question %s', (_, messages, items) => {
  const asking = entry('activate_toolkit', call('Human Toolkit', 'ask human via gui', 'Which?'));
  // Built without messages, so the rows have no receipts until `attachHumanInputs` adds them.
  const groups = build([agent('A', asking), agent('B', asking)]);
  const shown = attachHumanInputs(groups, messages);
  expect(shown.map((block) => block.items.map(summarize))).toEqual(items);
});

// B took the last step and is running in any case. A is running only as long as its question is
// open: an answer ends that, and so does expiry.
test('without a known subtask, a group is running while its question waits, even if other agents have gone on', () => {
  const worked = work([
    agent('A', entry('activate_agent', {}, 1)),
    agent('B', entry('activate_agent', {}, 2)),
  ]);
  const taskAssigning = worked.taskAssigning.map((one) => ({ ...one, tasks: [] }));
  const asked = { ...ask, agent_name: 'A', interaction: interaction('i1', 'choice') };
  const answer = message('answer', { role: 'user', content: 'Tea', interactionResponseTo: 'i1' });
  const statuses = (...messages: ChatMessage[]) =>
    buildAgentWorkLog({ ...worked, taskAssigning, messages }).map(({ status }) => status);
  expect(statuses(asked)).toEqual(['running', 'running']);
  expect(statuses(asked, answer)).toEqual(['done', 'running']);
  expect(statuses({ ...asked, isExpired: true })).toEqual(['done', 'running']);
});

// The message with the step `to_sub_tasks` is the dividing line: "Which?" stands before it and
// "When?" after it. The last question comes from B and goes to B's call. A has no steps and gets
// no block.
test("what a team's leader asked stands apart from the work: above it until there is a plan, then below", () => {
  const asking = entry('activate_toolkit', call('Human Toolkit', 'ask human via gui', 'Which?'));
  const messages = [
    { ...ask, agent_name: 'coordinator_agent' },
    message('answer', { role: 'user', content: 'Green' }),
    message('plan', { step: 'to_sub_tasks' }),
    { ...ask, id: 'later', agent_name: 'coordinator_agent', content: 'When?' },
    { ...ask, id: 'last' },
  ];
  const shown = attachHumanInputs(build([agent('A'), agent('B', asking)]), messages);
  expect(shown.map(({ agentName, items }) => [agentName, ...items.map(summarize)])).toEqual([
    ['Coordinator agent', 'asked Which? > Green'],
    ['B', 'Human Toolkit · Ask a question [>] running (asked Which? > undefined)'],
    ['Coordinator agent', 'asked When? > undefined'],
  ]);
});

// With no block to attach to, a group is made from the message itself, with the message's id in
// its own.
test('shows a question that comes before any work', () => {
  const [group] = attachHumanInputs([], [ask]);
  expect(group).toMatchObject({ id: 'group-human-input:ask', agentName: 'B', status: 'running' });
});

// Three short words aren't enough for a sentence. The last four texts are longer, but they are
// JSON, start with a link, assign a value or consist of digits.
test.each([
  ['Count the open orders', true],
  ['Count orders', false],
  ['Go on now', false],
  ['{"query": "all open orders"}', false],
  ['https://example.com all open orders', false],
  ['query = all open orders', false],
  ['1 234 567 890 12', false],
])('distinguishes sentences from data: %s', (text, isNarration) => {
  expect(isNarrationText(text)).toBe(isNarration);
});

// The run is interrupted in all three cases, so "failed" shows that the last message takes
// precedence. The flag works whatever the language of the text, and old messages are recognised by
// their wording, even after a leading space.
test.each<[string, Partial<ChatMessage>, string | undefined]>([
  ['the mark of a failure', { content: '❌ **Fehler**: kein Netz', isFailure: true }, 'failed'],
  ['the words of old messages', { content: ' ❌ **Error**: no network' }, 'failed'],
  ['the run otherwise', { content: 'Done' }, 'interrupted'],
])('the outcome of a run is determined by %s', (_, more, outcome) => {
  const messages = [message('end', more)];
  expect(getTaskRunOutcome({ messages, durableRunStatus: 'interrupted' })).toBe(outcome);
});
