/*
 * Feeds hand-written steps to Transcript and compares the task that comes out. Most tests take a
 * slice of RUN, a small run of one worker with one subtask, and add the steps or record changes
 * they are about. Steps enter through takeLive or takeJournaled, pieces of an answer through
 * takePiece and the user's own doings through changeRecord; the result is read from the task
 * getter. Slices depend on the order of RUN: the first four entries end with the proposed plan,
 * the fifth assigns the subtask, and the tenth and eleventh are the two questions.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import type { StepName } from '#api/run-stream.ts';
import { KNOWN_INPUTS } from '#page/testing/known-inputs.ts';
import type { TaskRecord } from './task-record.ts';
import { Transcript } from './transcript.ts';

/**
 * Shared by the tests, which spread it into a new object to add a plan or answers. The pipe in the
 * question has to come through as it is; the reload test compares the first message with it.
 */
const RECORD: TaskRecord = {
  taskId: 't',
  projectId: 'p',
  createdAt: 1,
  question: 'cat a.txt | grep foo',
  attaches: [{ fileName: 'a.txt', filePath: '/a.txt' }],
  answers: [],
};

const WORKER = { agent_id: 'w', agent_name: 'developer_agent' };
/**
 * Both the beginning and the end of a tool call spread this, so they agree in agent, subtask,
 * toolkit and method. Tests that need to tell calls apart add a tool_call_id.
 */
const call = { ...WORKER, process_task_id: 's1', toolkit_name: 'Terminal', method_name: 'run' };

/** A run with everything that is told twice, in the order of the journal. */
const RUN: [StepName, unknown][] = [
  ['confirmed', { question: RECORD.question }],
  ['create_agent', { ...WORKER, tools: [] }],
  ['decompose_text', { content: '1. Look' }],
  ['to_sub_tasks', { summary_task: 'Notes|All', sub_tasks: [{ id: 's1', content: 'Look' }] }],
  ['assign_task', { assignee_id: 'w', task_id: 's1', content: 'Look', state: 'running' }],
  ['activate_agent', { ...WORKER, process_task_id: 's1', message: 'I look' }],
  ['activate_toolkit', { ...call, message: 'ls' }],
  ['terminal', { ...WORKER, process_task_id: 's1', output: 'a.txt' }],
  ['deactivate_toolkit', { ...call, message: 'a.txt' }],
  ['ask', { interaction_id: 'i1', interaction_type: 'question', agent: 'w', question: 'Which?' }],
  ['ask', { interaction_id: 'i2', interaction_type: 'question', agent: 'w', question: 'Sure?' }],
  ['activate_toolkit', { ...call, message: 'ls' }],
  ['notice', { process_task_id: '', notice: 'Noted' }],
  ['task_state', { task_id: 's1', state: 'FAILED', result: 'w failed', failure_count: 3 }],
  ['request_usage', { tokens: 5 }],
  ['end', { message: '<summary>Done</summary>' }],
];

/**
 * The round trip through JSON also drops keys that are undefined and gives a copy, so a result can
 * be kept and compared after further steps.
 */
function seen({ task }: Transcript): unknown {
  // Only what the user sees: the order in which agents' lines came has its own numbers.
  return JSON.parse(JSON.stringify(task, (key, value) => (key === 'timelineSequence' ? 0 : value)));
}

// Each random boolean says which source delivers next. The live stream breaks after brokenAfter
// steps, while the journal is read to its end, so the outcome must equal that of the journal
// alone.
test('however the live stream and the journal take turns, the user reads the same', () => {
  const whole = new Transcript(RECORD);
  for (const [step, data] of RUN) whole.takeJournaled(step, data, 1000);

  fc.assert(
    fc.property(
      fc.nat(RUN.length),
      fc.array(fc.boolean(), { minLength: RUN.length, maxLength: 3 * RUN.length }),
      (brokenAfter, turns) => {
        const transcript = new Transcript(RECORD);
        const live = RUN.slice(0, brokenAfter);
        // The journal goes without decompose_text here, though `whole` was given it. If the live
        // stream breaks before that step, it never arrives, so its text may leave no trace in the
        // finished task.
        const journal = RUN.filter(([step]) => step !== 'decompose_text');
        for (const isLive of turns) {
          // A source that has run out gives undefined, and the turn is skipped. There can be up to
          // three turns for each step, so this is common.
          const [step, data] = (isLive ? live.shift() : journal.shift()) ?? [];
          if (!step) continue;
          if (isLive) transcript.takeLive(step, data, 1000);
          else transcript.takeJournaled(step, data, 1000);
        }
        // Whatever the turns left in the journal still arrives. What is left of the live stream
        // does not, as after a broken connection.
        for (const [step, data] of journal) transcript.takeJournaled(step, data, 1000);
        expect(seen(transcript)).toEqual(seen(whole));
      },
    ),
    KNOWN_INPUTS,
  );
});

