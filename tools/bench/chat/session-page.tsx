import { QueryClient, QueryClientProvider } from '@tanstack/react-query';
import { createRoot } from 'react-dom/client';
import { MemoryRouter } from 'react-router';
import { getHost, HostProvider } from '#page/foundation/host.tsx';
import { authStore } from '#page/foundation/stores/auth-store.ts';
import { getPageTabStore } from '#page/foundation/stores/page-tab-store.ts';
import { startLanguage } from '#page/foundation/translation.ts';
import { TooltipProvider } from '#page/kit/components/tooltip.tsx';
import { ThemeProvider } from '#page/kit/theme/theme-provider.tsx';
import { connectRuns } from '#page/run-engine/chat/neighbours.ts';
import { agentMessage, userMessage } from '#page/run-engine/chat/task.ts';
import { getProjectStore, projectStore } from '#page/run-engine/projects/project-store.ts';
import '#page/styles.css';
import { ProjectSessionPage } from '#page/workspace/session/session-page.tsx';

// A session as the workspace shows it, for chat.ts. All of it is the application's own but the services.

let stream: ReadableStreamDefaultController<Uint8Array> | undefined;
const ask = window.fetch.bind(window);
window.fetch = async (target, init) => {
  const path = new URL(target instanceof Request ? target.url : target, location.href).pathname;
  if (!path.endsWith('/services/chat')) return ask(target, init);
  const body = new ReadableStream<Uint8Array>({
    start(controller) {
      stream = controller;
    },
  });
  return new Response(body, { headers: { 'Content-Type': 'text/event-stream' } });
};

const session = {
  /** As it stands in the store when its history is loaded. */
  add(id: string, turns: number, answer: string) {
    getProjectStore().createProject({ id, name: id, setActive: false });
    const chat = getProjectStore().getChatStore(id)?.getState();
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
  /** Begins a task whose stream `send` fills. */
  async begin(projectId: string, sessionMode: 'single-agent' | 'workforce') {
    const chat = getProjectStore().getActiveChatStore(projectId);
    stream = undefined;
    void chat?.getState().startTask('', { projectId, question: 'Compare all', sessionMode });
    while (!stream) await new Promise((resolve) => setTimeout(resolve, 20));
  },
  send(steps: { step: string; data: unknown }[]) {
    const lines = steps.map((step) => `data: ${JSON.stringify(step)}\n\n`).join('');
    stream?.enqueue(new TextEncoder().encode(lines));
  },
  confirmPlan(projectId: string) {
    const chat = getProjectStore().getActiveChatStore(projectId)?.getState();
    return chat?.handleConfirmTask(projectId, chat.activeTaskId ?? '');
  },
};
export type BenchSession = typeof session;
Object.assign(window, { session });

authStore.setState({
  token: 'token',
  email: 'ann@example.test',
  user_id: 7,
  hasModelConfigured: true,
});
connectRuns({
  projects: projectStore,
  notices: { error: console.error, warning: console.warn, dismiss: () => {} },
});
getPageTabStore().setActiveWorkspaceTab('project');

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
