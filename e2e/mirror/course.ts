/*
 * Makes up random sessions and turns them into steps for a scripted backend. courses() draws a
 * Course as plain data: a mode and some tasks, each with scenes at which the agents wait and with
 * an ending. scriptsOf() then translates one task into lists of steps, a list for each time that
 * the backend begins with it. What the player of a course waits for on the page are the marks of
 * markOf(), which scriptsOf() puts into those steps, so both must number scenes in the same way.
 */
import fc from 'fast-check';
import type { ArtifactManifest } from '../../api/run-stream.ts';
import type { Script } from '../../standalone/agent-backend/work/scripted-work.ts';

/** What happens to one of the two pages, and must leave no trace on it. */
export type Mishap =
  | 'reload'
  | 'second tab'
  | 'both tabs'
  | 'elsewhere'
  | 'cut'
  | 'lost answer'
  | 'slow backend'
  | 'cloud cut'
  | 'cloud lost answer';

/** Something that the agents do until they wait for the user, and what the user does then. */
export type Scene =
  | { kind: 'plan'; subtasks: string[]; isEdited: boolean }
  | { kind: 'question'; text: string; reply: string }
  | { kind: 'approval'; text: string; isAllowed: boolean }
  | { kind: 'pause'; text: string }
  /** The backend ends, and begins again. */
  | { kind: 'restart'; text: string };

type Ending = 'answer' | 'failure' | 'stopped' | 'direct answer';

/**
 * A task without scenes is possible: a direct answer has none, and in single-agent mode the drawn
 * list may be empty. In workforce mode the plan comes first otherwise.
 */
export interface Task {
  message: string;
  /** Comes with the message. */
  file: string | null;
  /** Said while the task before is still at work, where that one waits to be stopped. */
  isEarly: boolean;
  scenes: (Scene & Work)[];
  ending: Work & {
    kind: Ending;
    text: string;
    /**
     * Matters for an answer only, where it makes the subtask end as FAILED instead of DONE. The
     * other endings ignore it.
     */
    hasFailed: boolean;
    /** The backend of the shaken page restarts when the task is over. */
    isFollowedByRestart: boolean;
  };
}

/**
 * Shared by scenes and endings, so that both can be played by the same code. A null mishap leaves
 * the page alone at that point.
 */
interface Work {
  /** What the agents do before. */
  deeds: Deed[];
  /** While they do it, and once they wait. */
  mishaps: { atWork: Mishap | null; atRest: Mishap | null };
}

/**
 * The kinds are told apart by their keys alone, so a new kind needs a key that no other one has.
 */
type Deed =
  { tool: string; output: string } | { file: string } | { says: string } | { notes: string };

export interface Course {
  mode: 'workforce' | 'single-agent';
  tasks: Task[];
}

/** What has broken chats before: marks of Markdown, HTML, shells and the services' own texts. */
const PIECES = [
  'cat a.txt | grep foo',
  '<b>bold</b> & "quoted"',
  '**stars** and _lines_',
  '| a | b |',
  'C:\\temp\\new',
  '`code` $HOME $(pwd) %20',
  '{"json": [null]}',
  "it's 🙂 日本語 ä",
  'https://example.test/?a=1&b=2#c',
  'plain words',
];

/**
 * One or two pieces with a space between, so never empty: 'plain words' and '| a | b |' give
 * 'plain words | a | b |'.
 */
const text = fc
  .array(fc.constantFrom(...PIECES), { minLength: 1, maxLength: 2 })
  .map((pieces) => pieces.join(' '));

const deed: fc.Arbitrary<Deed> = fc.oneof(
  fc.record({ tool: text, output: text }),
  fc.record({ file: fc.constantFrom('report.md', 'a b.txt', 'ä|ö.csv') }),
  fc.record({ says: text }),
  fc.record({ notes: text }),
);

/**
 * The mishaps and endings must not be empty, and the scenes need a kind besides 'plan', because
 * fast-check refuses to choose from nothing.
 */
export interface Allowed {
  mishaps: Mishap[];
  scenes: Scene['kind'][];
  endings: Ending[];
  tasks: number;
}

