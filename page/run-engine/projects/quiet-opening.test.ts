/*
 * Checks that opening a finished session only reads. For each ending, a journal with one step of
 * every other kind is served as the run's events, the session is hydrated from the cloud's
 * history, and the recorded traffic is examined. Requests to the services and calls to the
 * computer are recorded separately, and both must consist of reads alone.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { ArtifactManifest, StepData, StepName } from '#api/run-stream.ts';
import { journalOf, mirrored } from '#page/testing/journal.ts';
import { PROJECT, startRunServices } from '#page/testing/runs.ts';
import { settle } from '#page/testing/services.ts';
import { disposeProjectEventStore } from '../events/index.ts';
import { getProjectStore } from './project-store.ts';

/** What the page asks of the computer; the agents have left a log that could be uploaded. */
const askedOfHost = vi.hoisted(() => {
  // The stub writes to this same array that the test reads, so it has to be emptied in place and
  // never replaced.
  const asked: string[] = [];
  const answers: Record<string, unknown> = {
    'get-zarno-log-file-list': [{ path: '/logs/a.log', name: 'a.log' }],
    'read-file': { success: true, data: new Uint8Array([1]) },
  };
  const invoke = async (name: string) => {
    // Recorded before the lookup, so a call without a prepared answer is noticed too; it resolves
    // to undefined.
    asked.push(name);
    return answers[name];
  };
  // Whatever property the page reads is a function that records its own name, so a newly used call
  // of the host is caught without being listed here.
  const desktopApi = new Proxy({}, { get: (_, name) => () => invoke(String(name)) });
  // Hoisted code runs before the imports, so modules that look for the host while loading already
  // find the stub.
  vi.stubGlobal('desktopApi', desktopApi);
  vi.stubGlobal('desktopIpc', { invoke, on() {}, off() {} });
  return asked;
});

/**
 * `s1` is also the id of the subtask in `to_sub_tasks` and `assign_task`, so these steps belong to
 * a subtask that the journal has introduced.
 */
const TURN = { agent_id: 'a', agent_name: 'developer_agent', process_task_id: 's1', state: '' };
const CALL = { ...TURN, toolkit_name: 'Browser Toolkit', method_name: 'visit page' };
const ARTIFACT = { artifact_id: 'f1', path: '/notes/report.md', relativePath: 'report.md' };
/**
 * A journal contains just one of these, as its only ending.
 */
const ENDINGS = ['end', 'error', 'context_too_long'] as const;

/** New kinds of steps must be added here. */
const STEPS: { [Name in StepName]: StepData[Name] } = {
  confirmed: { question: 'Compare apps' },
  project_metadata: { project_name: 'Apps', project_summary: '', summary_task: 'Apps|All' },
  decompose_text: { content: 'I split the task' },
  to_sub_tasks: { sub_tasks: [{ id: 's1', content: 'Look' }], summary_task: 'Apps|All' },
  add_task: { project_id: PROJECT, content: 'Write' },
  remove_task: { project_id: PROJECT, task_id: 's2' },
  create_agent: { agent_id: 'a', agent_name: 'developer_agent', tools: ['Browser Toolkit'] },
  assign_task: {
    assignee_id: 'a',
    task_id: 's1',
    content: 'Look',
    state: 'running',
    failure_count: 0,
  },
  activate_agent: { ...TURN, message: 'I look' },
  activate_toolkit: { ...CALL, message: 'https://example.test' },
  deactivate_toolkit: { ...CALL, message: 'Loaded' },
  terminal: { ...TURN, output: 'written' },
  write_file: { ...TURN, file_path: ARTIFACT.path },
  notice: { process_task_id: 's1', notice: 'Nearly done' },
  todo_state: {
    agent_id: 'a',
    todos: [{ id: 't', content: 'Look', active_form: 'Looking', status: 'completed' }],
  },
  request_usage: { tokens: 3, agent_id: 'a', step_total_tokens: 3 },
  ask: {
    interaction_id: 'i',
    interaction_type: 'question',
    run_id: 'run-1',
    agent: 'a',
    question: 'Which?',
    version: 1,
  },
  human_reply: { interaction_id: 'i', reply: 'Both' },
  task_state: { task_id: 's1', state: 'DONE', result: 'Found', failure_count: 0 },
  deactivate_agent: { ...TURN, message: 'Done' },
  sync: {},
  notice_card: 'Note',
  agent_summary_end: 'Summary',
  agent_end: 'Answer',
  failed: 'One try',
  artifact_manifest: { artifacts: [ARTIFACT] } as ArtifactManifest,
  artifact_uploaded: {
    artifact_id: 'f1',
    asset_ref: { chat_file_id: 1, key: 'k', bucket: 'b', filename: 'f', size: 1, content_type: '' },
  },
  wait_confirm: { content: 'Hello', question: 'Compare apps' },
  new_task_state: { task_id: 'run-1', content: 'Compare apps' },
  end: { message: 'Done' },
  error: { message: 'No' },
  context_too_long: { current_length: 2, max_length: 1 },
};

let services: ReturnType<typeof startRunServices>;
afterEach(() => services.stop());

test.each(ENDINGS)(
  'only reads leave the page while a session is opened whose run ended with "%s"',
  async (ending) => {
    services = startRunServices();
    // Each ending has a journal of its own.
    disposeProjectEventStore(PROJECT);
    // Both endings share the array, so calls from an earlier case would otherwise count for this
    // one.
    askedOfHost.length = 0;
    // Keeps the order in which the steps are written above, and drops the other endings: for
    // `error`, both `end` and `context_too_long` are left out.
    const names = (Object.keys(STEPS) as StepName[]).filter(
      (name) => name === ending || !(ENDINGS as readonly string[]).includes(name),
    );
    const journal = journalOf(
      'run-1',
      names.map((name) => mirrored(name, STEPS[name] as Record<string, unknown>)),
    );
    // The version equals the number of events, so the run's summary agrees with the journal served
    // below.
    services.answer('GET /runs', () => ({
      runs: [{ run_id: 'run-1', status: 'completed', version: journal.length, created_at: 1 }],
    }));
    // Event n stands at index n - 1, so slicing at the last known sequence gives what follows it:
    // after 2, the third event is the first one returned.
    services.answer('GET /runs/run-1/events', ({ query }) => ({
      run_id: 'run-1',
      events: journal.slice(Number(query.after_sequence)),
    }));
    // The task has the id of the run, which ties the history's entry to the journal.
    services.answer(`GET /api/v1/chat/histories/grouped/${PROJECT}`, () => ({
      tasks: [{ id: 1, task_id: 'run-1', question: 'Compare apps' }],
    }));
    getProjectStore().setHistoryLoadIncomplete(PROJECT, true);
    await getProjectStore().hydrateProjectFromCloudHistory(PROJECT);
    // Work that goes on after the hydration could still send something, and would escape the
    // checks if they ran at once.
    await settle();

    const { messages, status } = services.task('run-1');
    // An overlong context pauses the task, while the other two endings finish it.
    expect(status).toBe(ending === 'context_too_long' ? 'pause' : 'finished');
    // Guards against an empty success: if the journal had not been replayed, there would be
    // nothing to send either, and the checks below would pass.
    expect(messages.length).toBeGreaterThan(5);
    // Each recorded name begins with its method, so whatever remains here is a request that could
    // write.
    expect(services.names.filter((name) => !name.startsWith('GET '))).toEqual([]);
    // Judged by the start of the name: `read-file` passes, while a name that starts with another
    // verb fails the test.
    expect(askedOfHost.filter((name) => !/^(get|read|list)/.test(name))).toEqual([]);
  },
);