test('what a screen has of a task stays the same, and the task is the same whoever looks', () => {
  const [unseen, watched] = [new Transcript(RECORD), new Transcript(RECORD)];
  // RUN is taken twice so that steps also arrive after the end and with ids that were seen before.
  // Each look keeps the task object itself together with its text at that moment.
  const looks = [...RUN, ...RUN].map(([step, data]) => {
    unseen.takeJournaled(step, data, 1000);
    watched.takeJournaled(step, data, 1000);
    return { task: watched.task, text: JSON.stringify(watched.task) };
  });
  // A later step that changed an earlier task in place, rather than making a new one, would make
  // the object differ from its saved text.
  for (const { task, text } of looks) expect(JSON.stringify(task)).toBe(text);
  // The getter caches what it presents, and `unseen` is not read until now. Equality shows that
  // reading in between has no influence on the steps that follow.
  expect(unseen.task).toEqual(watched.task);
});

test('what the user answered, started and attached is there after a reload', () => {
  const open = new Transcript(RECORD);
  for (const [step, data] of RUN.slice(0, 4)) open.takeLive(step, data, 1000);
  expect(open.task.taskInfo.map(({ content }) => content)).toEqual(['Look', '']);

  // The id has to be that of the message with the proposed plan, or the transcript ignores the
  // saved subtasks. startedAt makes it a started plan rather than an edited one.
  const plan = {
    id: 'to_sub_tasks#1',
    subtasks: [{ id: 's1', content: 'Look well' }],
    startedAt: 2000,
  };
  // The plan differs from the one before, so this folds all steps anew, now with the user's
  // wording in place of the proposed one.
  open.changeRecord({ ...RECORD, plan });
  expect(open.task).toMatchObject({ status: 'running', taskInfo: [{ content: 'Look well' }] });
  for (const [step, data] of RUN.slice(4, 11)) open.takeLive(step, data, 1000);
  // The second question waits in askList while the first is open. It becomes a message only after
  // the answer, which is why 'Sure?' comes last below.
  expect(open.task).toMatchObject({ activeAsk: 'w', askList: [{ content: 'Sure?' }] });
  // Compared with the record before, only an answer is added. The transcript then adds that answer
  // without folding its steps again, whereas the reloaded one meets it while folding the question.
  const record = { ...RECORD, plan, answers: [{ askId: 'ask:i1', text: 'a | b', at: 3000 }] };
  open.changeRecord(record);

  const reloaded = new Transcript(record);
  for (const [step, data] of RUN.slice(0, 11)) reloaded.takeJournaled(step, data, 1000);
  expect(seen(reloaded)).toEqual(seen(open));
  expect(open.task.messages.map(({ content }) => content)).toEqual([
    RECORD.question,
    '',
    '',
    'Which?',
    'a | b',
    'Sure?',
  ]);
  expect(open.task.messages[0]?.attaches).toEqual(RECORD.attaches);
});

test('an answer can be read while it is written, until a step tells the whole', () => {
  const transcript = new Transcript(RECORD);
  // Returns the draft as the user would see it after the piece. Without the third argument, the
  // text follows on the draft with the same id: 'I ' and then 'look' give 'I look'.
  const write = (id: string, text: string, isMore = true) => {
    transcript.takePiece({ id, text, isMore });
    return transcript.task.answerDraft?.content;
  };
  for (const [step, data] of RUN.slice(0, 6)) transcript.takeLive(step, data, 1000);
  expect([write('m1', 'I ', false), write('m1', 'look')]).toEqual(['I ', 'I look']);
  // The model begins anew.
  expect([write('m1', '', false), write('m1', 'Let me see', false)]).toEqual([
    undefined,
    'Let me see',
  ]);

  // The live stream is faster than the journal.
  const notice = { process_task_id: 's1', notice: 'Let me see it', message_id: 'm1' };
  transcript.takeLive('notice', notice, 1000);
  // The notice carries the id m1, which ends the draft and marks that message as whole. The piece
  // ' it' arrives afterwards and must not open a draft again.
  expect([transcript.task.answerDraft, write('m1', ' it')]).toEqual([undefined, undefined]);
  expect(write('m2', 'It is', false)).toBe('It is');
  // Kept to show that the finished message has the same id as its draft, so that one can take the
  // place of the other.
  const { id } = transcript.task.answerDraft ?? {};
  transcript.takeLive('end', { message: 'It is tea', message_id: 'm2' }, 1000);
  expect(write('m2', ' tea')).toBeUndefined();
  expect(transcript.task.messages.at(-1)).toMatchObject({ id, content: 'It is tea' });

  transcript.takeJournaled('attempt:begun', {}, 2000);
  expect(transcript.task.answerDraft).toBeUndefined();
});

