/*
 * Turns short lists of happenings into journals, sends them through `ProjectProjections` and
 * `TimelineReader`, and checks what the user would see: rows, statuses, and which runs are kept or
 * cut. The helpers at the top build the events, and the tables below name one case each. Since the
 * whole path runs, a failure may come from normalizing, projecting or any pass over the nodes.
 * Most builders share fixed ids, such as `i` for the question and `t` for the subagent, and events
 * are joined by these.
 */
import { expect, test } from 'vitest';
import type { ChatMessage } from '#page/run-engine/chat/index.ts';
import { newTask } from '#page/run-engine/chat/task/task.ts';
import { ProjectProjections } from '#page/run-engine/events/project-projections.ts';
import { normalizeRunEvent } from '#page/run-engine/events/run-event.ts';
import { type Happening, journalOf, mirrored, PROJECT } from '#page/testing/journal.ts';
import { limitTimelineNodes } from './node-window.ts';
import { TimelineReader } from './timeline-reader.ts';
import { invocationTitle } from './tool-invocation.ts';

function projectionsOf(runs: Record<string, Happening[]>) {
  const projections = new ProjectProjections(PROJECT);
  for (const [runId, happenings] of Object.entries(runs)) {
    for (const event of journalOf(runId, happenings)) projections.apply(normalizeRunEvent(event));
  }
  return projections;
}

/**
 * Starts with a new reader each time, so no run is carried over from an earlier call. Tests about
 * kept objects need a reader of their own.
 */
function runsOf(runs: Record<string, Happening[]>) {
  const { chat, view } = projectionsOf(runs).publish();
  return new TimelineReader().buildTimelineRuns(chat.nodes, view.runs);
}

/** The nodes of a run's rows, or the calls. */
function rowsOf(...happenings: Happening[]) {
  // A call's title is computed by `invocationTitle`, so it is added here for the tables to
  // compare.
  const [run] = runsOf({ r: happenings });
  return run?.traceRows.map((row) =>
    row.kind === 'tool' ? { ...row.invocation, title: invocationTitle(row.invocation) } : row.node,
  );
}

const event = (event_type: string, payload = {}): Happening => ({ event_type, payload });
/**
 * Carries no call id. The ends have to find their begins in another way, which the case of calls
 * without an id relies on.
 */
const toolkit = (step: 'activate_toolkit' | 'deactivate_toolkit', message: string) =>
  mirrored(step, { agent_name: 'a', toolkit_name: 'Search', method_name: 'find', message });

/**
 * Fields in `more` replace the defaults but the id stays `i` unless overridden, so a second `ask`
 * with another question is a contradiction: no request is chosen and all the nodes remain.
 */
const ask = (more = {}): Happening =>
  event('interaction.requested', {
    interaction_id: 'i',
    question: 'Which?',
    options: [{ id: 'no', label: 'Reject' }],
    ...more,
  });
const reply = (text: string) => mirrored('human_reply', { interaction_id: 'i', reply: text });
/**
 * The option id `no` matches the one offered by `ask`, so a decision for it reads as `Reject`.
 */
const resolved = (payload: object) =>
  event('interaction.resolved', { interaction_id: 'i', ...payload });

/**
 * Known by its task id alone at first. If an interruption follows it, its last event lies before
 * the end of the run and its outcome is unknown; if it comes after the interruption, it is still
 * running.
 */
const spawn = event('tool.started', {
  tool_name: 'agent_run_subagent',
  tool_call_id: 'c',
  subagent_task_id: 't',
});
/**
 * A separate call that reports on the subagent and finds it through `t`. A late `running` doesn't
 * undo `completed`.
 */
const outcome = (status: string) =>
  event('tool.completed', {
    tool_name: 'agent_get_task_output',
    subagent_task_id: 't',
    // Not known when it was started.
    subagent_agent_id: 'a',
    subagent_status: status,
  });

