/*
 * Shows the chat's messages in many states, built from invented data. TURNS maps a caption to the
 * fields in which that state differs from a new task; these are laid over newTask() and put into
 * one chat store, with the caption as the task id. ChatMessages renders a ProjectSection for each
 * id, then adds the plan editor, the file card, the notes and a form by themselves. The host
 * around them answers each desktop call with a failure.
 */
import type { ReactNode } from 'react';
import type { StepName } from '#api/run-stream.ts';
import { type Host, HostProvider } from '#page/foundation/host.tsx';
import { createChatStore } from '#page/run-engine/chat/chat-store.ts';
import type {
  ChatMessage,
  ChatTask,
  Subtask,
  SubtaskStatus,
  TaskAgent,
} from '#page/run-engine/chat/index.ts';
import { newTask } from '#page/run-engine/chat/task/task.ts';
import { HumanInteractionCard } from '#page/workspace/chat/messages/interactions/human-interaction-card.tsx';
import { ThinkingNotesCard } from '#page/workspace/chat/messages/interactions/thinking-notes-card.tsx';
import { ProjectSection } from '#page/workspace/chat/messages/list/project-section.tsx';
import { PlanEditorOverlay } from '#page/workspace/chat/messages/planner/plan-editor-overlay.tsx';
import { planEdits } from '#page/workspace/chat/messages/planner/plan-edits.ts';
import { RunFilesCard } from '#page/workspace/chat/messages/run-files/run-files-card.tsx';

/**
 * Shared by the whole module, so that message ids stay unique across the turns, which live in one
 * store.
 */
let count = 0;
/**
 * `more` is spread last: it adds fields such as `step`, and could also replace the id, the role or
 * the content.
 */
function message(role: ChatMessage['role'], content: string, more: Partial<ChatMessage> = {}) {
  return { id: `m${count++}`, role, content, ...more };
}
const query = (content: string, more?: Partial<ChatMessage>) => message('user', content, more);
const QUERY =
  'Compare last quarter’s sales of our three regions and write a short report for the board. Use #quarterly-report and the numbers in @notion.';

/**
 * Markdown with bold text, a table whose number columns align right, and a list, so that one
 * answer shows all three.
 */
const ANSWER = `The report is ready. **North grew by 12 %**, mostly through renewals that came in two weeks early; without them it would be level.

| Region | Revenue | Change |
| --- | ---: | ---: |
| North | 1,204,500 | +12 % |
| South | 860,000 | −7 % |
| West | 912,340 | 0 % |

Two figures need a second look:

- South lost the port authority, whose budget was cut in July.
- West’s September includes one invoice twice. I left it out and marked the line.`;

/**
 * The data of one toolkit step. Wrapped in `entry` it is a call without a result, wrapped in
 * `answered` a call that has one.
 */
const call = (toolkit_name: string, method_name: string, text: string) => ({
  toolkit_name,
  method_name,
  message: text,
});
/**
 * The key comes from the data alone and not from the step: any two entries without data both get
 * the key '{}'.
 */
const entry = (step: StepName, data: object = {}) => ({
  step,
  data: { ...data },
  key: JSON.stringify(data),
});
/**
 * Adds the result as `end` to the entry of the call itself, so call and result are one entry in
 * the log and not two.
 */
const answered = (asked: ReturnType<typeof call>, message: string) => ({
  ...entry('activate_toolkit', asked),
  end: { message },
});
/**
 * The type is also the agent_id, so two agents of one type would share an id. `tasks` starts
 * empty, and a turn that needs some sets them in a copy, as 'One agent at work' does.
 */
function agent(type: string, name: string, ...log: ReturnType<typeof entry>[]): TaskAgent {
  return { agent_id: type, name, type, tasks: [], log };
}
const search = (text: string) =>
  answered(call('Search Toolkit', 'search google', text), '3 results');
/**
 * This log ends with deactivate_agent, while that of WRITING ends with a call that has no result.
 * Turns that list both thus show a finished agent next to a busy one.
 */
const BROWSING = agent(
  'browser_agent',
  'Browser Agent',
  entry('activate_agent', { message: 'I look for the figures of each region first.' }),
  search('sales north q3'),
  search('sales south q3'),
  entry('deactivate_agent'),
);
const WRITING = agent(
  'document_agent',
  'Document Agent',
  entry('activate_agent'),
  answered(
    call('File Toolkit', 'read file', 'Read the notes of the September meeting'),
    '**Port authority:** budget cut',
  ),
  entry('activate_toolkit', call('File Toolkit', 'write to file', 'report.md')),
);