test('an agent that waits for the same thing again says so once, below its last step', () => {
  const transcript = new Transcript(RECORD);
  for (const [step, data] of RUN.slice(0, 5)) transcript.takeLive(step, data, 1000);
  // Taken before the loop, because the length of its log marks where the new entries begin. This
  // relies on earlier tasks staying unchanged.
  const [before] = transcript.task.taskAssigning;
  for (const message of ['ls', 'cat tea']) {
    transcript.takeLive('activate_toolkit', { ...call, message }, 1000);
    transcript.takeLive('notice', { process_task_id: 's1', notice: 'Busy' }, 1000);
  }
  const [agent] = transcript.task.taskAssigning;
  const added = agent?.log.slice(before?.log.length).map(({ step }) => step);
  // Two calls and two equal notices went in, in turns. The first notice is gone from between the
  // calls, and the one that is left stands at the end.
  expect(added).toEqual(['activate_toolkit', 'activate_toolkit', 'notice']);
  expect(agent?.tasks[0]?.toolkits?.filter(({ message }) => message === 'Busy')).toHaveLength(1);
});

test('of two calls at once, each gets its own output', () => {
  const transcript = new Transcript(RECORD);
  for (const [step, data] of RUN.slice(0, 5)) transcript.takeLive(step, data, 1000);
  const tell = (step: StepName, tool_call_id: string, message: string) =>
    transcript.takeLive(step, { ...call, tool_call_id, message }, 1000);
  // All three calls begin before one ends, with the same agent, toolkit and method. Only
  // tool_call_id can tell that 'Sencha' belongs to the second, not to the first or the latest.
  for (const id of ['1', '2', '3']) tell('activate_toolkit', id, `cat ${id}`);
  tell('deactivate_toolkit', '2', 'Sencha');
  const [subtask] = transcript.task.taskAssigning[0]?.tasks ?? [];
  const messages = subtask?.toolkits?.map(({ message }) => message);
  expect(messages).toEqual(['cat 1', 'cat 2\nSencha', 'cat 3']);
});

test("what a team's leader asks after the work changes nothing of it", () => {
  const transcript = new Transcript(RECORD);
  for (const [step, data] of RUN.slice(0, 5)) transcript.takeLive(step, data, 1000);
  transcript.takeLive('task_state', { task_id: 's1', state: 'DONE', result: 'Seen' }, 1000);
  const before = seen(transcript);
  // The later keys override those of `call`: another agent, and no subtask. The steps also come at
  // later times than the result, so a changed end time would show in the comparison.
  const asking = { ...call, agent_id: 'c', agent_name: 'coordinator_agent', process_task_id: '' };
  transcript.takeLive('activate_toolkit', { ...asking, message: 'Send it?' }, 2000);
  transcript.takeLive('deactivate_toolkit', { ...asking, message: 'Yes' }, 3000);
  expect(seen(transcript)).toEqual(before);
});

test('a call that was cut off is no longer at work when its run is resumed', () => {
  const transcript = new Transcript(RECORD);
  // The slice ends with a call that has begun and has no deactivate_toolkit. Only the end of the
  // attempt can close it.
  for (const [step, data] of RUN.slice(0, 7)) transcript.takeJournaled(step, data, 1000);
  transcript.takeJournaled('attempt:ended', { status: 'interrupted' }, 2000);
  transcript.takeJournaled('attempt:begun', {}, 3000);
  transcript.takeJournaled('activate_toolkit', { ...call, message: 'ls again' }, 3000);
  // The defaults turn a missing agent into empty lists, so the test then fails at the comparison
  // instead of with a TypeError.
  const [{ log = [], tasks = [] } = {}] = transcript.task.taskAssigning;
  const calls = log.filter(({ step }) => step === 'activate_toolkit');
  expect(calls.map(({ end }) => end !== undefined)).toEqual([true, false]);
  const shown = tasks[0]?.toolkits?.map(({ toolkitStatus }) => toolkitStatus);
  expect(shown).toEqual(['completed', 'running']);
});

