import { useEffect } from 'react';
import { type Host, useHost } from '#page/foundation/host.tsx';
import { getSpaceStore } from '#page/foundation/spaces/space-store.ts';
import type { ChatStore } from '#page/run-engine/chat/chat-state.ts';
import type {
  AgentWebview,
  BrowserSnapshot,
  ChatTask,
} from '#page/run-engine/chat/task/task-types.ts';
import { getProjectStore, useProjectStore } from '#page/run-engine/projects/project-store.ts';

const CAPTURE_PERIOD_MS = 2000;
const EMPTY_CAPTURE = 'data:image/jpeg;base64,';

/** Shows what the agents of the active session are doing in their browsers. */
export function useAgentBrowsers(): void {
  const host = useHost();
  const chat = useProjectStore((state) => state.getActiveChatStore());
  useEffect(() => (chat ? captureBrowsers(chat, host) : undefined), [chat, host]);
  useEffect(() => (chat ? placeBrowserView(chat, host) : undefined), [chat, host]);
}

/** Takes a picture every two seconds while an agent has pages open. */
function captureBrowsers(chat: ChatStore, { desktopIpc }: Host): (() => void) | undefined {
  if (!desktopIpc) return undefined;
  const { invoke } = desktopIpc;

  async function capture(taskId: string, place: ViewPlace): Promise<void> {
    try {
      const picture = await invoke('capture-webview', place.view.id);
      if (picture && picture !== EMPTY_CAPTURE) addPicture(chat, taskId, place, picture);
    } catch (error) {
      console.error('capture webview error:', error);
    }
  }
  const timer = setInterval(() => {
    const { tasks, activeTaskId } = chat.getState();
    const task = tasks[activeTaskId ?? ''];
    if (!activeTaskId || !task || task.status === 'finished' || task.type) return;
    for (const place of listBrowserViews(task)) void capture(activeTaskId, place);
  }, CAPTURE_PERIOD_MS);
  return () => clearInterval(timer);
}

interface ViewPlace {
  agentId: string;
  index: number;
  view: AgentWebview;
}

function listBrowserViews({ taskAssigning }: ChatTask): ViewPlace[] {
  return taskAssigning
    .filter(({ type }) => type === 'browser_agent')
    .flatMap(({ agent_id: agentId, activeWebviewIds = [] }) =>
      activeWebviewIds.map((view, index) => ({ agentId, index, view })),
    );
}

/** Updates the current state of the task: the agents kept working while the picture was taken. */
function addPicture(chat: ChatStore, taskId: string, place: ViewPlace, picture: string): void {
  const { tasks, updateTask } = chat.getState();
  const task = tasks[taskId];
  const views = task?.taskAssigning.find(
    (agent) => agent.agent_id === place.agentId,
  )?.activeWebviewIds;
  const view = views?.[place.index];
  if (!task || task.type || view?.id !== place.view.id || view.img === picture) return;
  const { activeProjectId, getProjectById } = getProjectStore();
  const spaceId = getProjectById(activeProjectId)?.spaceId ?? getSpaceStore().activeSpaceId;
  const snapshot: BrowserSnapshot = {
    api_task_id: taskId,
    run_id: taskId,
    space_id: spaceId ?? undefined,
    project_id: activeProjectId ?? '',
    zarno_task_id: view.processTaskId,
    browser_url: view.url,
    image_base64: picture,
  };
  const { snapshotsTemp: taken } = task;
  const isTaken = taken.some(({ browser_url }) => browser_url === view.url);
  updateTask(taskId, {
    taskAssigning: task.taskAssigning.map((agent) =>
      agent.agent_id === place.agentId
        ? { ...agent, activeWebviewIds: views?.with(place.index, { ...view, img: picture }) }
        : agent,
    ),
    snapshotsTemp: isTaken ? taken : [...taken, snapshot],
  });
}

/** Keeps the host's view of an agent's browser over the element that a screen reserves for it. */
function placeBrowserView(chat: ChatStore, { desktopApi }: Host): (() => void) | undefined {
  if (!desktopApi) return undefined;
  let place: HTMLElement | null = null;
  const sizes = new ResizeObserver(() => {
    if (!place) return;
    const { left, top, width, height } = place.getBoundingClientRect();
    desktopApi.setSize({ x: left, y: top, width, height });
  });
  const watch = () => {
    place = document.getElementById('webview-container');
    sizes.disconnect();
    if (place) sizes.observe(place);
  };
  watch();
  const unsubscribe = chat.subscribe(watch);
  return () => {
    unsubscribe();
    sizes.disconnect();
  };
}