/** All courses of a session that a user could see, as far as it is `allowed`. */
export function courses(allowed: Allowed): fc.Arbitrary<Course> {
  const mishap = fc.option(fc.constantFrom(...allowed.mishaps), { freq: 2 });
  const work = {
    deeds: fc.array(deed, { maxLength: 3 }),
    mishaps: fc.record({ atWork: mishap, atRest: mishap }),
  };
  // Typed as a record over all kinds, so that a new kind of scene doesn't compile until it can be
  // drawn here. The plan replaces the deeds of `work` with none, since its agent is created only
  // once the plan has started.
  const scenes: Record<Scene['kind'], fc.Arbitrary<Scene & Work>> = {
    plan: fc.record({
      ...work,
      deeds: fc.constant([]),
      kind: fc.constant('plan' as const),
      subtasks: fc.array(text, { minLength: 1, maxLength: 3 }),
      isEdited: fc.boolean(),
    }),
    question: fc.record({ ...work, kind: fc.constant('question' as const), text, reply: text }),
    approval: fc.record({
      ...work,
      kind: fc.constant('approval' as const),
      text,
      isAllowed: fc.boolean(),
    }),
    pause: fc.record({ ...work, kind: fc.constant('pause' as const), text }),
    restart: fc.record({ ...work, kind: fc.constant('restart' as const), text }),
  };
  // The plan is taken out because task() puts it in front itself. Drawn here, it could come twice
  // or in the middle of a task.
  const others = allowed.scenes.filter((kind) => kind !== 'plan').map((kind) => scenes[kind]);
  const ending = fc.record({
    ...work,
    kind: fc.constantFrom(...allowed.endings),
    text,
    hasFailed: fc.boolean(),
    isFollowedByRestart: fc.boolean(),
  });
  const opening = fc.record({
    message: text,
    file: fc.option(fc.constantFrom('kinds.txt', 'ä b|c.csv'), { freq: 1 }),
    isEarly: fc.boolean(),
  });

  // Draws a plan and later scenes in any case, and drops afterwards what the mode or the ending
  // has no use for.
  const task = (mode: Course['mode']) =>
    fc
      .tuple(opening, scenes.plan, fc.array(fc.oneof(...others), { maxLength: 3 }), ending)
      .map(([begin, plan, later, end]): Task => {
        // Such an answer comes at once, in place of work.
        if (end.kind === 'direct answer') {
          return { ...begin, scenes: [], ending: { ...end, deeds: [] } };
        }
        return { ...begin, scenes: mode === 'workforce' ? [plan, ...later] : later, ending: end };
      });
  // The mode is drawn before the tasks, because it decides whether they begin with a plan.
  return fc.constantFrom<Course['mode'][]>('workforce', 'single-agent').chain((mode) =>
    fc.record({
      mode: fc.constant(mode),
      tasks: fc.array(task(mode), { minLength: 1, maxLength: allowed.tasks }),
    }),
  );
}

/** Stands in what the agents say last before they wait, so that a test can tell that they do. */
export function markOf(task: number, scene: number): string {
  // Counts from 1: the first scene of the first task has (mark 1.1). With two scenes, the ending
  // takes place 2 and so has (mark 1.3), and the summary of a stopped task has (mark 1.4).
  return `(mark ${task + 1}.${scene + 1})`;
}

/**
 * What the agents of a task say, each time that they begin with it; the title is that of its
 * session, which no other one has.
 */
