/*
 * Mounts the real message list in a bare page and puts a `chat` object on `window`, by which a
 * test drives it. Its functions mostly write to the project and chat stores, as a running
 * application would, and the list reacts to the change in the stores. Sessions are filled first
 * and made active afterwards, which mounts a `Session` with a new scroll area. Functions without a
 * project argument act on the chat that is active at that moment.
 */
import { useRef } from 'react';
import { createRoot } from 'react-dom/client';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import '#page/foundation/texts/translation.ts';
import '#page/styles.css';
import { useMediaQuery } from '#page/kit/media-query.ts';
import type { ChatMessage, ChatTask } from '#page/run-engine/chat/index.ts';
import { userMessage } from '#page/run-engine/chat/task/task.ts';
import { saveTaskRecord } from '#page/run-engine/chat/transcript/task-records.ts';
import { getProjectStore, projectStore, useProjectStore } from '#page/run-engine/projects/index.ts';
import { noteSentTask } from '../sent-task.ts';
import { ChatMessageList } from './list/chat-message-list.tsx';

// The page under test in chat.browser.test.ts.

const PARAGRAPH =
  'The figures of the three regions agree with the invoices, except for one. '.repeat(4);
/**
 * Contains a table so that a test can tell from the document whether an answer is drawn, and
 * enough text to make a turn tall.
 */
const ANSWER = `${PARAGRAPH}\n\n| Region | Change |\n| --- | --- |\n| North | +12 % |\n\n- ${PARAGRAPH}\n- **Two**\n\n\`\`\`ts\nconst sum = 1 + 2;\n\`\`\`\n\n${PARAGRAPH}`;

/**
 * The task has to be created before it can be updated with its messages and status. Without a chat
 * store for the project, both calls are skipped silently.
 */
function addTask(
  projectId: string | null,
  { id, ...task }: Pick<ChatTask, 'messages' | 'status'> & Partial<ChatTask> & { id: string },
) {
  const store = getProjectStore().getActiveChatStore(projectId)?.getState();
  store?.create(id);
  store?.updateTask(id, { ...task, sessionMode: 'single-agent' });
}

/** Adds a finished task, as if it had been loaded from the history. */
function addAnswered(projectId: string | null, id: string, question: string, createdAt = 0) {
  // The step `end` marks this as the closing answer, the same step that `end` below gives to a
  // finished draft.
  const end: ChatMessage = { id: `${id}-end`, role: 'agent', step: 'end', content: ANSWER };
  const messages = [userMessage(question, { id: `${id}-query` }), end];
  addTask(projectId, { id, messages, status: 'finished', createdAt });
}

/** Like those of an automation that has run for long. */
const olderTasks = Array.from({ length: 200 }, (_, index) => ({
  record: {
    taskId: `older-${index}`,
    projectId: '',
    createdAt: index - 1000,
    question: '',
    attaches: [],
    answers: [],
  },
}));

/**
 * The functions are called by name from the test's side, and some call each other through `chat`.
 */
