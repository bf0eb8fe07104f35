/*
 * Checks the session panel from end to end: made-up events go through the same normalizing and
 * projecting as real ones, and the tests look at the finished model. Runs are written as lists of
 * happenings, which panelOf turns into journals and replays in order. Most helpers exist to keep
 * these lists short. Two functions, for parsing skill names and for finding files that can be
 * opened, are also called directly.
 */
import { expect, test } from 'vitest';
import type { GatewayProvider } from '#api/connector-gateway.ts';
import { ProjectProjections } from '#page/run-engine/events/project-projections.ts';
import { normalizeRunEvent } from '#page/run-engine/events/run-event.ts';
import { type Happening, journalOf, mirrored, PROJECT } from '#page/testing/journal.ts';
import { findOpenableFiles } from './files.ts';
import { buildSessionPanelModel } from './panel-model.ts';
import type { RunScope } from './session-runs.ts';
import { parseSkillNames } from './skill-names.ts';

interface Given {
  scope?: RunScope;
  connectors?: GatewayProvider[];
}

/** The panel after these runs, the oldest first. */
function panelOf(runs: Happening[][], { scope = 'all', connectors = [] }: Given = {}) {
  const projections = new ProjectProjections(PROJECT);
  // The runs get the ids r1, r2 and so on. The shift of 100 for each run sets it apart in time
  // from the one before.
  runs.forEach((happenings, index) => {
    const events = journalOf(`r${index + 1}`, happenings);
    for (const event of events) {
      projections.apply(
        normalizeRunEvent({ ...event, created_at: event.created_at + index * 100 }),
      );
    }
  });
  // The test about skill names relies on this entry, as it is the one skill that the user has.
  const skills = [{ name: 'PDF Forms' }];
  return buildSessionPanelModel(projections.publish(), scope, skills, connectors);
}

const event = (event_type: string, payload = {}): Happening => ({ event_type, payload });
/**
 * The payload has no call id, so a begin and its end can be paired just by their kind.
 */
const call = (step: 'activate_toolkit' | 'deactivate_toolkit', toolkit: string, message = '') =>
  mirrored(step, {
    agent_name: 'developer_agent',
    toolkit_name: toolkit,
    method_name: 'find',
    message,
  });
/**
 * There is no connection name, and the display name equals the service, so a match by name rests
 * on the service alone.
 */
const connector = (service: string, actions: string[] = []): GatewayProvider => ({
  service,
  displayName: service,
  iconUrl: '',
  actions: actions.map((id) => ({ id, name: id })),
  connection: { configured: true, virtual: false },
});

test('the latest run at work is the current one, and other runs are history', () => {
  const runs = [
    [event('run.attempt_started'), event('tool.started', { tool_name: 'x', agent_name: 'Ann' })],
    [event('tool.started', { tool_name: 'x', agent_name: 'Bob' }), event('run.completed')],
  ];
  // Ann's run is older but hasn't ended, so it is the current one. Bob's run began later and is
  // complete, so it is history.
  expect(panelOf(runs).agents).toMatchObject([
    { name: 'Ann', historical: false },
    { name: 'Bob', historical: true },
  ]);
  // Here latest means the current run, not the one that began last. toMatchObject also compares
  // the length of arrays, so Bob must be gone.
  expect(panelOf(runs, { scope: 'latest' }).agents).toMatchObject([{ name: 'Ann' }]);
});

test('calls of one tool end in the order in which they began', () => {
  // Two calls begin and three end. The first end closes the call that began first, so "3 notes"
  // belongs to "tea". The third finds nothing open and becomes a call of its own, with an empty
  // input. No connectors are given, so the item is there just because the toolkit's name contains
  // "MCP".
  const { contextItems } = panelOf([
    [
      call('activate_toolkit', 'Notes MCP', 'tea'),
      call('activate_toolkit', 'Notes MCP', 'coffee'),
      call('deactivate_toolkit', 'Notes MCP', '3 notes'),
      call('deactivate_toolkit', 'Notes MCP', 'None'),
      call('deactivate_toolkit', 'Notes MCP', 'Late'),
    ],
  ]);
  expect(contextItems).toMatchObject([
    {
      label: 'Notes MCP',
      calls: [
        { input: 'tea', output: '3 notes' },
        { input: 'coffee', output: 'None' },
        { input: '', output: 'Late' },
      ],
    },
  ]);
});