/**
 * The content is also the id, so the texts within one plan must differ. Each subtask refers to
 * BROWSING, which must be defined before the first call.
 */
const subtask = (content: string, status: SubtaskStatus = ''): Subtask => ({
  id: content,
  content,
  status,
  agent: BROWSING,
});
/**
 * Five subtasks with five different statuses, one of them with a much longer text than the others.
 * The finished turn copies the list and sets each status to 'completed'.
 */
const PLAN = [
  subtask('Collect the sales of North, South and West', 'completed'),
  subtask(
    'Check the September invoices for doubles, name the customer and the amount of each in a list, and leave out those that were cancelled',
    'failed',
  ),
  subtask('Write the report with one table and two remarks', 'running'),
  subtask('Ask Maria to approve the wording', 'blocked'),
  subtask('Send it to the board', 'waiting'),
];
/**
 * With false the plan still waits for the user, with true it has been confirmed and the work may
 * go on.
 */
const plan = (isConfirm: boolean) => message('agent', '', { step: 'to_sub_tasks', isConfirm });
const SUMMARY = 'Quarterly report|Compares the sales of three regions';

/**
 * The name is the last part of the path: 'reports/q3/report.md' gives 'report.md', and 'a.png',
 * which has no folder, gives itself. The `??` is there for the type, since split returns at least
 * one part here.
 */
const FILES = ['reports/q3/report.md', 'reports/q3/north.csv', 'data/south.csv', 'a.png'].map(
  (relativePath) => ({
    name: relativePath.split('/').at(-1) ?? '',
    type: 'md',
    path: `/home/anna/${relativePath}`,
    relativePath,
    artifactChange: 'generated' as const,
  }),
);
const attach = (fileName: string) => ({ fileName, filePath: `/home/anna/${fileName}` });
/**
 * The start lies 83 seconds before the moment the module loads, so the turns that spread this have
 * already been running for a while.
 */
const RUNNING = { status: 'running', taskTime: Date.now() - 83_000 } as const;
/**
 * Spread first in a turn, so that later fields win: 'Stopped without an answer' replaces the
 * `durableRunStatus` given here.
 */
const ENDED = { status: 'finished', elapsed: 252_000, durableRunStatus: 'completed' } as const;

/**
 * The key is caption and task id at once. The plan editor below names 'A plan to confirm' as its
 * task, so a new caption for that turn must be changed there too. The text in 'Splitting the task'
 * breaks off inside its second task tag, as a stream does halfway.
 */
const TURNS: Record<string, Partial<ChatTask>> = {
  'Sent, nothing has come back': { messages: [query(QUERY)], isPending: true },
  'Splitting the task': {
    messages: [query(QUERY)],
    tokens: 1834,
    streamingDecomposeText:
      '<task>Collect the sales of North, South and West</task><task>Check the September invoices',
  },
  'A plan to confirm': {
    messages: [query(QUERY), plan(false)],
    summaryTask: SUMMARY,
    taskInfo: PLAN,
  },
  'A workforce at work': {
    ...RUNNING,
    messages: [
      query(QUERY, { attaches: ['notes.pdf', 'chart.png', 'old.csv'].map(attach) }),
      plan(true),
    ],
    summaryTask: SUMMARY,
    taskRunning: PLAN,
    progressValue: 40,
    taskAssigning: [BROWSING, WRITING],
  },
  'One agent at work': {
    ...RUNNING,
    sessionMode: 'single-agent',
    messages: [query('Which of these invoices is in here twice?')],
    taskAssigning: [
      {
        ...WRITING,
        type: 'single_agent',
        tasks: [subtask('Comparing the September invoices', 'running')],
      },
    ],
  },
  'A question': {
    ...RUNNING,
    sessionMode: 'single-agent',
    messages: [
      query('Book the meeting room'),
      message('agent', 'Which day suits you?', {
        step: 'ask',
        interaction: {
          interaction_id: 'i1',
          interaction_type: 'choice',
          question: 'Which day suits you?',
          options: [
            { id: 'a', label: 'Tuesday' },
            { id: 'b', label: 'Thursday' },
          ],
        },
      }),
    ],
    taskAssigning: [
      agent(
        'single_agent',
        'Zarno Agent',
        entry('activate_agent'),
        entry('activate_toolkit', call('Human Toolkit', 'ask human via gui', '')),
      ),
    ],
  },
  Finished: {
    ...ENDED,
    messages: [
      query(
        `${QUERY}\n\nKeep it to one page.\nNo pictures.\nName the two figures that don’t fit.\nSend me a draft first.`,
      ),
      plan(true),
      message('agent', 'The table is in `north.csv`; the rest follows from it.', {
        step: 'agent_end',
        agent_name: 'Document Agent',
      }),
      message('agent', ANSWER, { step: 'end', fileList: FILES }),
    ],
    summaryTask: SUMMARY,
    taskRunning: PLAN.map((one) => ({ ...one, status: 'completed' })),
    progressValue: 100,
    taskAssigning: [BROWSING, WRITING],
  },
  Failed: {
    ...ENDED,
    messages: [
      query('Summarise the minutes'),
      message('agent', '❌ **Error**: The model did not answer. Check the key in the settings.', {
        isFailure: true,
      }),
    ],
    taskAssigning: [BROWSING],
  },
  'Stopped without an answer': {
    ...ENDED,
    durableRunStatus: 'stopped',
    messages: [query('Look for cheaper flights')],
    taskAssigning: [BROWSING],
    artifactManifestScanStatus: 'workspace_unavailable',
  },
};