// Expected rows are listed in order, and `{}` accepts any row. In the message that was begun
// twice, the second `message.created` discards `Good nig`, the two deltas give `Good day`, and
// `Lost` is dropped because it has no message id.
test.each<[what: string, Happening[], object[]]>([
  [
    'a question and its echo in the chat',
    [event('user.message', { content: 'Hi' }), mirrored('confirmed', { question: 'Hi' })],
    [{ content: 'Hi' }],
  ],
  [
    'the pieces of a message, which was begun twice',
    [
      event('message.created', { message_id: 'm', role: 'assistant', content: 'Good nig' }),
      event('message.created', { message_id: 'm', role: 'assistant' }),
      event('message.delta', { message_id: 'm', delta: 'Good ' }),
      event('message.delta', { message_id: 'm', delta: 'day' }),
      event('message.delta', { delta: 'Lost' }),
    ],
    [{ content: 'Good day', status: 'streaming' }],
  ],
  [
    'no message that an interruption has cut off',
    [event('message.created', { message_id: 'm', content: 'Good' }), event('run.interrupted')],
    [{ status: 'interrupted' }],
  ],
  [
    'a question that was answered twice in the same words',
    [ask(), mirrored('ask', ask().payload ?? {}), resolved({ reply: 'Tea' }), reply('Tea')],
    [{ prompt: 'Which?', status: 'responded', response: 'Tea' }],
  ],
  [
    'an answer by option',
    [ask(), resolved({ decision: { option_id: 'no' } })],
    [{ status: 'responded', response: 'Reject', responseOptionIds: ['no'] }],
  ],
  [
    'an answer that came too late',
    [ask(), event('interaction.expired', { interaction_id: 'i' }), reply('Tea')],
    [{ status: 'requested' }, { status: 'expired' }, { content: 'Tea' }],
  ],
  [
    'two questions under one name',
    [ask(), ask({ question: 'When?' }), resolved({ reply: 'Tea' })],
    [{ prompt: 'Which?' }, { prompt: 'When?' }, { status: 'responded' }],
  ],
  [
    "an agent's turns",
    [
      mirrored('activate_agent', { agent_name: 'a', process_task_id: '1', message: 'One' }),
      mirrored('activate_agent', { agent_name: 'a', process_task_id: '1', message: 'Two' }),
      mirrored('deactivate_agent', { agent_name: 'a', process_task_id: '1', message: 'Done' }),
    ],
    [
      { input: 'One', output: 'Done', status: 'completed' },
      { input: 'Two', status: 'running' },
    ],
  ],
  [
    'a subtask from its begin to its end',
    [
      mirrored('assign_task', { task_id: '1', content: 'Read', state: 'running' }),
      mirrored('task_state', { task_id: '1', state: 'FAILED', result: 'No book' }),
    ],
    [{ title: 'Read', status: 'failed', output: 'No book' }],
  ],
  [
    'calls without an id',
    [
      toolkit('activate_toolkit', 'tea'),
      toolkit('activate_toolkit', 'coffee'),
      toolkit('deactivate_toolkit', '3'),
    ],
    [
      { title: 'Search · Find', input: 'tea', output: '3', status: 'completed' },
      { input: 'coffee', status: 'running' },
    ],
  ],
  [
    'the output of a command',
    [mirrored('terminal', { agent_name: 'a', process_task_id: '1', output: 'done' })],
    [{ title: 'Terminal Toolkit', output: 'done' }],
  ],
  [
    'a call with a notice',
    [
      event('tool.started', { tool_call_id: 'c', tool_name: 'x', display_input: 'tea' }),
      event('notice.info', { tool_call_id: 'c', content: 'Slow' }),
      event('tool.completed', { tool_call_id: 'c', tool_name: 'x', display_output: '3' }),
    ],
    [
      { input: 'tea', output: '3', durationMs: 2000, notice: { content: 'Slow' } },
      { kind: 'notice' },
    ],
  ],
  [
    'the outcome of a subagent',
    [spawn, outcome('completed'), outcome('running')],
    [{ subagentStatus: 'completed' }, { toolName: 'agent_get_task_output' }, {}],
  ],
  [
    'a subagent that was lost with its run',
    [spawn, event('run.interrupted'), event('run.attempt_started')],
    [{ subagentStatus: 'outcome_unknown' }, { status: 'running' }],
  ],
  [
    'a subagent that was started after an interruption',
    [event('run.interrupted'), event('run.attempt_started'), spawn],
    [{ status: 'running' }, { subagentStatus: 'running' }],
  ],
])('%s: each thing has one row', (_, happenings, expected) => {
  // The lists must be equally long, so a leftover duplicate fails the case even though each object
  // is compared only by the fields given.
  expect(rowsOf(...happenings)).toMatchObject(expected);
});

// Pieces marked exact are joined as they are. Otherwise a space goes between words, but not before
// the comma or between the Chinese characters.
test.each([
  ['Good', 'day', false, 'Good day'],
  ['Good', ', day', false, 'Good, day'],
  ['天', '地', false, '天地'],
  ['Go', 'od', true, 'Good'],
])('%j and %j are one thought', (one, next, isExact, expected) => {
  // Both pieces name the same stream `s`, so that they count as parts of one thought.
  const thought = (text: string) =>
    event('activity.progress', {
      display_schema_version: 1,
      semantic_schema_version: 1,
      display_fragment_exact: isExact,
      display_title: text,
      semantic: {
        kind: 'narration',
        subject: { type: 'activity_stream', id: 's' },
        lifecycle: { phase: 'progress', status: 'running' },
        completeness: { state: 'complete' },
      },
    });
  expect(rowsOf(thought(one), thought(next))).toMatchObject([{ title: expected }]);
});

// Waiting comes from the open question; no run event in that case says so.
test.each([
  [['run.attempt_created'], 'pending'],
  [['run.attempt_created', 'run.attempt_started'], 'running'],
  [['run.attempt_started', 'interaction.requested'], 'waiting_for_user'],
  [['run.attempt_started', 'run.cancel_requested', 'run.cancelled'], 'cancelled'],
])('after %j a run is %s', (types, status) => {
  expect(runsOf({ r: types.map((type) => event(type)) })).toMatchObject([{ status }]);
});