test('what was decided on another device is shown as the answer', () => {
  const transcript = new Transcript(RECORD);
  const options = [
    { id: 'a', label: 'Green' },
    { id: 'b', label: 'Black' },
  ];
  const ask = { interaction_id: 'i', interaction_type: 'choice', question: 'Which tea?', options };
  transcript.takeJournaled('ask', ask, 1000);
  // The decision only names the option; the message shows its label, so 'b' reads as 'Black'.
  const decision = { option_id: 'b' };
  transcript.takeJournaled('human_reply', { interaction_id: 'i', decision }, 2000);
  expect(transcript.task.messages.slice(-2)).toMatchObject([
    { content: 'Which tea?' },
    { role: 'user', content: 'Black' },
  ]);
  const form = { interaction_id: 'f', interaction_type: 'form', question: 'Your PIN?' };
  transcript.takeJournaled('ask', form, 3000);
  // The values of a form don't become the message. A fixed text stands for them.
  const values = { pin: '1234' };
  transcript.takeJournaled('human_reply', { interaction_id: 'f', decision: { values } }, 4000);
  expect(transcript.task.messages.at(-1)).toMatchObject({ content: 'Response submitted' });

  // This reply has neither words nor a decision. The question is then marked as expired and stays
  // the last message, with no answer from the user below it.
  transcript.takeJournaled('ask', { ...ask, interaction_id: 'late' }, 5000);
  transcript.takeJournaled('human_reply', { interaction_id: 'late' }, 6000);
  expect(transcript.task.messages.at(-1)).toMatchObject({ step: 'ask', isExpired: true });
});

test.each([
  ['withdrawn', []],
  ['emptied', [{ askId: 'ask:i1', text: '', at: 2000 }]],
])(
  'an answer that came too late and was %s gives way to the one from another device',
  (_, answers) => {
    const transcript = new Transcript(RECORD);
    // The slice begins with deactivate_toolkit, which the empty place skips, so these are the
    // questions i1 and i2.
    const [, ask, nextAsk] = RUN.slice(8).map(([, data]) => data);
    transcript.takeJournaled('ask', ask, 1000);
    transcript.changeRecord({ ...RECORD, answers: [{ askId: 'ask:i1', text: 'That', at: 2000 }] });
    // The record's 'That' is already shown, so 'This' is kept among the steps without being
    // folded. It must not be dropped, because the next change of the record brings it to light.
    transcript.takeJournaled('human_reply', { interaction_id: 'i1', reply: 'This' }, 2000);
    transcript.takeJournaled('ask', nextAsk, 3000);
    // Either case changes an answer that was there before, so all steps are folded again. 'This'
    // then appears at its own place, between the two questions.
    transcript.changeRecord({ ...RECORD, answers });
    const said = () => transcript.task.messages.slice(1).map(({ content }) => content);
    expect(said()).toEqual(['Which?', 'This', 'Sure?']);

    // With the emptied answer, the question is closed without words at first. The journal's reply
    // has words, so it must replace that rather than count as a repetition.
    const reloaded = new Transcript({ ...RECORD, answers });
    reloaded.takeJournaled('ask', ask, 1000);
    reloaded.takeJournaled('human_reply', { interaction_id: 'i1', reply: 'This' }, 2000);
    expect(reloaded.task.messages.at(-1)).toMatchObject({ role: 'user', content: 'This' });
  },
);