// In the first case the toolkit's name equals the service, and in the second just the text names
// one. In the third both services score 50, so none is taken, and "Office" has no hint of a
// connector that would list it by itself. The gateway stands for a connector if there is exactly
// one; with two it appears under its own name.
test.each([
  ['Slack Toolkit', '', ['slack', 'gmail'], ['slack']],
  ['Office', 'send_mail to gmail', ['slack', 'gmail'], ['gmail']],
  ['Office', 'both slack and gmail', ['slack', 'gmail'], []],
  ['Connector Gateway', '', ['slack'], ['slack']],
  ['Connector Gateway', '', ['slack', 'gmail'], ['Connector Gateway']],
])('a call of %s with "%s" and %j used %j', (toolkit, text, services, expected) => {
  const connectors = services.map((service) => connector(service));
  const { contextItems } = panelOf([[call('activate_toolkit', toolkit, text)]], { connectors });
  expect(contextItems.map(({ label }) => label)).toEqual(expected);
});

test('skills are shown by the names that the user knows', () => {
  // The blank name must be dropped, and pdf_forms must be matched with "PDF Forms" in spite of its
  // spelling.
  const load = { tool_name: 'load_skill', display_input: '{"name": ["pdf_forms", " "]}' };
  const { contextItems } = panelOf([
    [event('tool.started', { tool_name: 'list_skills' }), event('tool.started', load)],
  ]);
  // One item in all, so the call that merely lists skills has added nothing.
  expect(contextItems).toMatchObject([{ category: 'skill', label: 'PDF Forms' }]);
});

// Names count just when quoted, with either kind of quote. The "b" on a later line isn't taken,
// and a JSON text that was cut off still yields the name before the cut.
test.each([
  ['name = ["a", \'b\']', ['a', 'b']],
  ['"a"\nmore "b"', ['a']],
  ['{"name": "a"}... (truncated, 9 more)\nmore', ['a']],
  ['a', []],
  ['', []],
])('%j names the skills %j', (text, names) => {
  expect(parseSkillNames(text)).toEqual(names);
});

test('progress follows plans, and lists that an agent has written itself', () => {
  // The lists come from agent a, who is also given the subtask below, so the test covers a plan
  // and a list of the same agent.
  const list = (...todos: object[]) => mirrored('todo_state', { agent_id: 'a', todos });
  // Stands right before two of the three lists, which marks those as written by the agent. The
  // list with "Report" has no such call before it.
  const write = event('tool.started', { tool_name: 'todo_write' });
  const { progress } = panelOf([
    [
      mirrored('new_task_state', { task_id: 'r1', content: 'Report' }),
      list({ id: '0', content: 'Report', status: 'in_progress' }),
      mirrored('to_sub_tasks', {
        sub_tasks: [
          { id: '1', content: 'Read' },
          { id: '2', content: 'Removed by the user' },
        ],
      }),
      mirrored('to_sub_tasks', { sub_tasks: [{ id: '1', content: 'Read' }] }),
      mirrored('assign_task', {
        ...{ assignee_id: 'a', task_id: '1', content: 'Read slowly' },
        ...{ state: 'running', failure_count: 0 },
      }),
      write,
      list({ id: '2', content: 'Old' }, { id: '3', content: 'Write', status: 'in_progress' }),
      mirrored('task_state', { task_id: '1', state: 'FAILED', result: '', failure_count: 1 }),
      write,
      list({ id: '3', content: 'Write', status: 'completed' }),
    ],
  ]);
  // The second plan lacks subtask 2, so it is gone, and assigning subtask 1 has changed its text
  // before it failed. From the lists just "Write" remains, with its last status: "Old" is missing
  // from the final list, and "Report" isn't shown either.
  expect(progress.map(({ task }) => task)).toEqual([
    { content: 'Read slowly', status: 'failed' },
    { content: 'Write', status: 'completed' },
  ]);
});

test('subagents are listed by their calls, and internal helpers are not', () => {
  const { agents } = panelOf([
    [
      mirrored('create_agent', { agent_name: 'question_confirm_agent', agent_id: 'q', tools: [] }),
      event('tool.started', {
        tool_name: 'agent_run_subagent',
        tool_call_id: 'c1',
        agent_name: 'Ann',
        subagent_type: 'code-reader',
        display_input: 'Read the code',
      }),
    ],
  ]);
  // The seed of the avatar is the id of the call, and the description is its input. Ann comes
  // first because agents go before subagents when they are equally current.
  expect(agents).toMatchObject([
    { name: 'Ann', subagent: false },
    { name: 'Code reader', subagent: true, description: 'Read the code', avatarSeed: 'c1' },
  ]);
});