const chat = createChatStore();
// newTask() runs once for each turn and the turn's fields are laid over it, so a turn only lists
// what differs. This happens while the module loads, before ChatMessages first looks up a task.
chat.setState({
  tasks: Object.fromEntries(
    Object.entries(TURNS).map(([name, task]) => [name, { ...newTask(), ...task }]),
  ),
});

/**
 * Given to the cards for callbacks that have nothing to do here.
 */
const NOTHING = () => undefined;

/** A computer on which no file opens. */
const HOST = {
  desktopIpc: { invoke: async () => ({ success: false, error: 'Not in the gallery' }) },
} as unknown as Host;

/**
 * The opened plan works on the same store and task as the 'A plan to confirm' turn, through
 * `planEdits`. In the file card `lineChangesForFile` returns undefined for a.png, which shows a
 * file without line counts among others that have them.
 */
export default function ChatMessages() {
  return (
    <HostProvider host={HOST}>
      <div className="grid grid-cols-2 items-start gap-x-10 max-lg:grid-cols-1">
        {Object.keys(TURNS).map((name) => (
          <State key={name} name={name}>
            <ProjectSection chatStore={chat} taskId={name} />
          </State>
        ))}
        <State name="The plan, opened">
          <div className="h-96">
            <PlanEditorOverlay
              chatStore={chat}
              taskId="A plan to confirm"
              userPrompt={QUERY}
              taskInfo={[...PLAN, { id: '', content: '' }]}
              streamingDecomposeText=""
              isSplitting={false}
              edits={planEdits(chat, 'A plan to confirm')}
              onMinimize={NOTHING}
            />
          </div>
        </State>
        <State name="Files with their changes">
          <RunFilesCard
            files={FILES}
            totals={{ added: 148, removed: 3 }}
            lineChangesForFile={({ name }) =>
              name === 'a.png' ? undefined : { added: 74, removed: 3 }
            }
            onOpen={NOTHING}
            onViewChanges={NOTHING}
            truncated
          />
        </State>
        <State name="Thinking notes">
          <ThinkingNotesCard notes={PLAN.map(({ content }) => content)} />
        </State>
        <State name="A form">
          <HumanInteractionCard
            readOnly={false}
            onResolved={NOTHING}
            interaction={{
              interaction_id: 'i3',
              interaction_type: 'form',
              question: 'Where shall the report go?',
              fields: [
                { id: 'to', label: 'Recipient', required: true },
                { id: 'code', label: 'Access code', type: 'password' },
              ],
            }}
          />
        </State>
      </div>
    </HostProvider>
  );
}

/**
 * Limits the width to 600 pixels, so that a state keeps its measure when the grid falls back to
 * one column.
 */
function State({ name, children }: { name: string; children: ReactNode }) {
  return (
    <div className="mb-10">
      <h3 className="mb-1 px-4 text-ds-ink-subtle-default text-ds-text-meta">{name}</h3>
      <div className="mx-auto max-w-[600px]">{children}</div>
    </div>
  );
}
