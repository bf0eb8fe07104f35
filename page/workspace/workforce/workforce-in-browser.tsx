import { QueryClientProvider } from '@tanstack/react-query';
import { useState } from 'react';
import { createRoot } from 'react-dom/client';
import type { StepName } from '#api/run-stream.ts';
import { authStore, getAuthStore } from '#page/foundation/account/auth-store.ts';
import { queryClient } from '#page/foundation/query-client.ts';
import '#page/foundation/texts/translation.ts';
import { Toaster } from '#page/kit/components/toaster.tsx';
import { TooltipProvider } from '#page/kit/components/tooltip.tsx';
import { ThemeProvider } from '#page/kit/theme/theme-provider.tsx';
import { connectRuns } from '#page/run-engine/chat/index.ts';
import { takeLiveStep } from '#page/run-engine/chat/stream/take-steps.ts';
import { beginTask, findRecorded } from '#page/run-engine/chat/task/recorded-tasks.ts';
import { getProjectStore, projectStore } from '#page/run-engine/projects/index.ts';
import { newWorker } from '../agents/workforce.ts';
import { useAgentBrowsers } from '../browser-views/agent-browsers.ts';
import '#page/styles.css';
import WorkforceExpandedOverlay from './workforce-expanded-overlay.tsx';

// The page under test in workforce.browser.test.ts.

connectRuns({ projects: projectStore });

const PROJECT_ID = 'session';
const TASK_ID = 'task';

const team = {
  /** Gives the user these workers, and a task that hasn't begun. */
  prepare(names: string[]) {
    authStore.setState({ email: 'ann@example.test' });
    getAuthStore().setWorkerList(names.map(newWorker));
    getProjectStore().createProject({ id: PROJECT_ID, name: 'Tea' });
    getProjectStore().appendInitChatStore(PROJECT_ID, TASK_ID);
  },
  /** Begins a task with these steps of its agents. */
  begin(steps: [step: StepName, data: object][]) {
    getProjectStore().createProject({ id: PROJECT_ID, name: 'Tea' });
    const chat = getProjectStore().appendInitChatStore(PROJECT_ID, TASK_ID)?.chatStore;
    if (!chat) throw new Error('The session has no chat');
    const record = { taskId: TASK_ID, projectId: PROJECT_ID, createdAt: Date.now() };
    void beginTask(chat, { ...record, question: 'Compare teas', attaches: [], answers: [] });
    for (const [step, data] of steps) team.tell(step, data);
  },
  tell(step: StepName, data: object, taskId = TASK_ID) {
    const task = findRecorded(taskId);
    if (task) takeLiveStep(task, step, data);
  },
  /** Begins the session's next task, which has no team yet. */
  goOn(taskId: string) {
    const chat = getProjectStore().getActiveChatStore();
    if (!chat) throw new Error('The session has no chat');
    const record = { taskId, projectId: PROJECT_ID, createdAt: Date.now() };
    void beginTask(chat, { ...record, question: 'Order some', attaches: [], answers: [] });
    chat.getState().setActiveTaskId(taskId);
  },
  task: () => getProjectStore().getActiveChatStore()?.getState().tasks[TASK_ID],
};
export type TestedTeam = typeof team;
Object.assign(window, { team });

function Screen() {
  const [isOpen, setIsOpen] = useState(false);
  useAgentBrowsers();
  return (
    <>
      <button type="button" onClick={() => setIsOpen(true)}>
        Open
      </button>
      <WorkforceExpandedOverlay open={isOpen} onClose={() => setIsOpen(false)} />
    </>
  );
}

createRoot(document.body.appendChild(document.createElement('div'))).render(
  <QueryClientProvider client={queryClient}>
    <ThemeProvider>
      <TooltipProvider>
        <Screen />
        <Toaster />
      </TooltipProvider>
    </ThemeProvider>
  </QueryClientProvider>,
);