test('steps without the name of their agent add no agent', () => {
  // The first and third events have just the id a, whose name comes from the second, even though
  // the first precedes it. The last has neither name nor id, so it must add no row, not even one
  // named after its title.
  const { agents } = panelOf([
    [
      mirrored('create_agent', { agent_name: '', agent_id: 'a', tools: [] }),
      mirrored('activate_agent', { agent_name: 'Ann', agent_id: 'a', message: 'Read' }),
      mirrored('deactivate_agent', { agent_id: 'a', message: 'Done' }),
      mirrored('activate_agent', { message: 'Write' }),
    ],
  ]);
  expect(agents.map(({ name }) => name)).toEqual(['Ann']);
});

test('a file has one row, however many events mention it, until it is deleted', () => {
  const written = (relative_path: string, more = {}) =>
    event('file.written', { relative_path, ...more });
  const artifact = { artifact_id: 'a1', filename: 'tea.txt', changeType: 'generated' };
  // The first run writes both files without ids. In the second, ./out/tea.txt is normalized to the
  // same key and tied to a1, so the manifest's entry finds that row as well. The deletion removes
  // a file that came from the earlier run.
  const { files } = panelOf([
    [written('out/tea.txt'), written('gone.txt')],
    [
      written('./out/tea.txt', { artifact_id: 'a1' }),
      event('artifact.deleted', { relative_path: 'gone.txt' }),
      event('artifact.manifest.finalized', {
        artifacts: [{ ...artifact, relativePath: 'out/tea.txt', uploadPolicy: 'agent_generated' }],
      }),
      written('twice.txt'),
    ],
  ]);
  // Sorted here, so the test doesn't depend on the order of the panel.
  expect(files.map(({ id }) => id).sort()).toEqual(['out/tea.txt', 'twice.txt']);
  // The first run wrote out/tea.txt too, but being touched by the current run is enough.
  expect(files.every(({ historical }) => !historical)).toBe(true);

  // Cutting off a/ and b/ gives two different files the relative path twice.txt.
  const listed = ['out/tea.txt', 'a/twice.txt', 'b/twice.txt'].map((path) => ({
    name: '',
    path: `/work/${path}`,
    relativePath: path.replace(/^[ab]\//, ''),
  }));
  const openable = findOpenableFiles(files, listed);
  // Spreading the map gives pairs of row id and file. The row twice.txt is missing because two
  // listed files share its path.
  expect([...openable]).toMatchObject([['out/tea.txt', { path: '/work/out/tea.txt' }]]);
});

test('links are found in texts, without the punctuation around them', () => {
  // The links in the final answer are wrapped in brackets, bold marks, Markdown and a full stop
  // without a space. The others stand in a call's input, a question, an unfinished message and an
  // error, and must not be listed.
  const { resources, environments } = panelOf([
    [
      event('assistant.final', {
        content:
          'See (https://a.example/tea/?x=1). Or **http://b.example**, [tea](https://c.example/Tea_(drink)), 看https://d.example。',
      }),
      call('activate_toolkit', 'Terminal Toolkit', 'https://input.example'),
      event('approval.requested', {
        approval_id: 'a',
        question: 'Run ping https://asked.example?',
      }),
      event('message.delta', { message_id: 'm', delta: 'https://half.exa' }),
      event('run.failed', { message: 'Write "Open https://example.com"' }),
    ],
  ]);
  // toEqual allows no further links. A label drops the scheme, the query and the last slash, while
  // the URL keeps its query. The bracket that closes "(drink)" belongs to the link, but the one
  // after it doesn't.
  expect(resources.map(({ label, url }) => [label, url])).toEqual([
    ['a.example/tea', 'https://a.example/tea/?x=1'],
    ['b.example', 'http://b.example/'],
    ['c.example/Tea_(drink)', 'https://c.example/Tea_(drink)'],
    ['d.example', 'https://d.example/'],
  ]);
  // The call's toolkit yields an environment, shown without the word "Toolkit", although the link
  // in its input was ignored.
  expect(environments).toMatchObject([{ label: 'Terminal' }]);
});