const chat = {
  /** Opens a session with answered queries and many older tasks, which load on demand. */
  openLongSession(id: string) {
    // Not active yet, so that the list first sees the session with its tasks in it.
    getProjectStore().createProject({ id, name: id, setActive: false });
    // Created at 0 to 19, whereas the older tasks have -1000 to -801. So `older-199` comes
    // directly before the first query of the session.
    for (let index = 0; index < 20; index++)
      addAnswered(id, `${id}-${index}`, `Query ${index}`, index);
    const store = getProjectStore().getActiveChatStore(id);
    store?.setState({ olderTasks });
    projectStore.setState({
      // Takes the place of the store's own loader for as long as the page lives, and finds its
      // tasks in the fixed list above.
      async loadOlderTasks(_, taskIds) {
        // A short wait, so that loading ends in a later step than the scrolling that asked for it.
        await new Promise((resolve) => setTimeout(resolve, 50));
        const isWanted = (task: (typeof olderTasks)[number]) =>
          taskIds.includes(task.record.taskId);
        const found = olderTasks.filter(isWanted);
        for (const { record } of found) {
          addAnswered(id, record.taskId, `Asked ${record.taskId}`, record.createdAt);
        }
        // The loaded tasks were added after the newer ones, so the object is rebuilt in the order
        // of creation. The same update takes them off the list of older tasks, so they don't stand
        // in both.
        store?.setState((state) => ({
          tasks: Object.fromEntries(
            Object.entries(state.tasks).sort(([, a], [, b]) => a.createdAt - b.createdAt),
          ),
          olderTasks: state.olderTasks.filter(({ record }) => !taskIds.includes(record.taskId)),
        }));
      },
    });
    getProjectStore().setActiveProject(id);
  },
  /** Opens a session with this many answered queries. */
  openSession(id: string, queries: number) {
    getProjectStore().createProject({ id, name: id, setActive: false });
    for (let index = 0; index < queries; index++)
      addAnswered(id, `${id}-${index}`, `Query ${index}`, index);
    getProjectStore().setActiveProject(id);
  },
  /** Writes down a session's tasks, as if they had been begun here. */
  async keep(projectId: string) {
    // An unknown session has no tasks here and nothing is written. The records are saved one after
    // another, and the promise resolves after the last.
    const { tasks = {} } = getProjectStore().getActiveChatStore(projectId)?.getState() ?? {};
    for (const [taskId, { createdAt }] of Object.entries(tasks)) {
      const said = { question: '', attaches: [], answers: [] };
      await saveTaskRecord({ taskId, projectId, createdAt, ...said });
    }
  },
  /** Opens a session whose first query was answered before it could be shown. */
  begin(id: string) {
    // The project and its first task share the id. The answer is there before the session becomes
    // active, so no state without it is drawn.
    getProjectStore().createProject({ id, name: id, setActive: false });
    addAnswered(id, id, `Ask ${id}`, Date.now());
    getProjectStore().setActiveProject(id);
  },
  // Adds to the chat outside any named project, with the creation time 0.
  recall: (id: string) => addAnswered(null, id, `Asked ${id}`),
  ask(id: string) {
    // Noted before the task exists, so the list can already tell it from one that began by itself
    // when it appears.
    noteSentTask(id);
    chat.beginByItself(id);
  },
  /** As a queued message or an automation does. */
  beginByItself: (id: string) =>
    addTask(null, {
      id,
      messages: [userMessage(`Ask ${id}`, { id: `${id}-query` })],
      status: 'running',
    }),
  /** A team waits with its plan, as before the session was opened. */
  openAtPlan(id: string) {
    // The plan comes last because it is added to the messages of a task that must exist and be in
    // the active session.
    chat.openSession(id, 30);
    chat.beginByItself(`${id}-planned`);
    chat.showPlan(`${id}-planned`, false);
  },
  // Replaces an earlier plan: calling it with false and then with true leaves one plan, which is
  // confirmed.
  showPlan: (id: string, isConfirm: boolean) =>
    getProjectStore()
      .getActiveChatStore()
      ?.getState()
      .updateTask(id, ({ messages }) => ({
        messages: [
          ...messages.filter(({ step }) => step !== 'to_sub_tasks'),
          { id: 'plan', role: 'agent', step: 'to_sub_tasks', content: '', isConfirm },
        ],
      })),
  // The id contains the length of the content, so answers of different lengths can stand in one
  // task.
  answer: (id: string, content: string) =>
    getProjectStore()
      .getActiveChatStore()
      ?.getState()
      .updateTask(id, ({ messages }) => ({
        messages: [...messages, { id: `${id}-${content.length}`, role: 'agent', content }],
      })),
  /** Leaves the query alone. */
  removeAnswer: (id: string) =>
    getProjectStore()
      .getActiveChatStore()
      ?.getState()
      .updateTask(id, ({ messages }) => ({ messages: messages.slice(0, 1) })),
  /** The agent says this much before it asks. */
  inquire: (id: string, lines: number) =>
    getProjectStore()
      .getActiveChatStore()
      ?.getState()
      .updateTask(id, () => {
        // The whole log is written anew each time. A second call with more lines keeps the keys of
        // the earlier ones: 39 lines end with "Tea 38", and 45 then end with "Tea 44".
        const agent = { agent_id: 'a', type: 'single_agent', name: 'Agent' };
        const notices = Array.from({ length: lines }, (_, index) => ({
          step: 'notice' as const,
          data: { notice: `Tea ${index}` },
          key: `notice#${index}`,
        }));
        const call = { toolkit_name: 'Human Toolkit', method_name: 'ask human via gui' };
        const asking = { step: 'activate_toolkit' as const, data: call, key: 'call' };
        return { taskAssigning: [{ ...agent, tasks: [], log: [...notices, asking] }] };
      }),
  /** An answer that can be read before the work has ended. */
  draft: (id: string, content: string) =>
    getProjectStore()
      .getActiveChatStore()
      ?.getState()
      .updateTask(id, { answerDraft: { id: 'answer', role: 'agent', content } }),
  // The draft becomes the last message under the same id, and the status changes in the same
  // update, so there is no moment with two answers or with none. Without a draft only the status
  // changes.
  end: (id: string) =>
    getProjectStore()
      .getActiveChatStore()
      ?.getState()
      .updateTask(id, ({ messages, answerDraft }) => ({
        messages: answerDraft ? [...messages, { ...answerDraft, step: 'end' }] : messages,
        answerDraft: undefined,
        status: 'finished',
      })),
  // Only leaves a request in the tab store. The session may not exist yet; the list takes the
  // request up later.
  showTask: (projectId: string, taskId: string) =>
    getPageTabStore().setScrollToTurnRequest({ projectId, taskId }),
  isTurnRequested: () => getPageTabStore().scrollToTurnRequest !== null,
};
export type TestedChat = typeof chat;
Object.assign(window, { chat });

/** Each session has a scroll area of its own, as in the application. */
function Screen() {
  // A new key makes React drop the old session with its scroll area and state, instead of reusing
  // them for the next one.
  return <Session key={useProjectStore((state) => state.activeProjectId)} />;
}

function Session() {
  const scrollArea = useRef<HTMLDivElement>(null);
  // The composer is higher in a narrow window.
  const composerHeight = useMediaQuery('(width < 500px)') ? 160 : 128;
  return (
    <div
      ref={scrollArea}
      id="scroll-area"
      data-chat-scroll-area
      style={{ height: '100vh', overflowY: 'auto' }}
    >
      <ChatMessageList scrollContainerRef={scrollArea} scrollBottomInsetPx={composerHeight} />
    </div>
  );
}

// The page has no root element of its own, so one is added to the body.
createRoot(document.body.appendChild(document.createElement('div'))).render(<Screen />);