test('while a member of a team waits for the user, its subtask is blocked', () => {
  const transcript = new Transcript(RECORD);
  for (const [step, data] of RUN.slice(0, 6)) transcript.takeLive(step, data, 1000);
  const more = { assignee_id: 'w', task_id: 's2', content: 'Write', state: 'running' };
  transcript.takeLive('assign_task', more, 1000);
  // Checks on each call that the task's own list and the agent's list agree, and returns the
  // statuses in the order s1, s2.
  const states = () => {
    const { taskRunning, taskAssigning } = transcript.task;
    const own = taskAssigning[0]?.tasks.map(({ status }) => status);
    expect(taskRunning.map(({ status }) => status)).toEqual(own);
    return own;
  };
  // Here the agent is given by name, not by id as in RUN. The subtask's id decides which of its
  // two subtasks is blocked, so s1 goes on running.
  const ask = { interaction_id: 'i', interaction_type: 'approval', agent: 'developer_agent' };
  transcript.takeLive('ask', { ...ask, process_task_id: 's2', question: 'Write it?' }, 1000);
  // It goes on with what it was allowed before.
  transcript.takeLive('activate_toolkit', { ...call, process_task_id: 's2', message: 'ls' }, 1000);
  expect(states()).toEqual(['running', 'blocked']);
  transcript.takeJournaled('human_reply', { interaction_id: 'i', decision: {} }, 2000);
  expect(states()).toEqual(['running', 'running']);
});

test('a subtask that is done again after a failure reads the same in all lists', () => {
  const transcript = new Transcript(RECORD);
  for (const [step, data] of RUN.slice(0, 5)) transcript.takeLive(step, data, 1000);
  const ended = { task_id: 's1', state: 'FAILED', result: 'No tea', failure_count: 1 };
  transcript.takeLive('task_state', ended, 1000);
  const again = { assignee_id: 'w', task_id: 's1', content: 'Look elsewhere', failure_count: 1 };
  for (const state of ['waiting', 'running']) {
    transcript.takeLive('assign_task', { ...again, state }, 1000);
    // toMatchObject also compares the lengths of arrays, so a second row for the repeated subtask
    // would fail in either list.
    const shown = [{ id: 's1', content: 'Look elsewhere', status: state }];
    const { taskRunning, taskAssigning } = transcript.task;
    expect([taskRunning, taskAssigning[0]?.tasks]).toMatchObject([shown, shown]);
  }
});

test('a step that the user adds to the plan is listed once', () => {
  // Serves only to learn the id that the transcript gives the plan's message, which the saved plan
  // has to name.
  const proposed = new Transcript(RECORD);
  for (const [step, data] of RUN.slice(0, 4)) proposed.takeJournaled(step, data, 1000);
  const id = proposed.task.messages.find(({ step }) => step === 'to_sub_tasks')?.id ?? '';
  const subtasks = [
    { id: 's1', content: 'Look' },
    { id: '', content: 'Write' },
  ];
  const transcript = new Transcript({ ...RECORD, plan: { id, subtasks, startedAt: 1000 } });
  for (const [step, data] of RUN.slice(0, 5)) transcript.takeJournaled(step, data, 1000);
  // The user's row has an empty id, and the run later gives that step the id '2'. The row with the
  // same words takes it over, which leaves two rows instead of three.
  const added = { assignee_id: 'w', task_id: '2', content: 'Write', state: 'waiting' };
  transcript.takeJournaled('assign_task', added, 1000);
  expect(transcript.task.taskRunning).toMatchObject([{ id: 's1' }, { id: '2' }]);
});

// Steps come at 0 to 8000, and both results count from 4000, when the subtask was assigned.
// Without isTimeKnown, the end takes the time of the last step: 8000 - 4000 = 4000, however late
// it was noticed. A known time counts in full: 21000 - 4000 = 17000.
test.each([
  [{}, 86_400_000, 4000],
  [{ isTimeKnown: true }, 21_000, 17_000],
])('of a run that was cut off, only the work counts: %o', (known, at, elapsed) => {
  const transcript = new Transcript(RECORD);
  for (const [index, [step, data]] of RUN.slice(0, 9).entries()) {
    transcript.takeJournaled(step, data, index * 1000);
  }
  transcript.takeJournaled('attempt:ended', { status: 'interrupted', ...known }, at);
  expect(transcript.task).toMatchObject({ durableRunStatus: 'interrupted', elapsed });
});

test('a plan has no rows without words', () => {
  const transcript = new Transcript(RECORD);
  const sub_tasks = [{ id: 's1' }, { id: 's2', content: 'Look' }, { content: 'Write' }];
  transcript.takeLive('to_sub_tasks', { sub_tasks }, 1000);
  const rows = transcript.task.taskInfo.map(({ id, content }) => [id, content]);
  // s1 has no content and is left out, while a row without an id stays. The last, empty row comes
  // after those of the plan.
  expect(rows).toEqual([
    ['s2', 'Look'],
    ['', 'Write'],
    ['', ''],
  ]);
});
