/*
 * Links the desktop's browser views to the agents that opened them and keeps their pictures fresh.
 * A navigation event either updates a known view, assigns a new one to the agent that visited the
 * address, or puts it aside. A regular look retries those put aside, closes views whose subtask
 * has ended and takes new pictures for the active task. The open views live in a shared store,
 * while the waiting addresses and timers belong to one follower and need its stop function.
 */
import { useEffect } from 'react';
import { type Host, useHost } from '#page/foundation/host.tsx';
import { getSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { SINGLE_AGENT_TYPE } from '#page/kit/components/agent-catalogue.tsx';
import type { BrowserSnapshot, ChatTask, TaskAgent } from '#page/run-engine/chat/index.ts';
import { getProjectStore } from '#page/run-engine/projects/index.ts';
import { findVisitor } from './find-visitor.ts';
import { changeView, forgetView, getOpenViews, type OpenView, putView } from './open-views.ts';

const PERIOD_MS = 2000;
/** A page that has just been opened is still empty. */
const FIRST_PICTURE_MS = 200;
/**
 * A capture without any image data is just this prefix.
 */
const EMPTY_CAPTURE = 'data:image/jpeg;base64,';

/** Shows what the agents are doing in the application's browsers. */
export function useAgentBrowsers(): void {
  const host = useHost();
  // The returned stop function serves as the effect's cleanup, so a new host never leaves two
  // followers running.
  useEffect(() => followAgentBrowsers(host), [host]);
}

/** Returns a function that stops it. */
export function followAgentBrowsers({ desktopApi, desktopIpc }: Host): (() => void) | undefined {
  if (!desktopApi || !desktopIpc) return undefined;
  const { invoke } = desktopIpc;
  /** The addresses of views whose agent isn't known yet. */
  const unexplained = new Map<string, string>();
  // Holds just the timers that haven't fired, as each removes itself when it does.
  const pictures = new Set<ReturnType<typeof setTimeout>>();

  function follow(viewId: string, address: string): void {
    // A view starts at an address of its own, and returns there when it is no longer needed.
    if (/^about:/i.test(address)) forgetView(viewId);
    if (!/^https?:/i.test(address)) return;
    const { views } = getOpenViews();
    const atWork = openTasks().filter(isAtWork);
    const known = views.find(({ id }) => id === viewId);
    // An unknown view has no task id and matches nothing. A view whose task has ended fails too,
    // and is assigned afresh like a new one.
    if (atWork.some(({ taskId }) => taskId === known?.taskId)) {
      changeView(viewId, { url: address });
    } else {
      // The callback tells whether a subtask already has a view.
      const visitor = findVisitor(atWork, address, ({ taskId, subtaskId }) =>
        views.some((view) => view.taskId === taskId && view.processTaskId === subtaskId),
      );
      if (!visitor) {
        forgetView(viewId);
        // The navigation can arrive before the agent's step that explains it, so look tries the
        // address again every two seconds.
        unexplained.set(viewId, address);
        return;
      }
      const { taskId, agentId, subtaskId } = visitor;
      putView({ id: viewId, url: address, img: '', taskId, agentId, processTaskId: subtaskId });
    }
    // Reached only when the view has an agent, which ends the retries.
    unexplained.delete(viewId);
    const timer = setTimeout(() => {
      pictures.delete(timer);
      void takePicture(viewId);
    }, FIRST_PICTURE_MS);
    pictures.add(timer);
  }

  async function takePicture(viewId: string): Promise<void> {
    // Looked up anew, since the view may have been forgotten during the delay.
    const view = getOpenViews().views.find(({ id }) => id === viewId);
    if (!view || findAgent(view)?.type !== 'browser_agent') return;
    try {
      const img = await invoke('capture-webview', viewId);
      // An empty capture is dropped before the view is changed, so it doesn't replace an earlier
      // picture.
      if (!img || img === EMPTY_CAPTURE) return;
      changeView(viewId, { img });
      keepForHistory({ ...view, img });
    } catch (error) {
      console.error('capture webview error:', error);
    }
  }

  function look(): void {
    // Walks a copy, because follow changes the map.
    for (const [viewId, address] of [...unexplained]) follow(viewId, address);
    // Read after the retries, so that views which have just found their agent are included.
    const { views, takenId } = getOpenViews();
    const { activeTaskId } = getProjectStore().getActiveChatStore()?.getState() ?? {};
    // Undefined if the active task isn't at work, and then no view matches it and no pictures are
    // taken.
    const shown = openTasks()
      .filter(isAtWork)
      .find(({ taskId }) => taskId === activeTaskId);
    for (const view of views) {
      // The view named by takenId stays open after its subtask has ended, and still gets pictures
      // while its task is shown.
      if (isDoneWith(view) && view.id !== takenId) {
        forgetView(view.id);
        desktopApi
          ?.webviewDestroy(view.id)
          .catch((error) => console.error(`Could not close browser view ${view.id}:`, error));
      } else if (view.taskId === shown?.taskId) {
        void takePicture(view.id);
      }
    }
  }

  const stop = desktopApi.onWebviewNavigated(follow);
  const timer = setInterval(look, PERIOD_MS);
  return () => {
    stop();
    clearInterval(timer);
    for (const picture of pictures) clearTimeout(picture);
  };
}

interface OpenTask {
  projectId: string;
  taskId: string;
  task: ChatTask;
}

function openTasks(): OpenTask[] {
  return Object.values(getProjectStore().projects).flatMap(({ id: projectId, chat }) =>
    Object.entries(chat?.getState().tasks ?? {}).map(([taskId, task]) => ({
      projectId,
      taskId,
      task,
    })),
  );
}

/**
 * Tasks that have a type are passed over, whatever their status.
 */
function isAtWork({ task }: OpenTask): boolean {
  return task.status !== 'finished' && !task.type;
}

function findAgent({ taskId, agentId }: OpenView): TaskAgent | undefined {
  const found = openTasks().find((one) => one.taskId === taskId);
  return found?.task.taskAssigning.find(({ agent_id }) => agent_id === agentId);
}

/** An agent that works alone keeps its page for whatever comes next. */
function isDoneWith(view: OpenView): boolean {
  const agent = findAgent(view);
  const subtask = agent?.tasks.find(({ id }) => id === view.processTaskId);
  const hasEnded = subtask?.status === 'completed' || subtask?.status === 'failed';
  // If the agent or the subtask can't be found, nothing counts as ended and the view stays.
  return hasEnded && agent?.type !== SINGLE_AGENT_TYPE;
}

/** A task that is played back later shows one picture of each page. */
function keepForHistory({ taskId, processTaskId, url, img }: OpenView): void {
  const found = openTasks().find((one) => one.taskId === taskId);
  // The same page is captured again and again, but only its first picture for each address is
  // kept.
  if (!found || found.task.snapshotsTemp.some(({ browser_url }) => browser_url === url)) return;
  const { projectId, task } = found;
  const { getProjectById, getActiveChatStore } = getProjectStore();
  const spaceId = getProjectById(projectId)?.spaceId;
  const snapshot: BrowserSnapshot = {
    api_task_id: taskId,
    run_id: taskId,
    space_id: spaceId ?? getSpaceStore().activeSpaceId ?? undefined,
    project_id: projectId,
    zarno_task_id: processTaskId,
    browser_url: url,
    image_base64: img,
  };
  const snapshotsTemp = [...task.snapshotsTemp, snapshot];
  getActiveChatStore(projectId)?.getState().updateTask(taskId, { snapshotsTemp });
}
