/*
 * Renders the session page in a browser and puts a session object on the window, through which a
 * benchmark fills sessions and drives a run. The run's event stream is simulated: the replaced
 * fetch answers the chat request with a stream whose controller is kept, and send writes steps
 * into it. The answer's text takes another way, through the run's journal. A session has to be
 * added and shown before begin, and begin has to finish before work, which relies on the open
 * stream and the chosen mode.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query';
import { createRoot } from 'react-dom/client';
import { MemoryRouter } from 'react-router';
import type { SessionMode } from '#api/backend.ts';
import { authStore } from '#page/foundation/account/auth-store.ts';
import { getHost, HostProvider } from '#page/foundation/host.tsx';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { startLanguage } from '#page/foundation/texts/translation.ts';
import { TooltipProvider } from '#page/kit/components/tooltip.tsx';
import { ThemeProvider } from '#page/kit/theme/theme-provider.tsx';
import { connectRuns } from '#page/run-engine/chat/index.ts';
import { agentMessage, userMessage } from '#page/run-engine/chat/task/task.ts';
import {
  announceJournal,
  keepEvent,
  lastReadSequence,
} from '#page/run-engine/events/run-journals.ts';
import { getProjectStore, projectStore } from '#page/run-engine/projects/index.ts';
import '#page/styles.css';
import { ProjectSessionPage } from '#page/workspace/session/session-page.tsx';
import { firstTurns, planSteps, type Step, toolStep } from './run-steps.ts';

// A session as the workspace shows it, for chat.ts. All of it is the application's own but the services.

let stream: ReadableStreamDefaultController<Uint8Array> | undefined;
/**
 * Bound, because the browser's fetch fails when it is called without its window.
 */
const ask = window.fetch.bind(window);
window.fetch = async (target, init) => {
  // A target may be a Request, a URL or a relative string, so it is resolved against the page's
  // address before its path is compared. A POST to /services/5001/chat is answered here, for
  // example, while /api/v1/chat/history goes on to the real fetch.
  const path = new URL(target instanceof Request ? target.url : target, location.href).pathname;
  if (!/^\/services\/\d+\/chat$/.test(path)) return ask(target, init);
  const body = new ReadableStream<Uint8Array>({
    start(controller) {
      // Runs while the stream is being constructed, so the controller is there before the response
      // is returned. begin waits for it.
      stream = controller;
    },
  });
  return new Response(body, { headers: { 'Content-Type': 'text/event-stream' } });
};

/**
 * Steps sent together before the page gets a rest. 10,000 events make 500 batches with 20 ms
 * between them, so they take at least ten seconds.
 */
const AT_ONCE = 20;
/** Of the answer, in characters. */
const PIECE_LENGTH = 5000;
/**
 * Set by begin and read by work, so that the tool calls come from the agents that the plan
 * announced.
 */
let mode: SessionMode = 'single-agent';

const rest = (time: number) => new Promise((resolve) => setTimeout(resolve, time));

function send(steps: Step[]): void {
  // Each step becomes one server-sent event, which ends with an empty line. Steps of one call
  // reach the page as a single chunk.
  const lines = steps.map((step) => `data: ${JSON.stringify(step)}\n\n`).join('');
  stream?.enqueue(new TextEncoder().encode(lines));
}

/**
 * Shared by the pieces in the journal and the final end step, so that both speak of the same
 * message.
 */
const MESSAGE_ID = 'answer';