export function scriptsOf(course: Course, index: number, title: string): Script['steps'][] {
  const { message, scenes, ending } = course.tasks[index] as Task;
  const agent = course.mode === 'workforce' ? 'developer_agent' : 'single_agent';
  // The same id that the first row of a plan gets below, '0-1' for the first task. All deeds are
  // thus credited to that row, however many rows there are.
  const subtask = `${index}-1`;
  const by = { agent_id: agent, agent_name: agent, process_task_id: subtask, state: '' };
  const summary_task = `${title}|What it is`;
  // Scripts that a restart has closed. With two restarts the result has three lists, and the
  // caller picks one by the number of the attempt.
  const earlier: Script['steps'][] = [];
  let steps: Script['steps'] = [
    { step: 'confirmed', data: { question: message } },
    {
      step: 'project_metadata',
      data: { project_name: title, project_summary: 'What it is', summary_task },
    },
  ];

  // Reads the variable `steps` at each call, as work() does. After a restart has put a new list
  // there, both write to that one.
  const begin = () => {
    steps.push({ step: 'create_agent', data: { ...by, tools: ['Terminal Toolkit'] } });
    if (course.mode === 'workforce') return;
    const todo = { id: subtask, content: 'Do it', active_form: 'Doing it' };
    steps.push({
      step: 'todo_state',
      data: { agent_id: agent, todos: [{ ...todo, status: 'in_progress' }] },
    });
  };
  const work = (deeds: Deed[]) => {
    for (const one of deeds) steps.push(...stepsOf(one, by));
  };

  // A single agent has no plan to wait for, so it is created before the first scene. For a
  // workforce this happens after the plan, and for a direct answer not at all.
  if (course.mode === 'single-agent' && ending.kind !== 'direct answer') begin();
  for (const [place, scene] of scenes.entries()) {
    const mark = markOf(index, place);
    // Differs for each scene of each task, as in 'Session 3-0-1', so that a reply can belong to
    // one question only.
    const id = `${title}-${index}-${place}`;
    const ask = { agent, run_id: '', version: 1, interaction_id: id };
    work(scene.deeds);
    switch (scene.kind) {
      case 'plan': {
        // Only the first row carries the mark. An edit of the plan must therefore keep the end of
        // that row, or the mark is gone from the page.
        const sub_tasks = scene.subtasks.map((content, row) => ({
          id: `${index}-${row + 1}`,
          content: row === 0 ? `${content} ${mark}` : content,
        }));
        steps.push(
          { step: 'to_sub_tasks', data: { sub_tasks, summary_task } },
          { waitFor: 'start' },
        );
        // Stands behind the wait, so that no agent shows up while the user can still change the
        // plan.
        begin();
        for (const { id: task_id, content } of sub_tasks) {
          steps.push({
            step: 'assign_task',
            data: { assignee_id: agent, task_id, content, state: 'running', failure_count: 0 },
          });
        }
        steps.push({ step: 'activate_agent', data: { ...by, message: 'I begin.' } });
        break;
      }
      case 'question':
      case 'approval':
        // Both kinds wait for the same reply. They differ in their type and in the scopes, which
        // only an approval offers.
        steps.push(
          {
            step: 'ask',
            data: {
              ...ask,
              interaction_type: scene.kind,
              question: `${scene.text} ${mark}`,
              ...(scene.kind === 'approval' && { allowed_scopes: ['once'] }),
            },
          },
          { waitFor: 'human-reply' },
        );
        break;
      case 'pause':
        steps.push(
          { step: 'activate_agent', data: { ...by, message: `${scene.text} ${mark}` } },
          { waitFor: 'resume' },
        );
        break;
      case 'restart':
        // The backend is ended while the script waits here, so the rest of the task belongs to the
        // next list.
        steps.push(
          { step: 'activate_agent', data: { ...by, message: `${scene.text} ${mark}` } },
          { waitFor: 'skip' },
        );
        earlier.push(steps);
        // The new list repeats neither the title nor the plan, which came in the first one. It
        // needs its own begin(), as the agent has to be created again.
        steps = [{ step: 'confirmed', data: { question: message } }];
        begin();
    }
  }

  work(ending.deeds);
  // Here the number of scenes serves as the place of the ending, one past the last scene.
  const last = `${ending.text} ${markOf(index, scenes.length)}`;
  switch (ending.kind) {
    case 'direct answer':
      steps.push({ step: 'wait_confirm', data: { question: message, content: last } });
      break;
    case 'failure':
      steps.push({ step: 'error', data: { message: last } });
      break;
    case 'stopped':
      // Waits at work until the user stops it. The summary has a mark of its own, because the one
      // before is already on the page and couldn't show that the end has come.
      steps.push(
        { step: 'activate_agent', data: { ...by, message: last } },
        { waitFor: 'skip' },
        {
          step: 'end',
          data: { message: `<summary>Stopped ${markOf(index, scenes.length + 1)}</summary>` },
        },
      );
      break;
    case 'answer':
      // The state of the subtask and the files come before the end, which closes the list.
      steps.push(
        {
          step: 'task_state',
          data: ending.hasFailed
            ? { task_id: subtask, state: 'FAILED', result: 'not done', failure_count: 3 }
            : { task_id: subtask, state: 'DONE', result: 'done', failure_count: 0 },
        },
        { step: 'artifact_manifest', data: manifestOf(ending.deeds) },
        { step: 'end', data: { message: last } },
      );
  }
  // Time enough for a mishap in between.
  return [...earlier, steps].map((all) => all.map((step) => ({ afterMs: 30, ...step })));
}

/**
 * Lists a file once even if several deeds wrote it: 'report.md' twice gives one artifact. It knows
 * only the deeds it is given, here those before the ending, and uses the same /work paths as
 * stepsOf().
 */
function manifestOf(deeds: Deed[]): ArtifactManifest {
  const names = new Set(deeds.flatMap((deed) => ('file' in deed ? [deed.file] : [])));
  const artifacts = [...names].map((name) => ({
    artifact_id: name,
    path: `/work/${name}`,
    filename: name,
    relativePath: name,
    changeType: 'generated',
    size: 100,
    modifiedAt: 1_766_600_000_000,
    uploadPolicy: 'agent_generated',
    localPathAvailable: true,
  }));
  return { artifacts, scan_status: 'complete', truncated: false };
}

function stepsOf(
  deed: Deed,
  by: { agent_id: string; agent_name: string; process_task_id: string; state: string },
): Script['steps'] {
  if ('says' in deed) return [{ step: 'activate_agent', data: { ...by, message: deed.says } }];
  if ('notes' in deed) {
    return [{ step: 'notice', data: { process_task_id: '', notice: deed.notes } }];
  }
  if ('file' in deed) {
    const { agent_name, process_task_id } = by;
    return [
      {
        step: 'write_file',
        data: { agent_name, process_task_id, file_path: `/work/${deed.file}` },
      },
    ];
  }
  // What is left after the checks above is the use of a tool. It takes two steps, with the same
  // names in both, so that the output can be matched to its call.
  const call = { ...by, toolkit_name: 'Terminal Toolkit', method_name: 'shell exec' };
  return [
    { step: 'activate_toolkit', data: { ...call, message: deed.tool } },
    { step: 'deactivate_toolkit', data: { ...call, message: deed.output } },
  ];
}