test('runs stay the same objects until something happens in them', () => {
  const projections = projectionsOf({
    a: [event('user.message', { content: 'One' }), event('run.completed')],
    b: [event('user.message', { content: 'Two' })],
  });
  // Both reads must use this one reader, because it compares with the runs of its previous call.
  const reader = new TimelineReader();
  const read = () => {
    const { chat, view } = projections.publish();
    return reader.buildTimelineRuns(chat.nodes, view.runs);
  };
  const [a, b] = read();
  // Two events are made but only the second is applied. The first merely takes up the place of the
  // message that `b` already has, so that the answer comes after it.
  const more = journalOf('b', [event('user.message'), event('assistant.final', { content: 'Ok' })]);
  projections.apply(normalizeRunEvent(more[1]));
  const next = read();
  // `toBe` compares identity: a rebuilt run with equal contents would fail.
  expect(next[0]).toBe(a);
  expect(next[1]).not.toBe(b);
  expect(next).toMatchObject([
    { status: 'completed', userQuery: { content: 'One' } },
    { finalAssistantResponse: { content: 'Ok' } },
  ]);
});

test('an answer shows with its question before the journal has it, and only once', () => {
  // The only user message is a reply to `i`, so the chat adds no question of its own, just the
  // answer.
  const messages: ChatMessage[] = [
    {
      id: 'ask',
      role: 'agent',
      content: 'Which?',
      step: 'ask',
      interaction: { interaction_id: 'i', interaction_type: 'question' },
    },
    { id: 'said', role: 'user', content: 'Green', interactionResponseTo: 'i' },
  ];
  // The task id has to equal the run id `r`, or the journal's nodes wouldn't be seen as the
  // task's.
  const task = { projectId: PROJECT, taskId: 'r', task: { ...newTask(), messages } };
  const rowsAfter = (...happenings: Happening[]) => {
    const { chat } = projectionsOf({ r: happenings }).publish();
    const [run] = new TimelineReader().buildTimelineRuns(chat.nodes, undefined, task);
    return run?.traceRows.map((row) => row.kind === 'node' && row.node);
  };
  const begun = event('user.message', { content: 'Buy tea' });
  const answered = [{ kind: 'message' }, { status: 'responded', response: 'Green' }];
  // The journal has an open request here, so the chat's `Green` is added and folded into it. With
  // the journal's own reply, `i` is settled and nothing is added, yet the rows are the same.
  expect(rowsAfter(begun, ask())).toMatchObject(answered);
  expect(rowsAfter(begun, ask(), reply('Green'))).toMatchObject(answered);
});

const notice = event('notice.info', { content: 'x' });
const notices = (count: number) => Array.from({ length: count }, () => notice);

// Run `a` has 3 nodes and `b` has 2. With a limit of 1, 4 are hidden: all 3 of `a`, which then
// disappears, and 1 of `b`. With 3, the 2 oldest of `a` go. From 5 on, nothing is hidden.
test.each<[maxNodes: number, shown: Record<string, number>]>([
  [1, { b: 1 }],
  [3, { a: 1, b: 2 }],
  [5, { a: 3, b: 2 }],
  [9, { a: 3, b: 2 }],
])('of the newest %d things, the runs show %j', (maxNodes, expected) => {
  // Both runs are over, so the surplus isn't rounded down to whole windows and the limits hold
  // exactly.
  const over = event('run.completed');
  const all = runsOf({ a: [...notices(2), over], b: [notice, over] });
  const { hasHidden, runs } = limitTimelineNodes(all, maxNodes);
  expect(hasHidden).toBe(maxNodes < 5);
  const counts = runs.map(({ runId, traceRows }) => [runId, traceRows.length]);
  expect(Object.fromEntries(counts)).toEqual(expected);
});

// At one node per event, there are 5 besides the counted notices. With 490 the surplus is 245,
// less than a window of 250, so nothing is hidden. With 500 it is 255, of which 250 are hidden.
test('a long run at work is cut rarely, and never loses what somebody still waits for', () => {
  const call = event('tool.started', { tool_name: 'x', tool_call_id: 'c' });
  const begun = [event('user.message', { content: 'Hi' }), event('run.attempt_started')];
  const shownOf = (count: number) => {
    const runs = runsOf({ r: [...begun, ask(), call, notice, ...notices(count)] });
    return limitTimelineNodes(runs, 250);
  };
  expect(shownOf(490).hasHidden).toBe(false);
  const { hasHidden, runs } = shownOf(500);
  expect(hasHidden).toBe(true);
  const [run] = runs;
  // The question's node is among those hidden, but the cut replaces just `nodes` and `traceRows`,
  // so `userQuery` survives.
  expect(run?.userQuery?.content).toBe('Hi');
  // The open question and the running call are older than the cut and stay because the run is at
  // work; the notice after them is the first of the newest nodes.
  expect(run?.traceRows.slice(0, 3)).toMatchObject([
    { node: { prompt: 'Which?' } },
    { kind: 'tool' },
    { node: { kind: 'notice' } },
  ]);
  // 255 notices and the 2 open rows make 257, so the hidden notices are really gone.
  expect(run?.traceRows.length).toBeLessThan(270);
});