/** The journal has the answer piece by piece. */
async function write(answer: string): Promise<void> {
  // The run is looked up when writing starts, so the session at work has to be the active one.
  const { activeProjectId: project_id } = getProjectStore();
  const run_id = getProjectStore().getActiveChatStore()?.getState().activeTaskId;
  if (!project_id || !run_id) throw new Error('No agent is at work');
  for (let from = 0; from < answer.length; from += PIECE_LENGTH) {
    // Numbering goes on from what the page has read: after 7 comes 8. The number is also part of
    // event_id, so a piece that was still unread would have its id used again.
    const sequence = lastReadSequence(run_id) + 1;
    const delta = answer.slice(from, from + PIECE_LENGTH);
    keepEvent(project_id, {
      ...{ event_id: `${run_id}:${sequence}`, project_id, run_id, sequence },
      ...{ run_version: sequence, created_at: Date.now() / 1000, origin: 'local' },
      event_type: 'message.delta',
      payload: { message_id: MESSAGE_ID, delta },
    });
    // Announced only once the event is kept, so that whoever reads the journal then finds it
    // there.
    announceJournal(run_id, true);
    await rest(50);
  }
}

const session = {
  /** As it stands in the store when its history is loaded. */
  add(id: string, turns: number, answer: string) {
    // Isn't made active, so that filling a long session stays out of the time that showing it
    // takes.
    getProjectStore().createProject({ id, name: id, setActive: false });
    const chat = getProjectStore().getActiveChatStore(id)?.getState();
    for (let turn = 0; turn < turns; turn++) {
      const taskId = `${id}-${turn}`;
      chat?.create(taskId);
      chat?.updateTask(taskId, {
        messages: [userMessage(`Question ${turn}`), agentMessage(answer, { step: 'end' })],
        hasMessages: true,
        status: 'finished',
        sessionMode: 'single-agent',
      });
    }
  },
  show: (id: string) => getProjectStore().setActiveProject(id),
  /** Until the agents could call their first tool. */
  async begin(projectId: string, sessionMode: SessionMode) {
    mode = sessionMode;
    const chat = getProjectStore().getActiveChatStore(projectId);
    // Not awaited, because the steps of this run are only sent further down.
    void chat?.getState().startTask('', { projectId, question: 'Compare all', sessionMode });
    // Nothing can be sent before the page has made its chat request, as send does nothing without
    // a stream.
    while (!stream) await rest(20);
    send([{ step: 'confirmed', data: { question: 'Compare all' } }, ...planSteps(mode)]);
    await rest(500);
    // A workforce's plan has to be confirmed before its agents start, while a single agent goes on
    // by itself. The state is read again here, since activeTaskId may have been set since the run
    // was started.
    if (mode === 'workforce') {
      const { activeTaskId, handleConfirmTask } =
        getProjectStore().getActiveChatStore(projectId)?.getState() ?? {};
      await handleConfirmTask?.(projectId, activeTaskId ?? '');
    }
    send(firstTurns(mode));
    await rest(500);
  },
  async work(events: number, answer: string) {
    for (let from = 0; from < events; from += AT_ONCE) {
      send(Array.from({ length: AT_ONCE }, (_, index) => toolStep(from + index, mode)));
      await rest(20);
    }
    await write(answer);
    send([{ step: 'end', data: { message: answer, message_id: MESSAGE_ID, tokens: 10 } }]);
    // Leaves time to render the end of the run while the caller still measures.
    await rest(3000);
  },
};
export type BenchSession = typeof session;
// Code evaluated from outside the page can't reach a module's constants, only what is on the
// window.
Object.assign(window, { session });

authStore.setState({
  token: 'token',
  email: 'ann@example.test',
  user_id: 7,
  hasModelConfigured: true,
});
connectRuns({
  projects: projectStore,
  notices: { error: console.error, warning: console.warn },
});
getPageTabStore().setActiveWorkspaceTab('project');

// Awaited before the first render, so that the page has its texts from the start.
await startLanguage();
const root = document.body.appendChild(document.createElement('div'));
root.style.height = '100vh';
createRoot(root).render(
  <MemoryRouter>
    <HostProvider host={getHost()}>
      <ThemeProvider>
        <TooltipProvider>
          <QueryClientProvider client={new QueryClient()}>
            <ProjectSessionPage />
          </QueryClientProvider>
        </TooltipProvider>
      </ThemeProvider>
    </HostProvider>
  </MemoryRouter>,
);
