/*
 * Offers an interrupted run of a project to resume or cancel. The run is read from the projection
 * store through a subscription, and withheld while another task of the chat is busy. Meanwhile the
 * runs are refreshed on mount and on events that hint at a change. Both actions go through one
 * gate, so they can't overlap.
 */
import { useCallback, useEffect, useRef, useState, useSyncExternalStore } from 'react';
import { useHost } from '#page/foundation/host.tsx';
import { translate } from '#page/foundation/texts/translation.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import {
  cancelRun,
  findInterruptedRun,
  hasModel,
  isTaskBusy,
  refreshRuns,
  resumeRun,
} from '#page/run-engine/control/index.ts';
import { type RunSummary, runProjectionStore } from '#page/run-engine/events/index.ts';
import { useActiveChat } from '#page/run-engine/projects/index.ts';
import { DURABLE_RUN_STATUS_EVENT } from '#page/run-engine/reports.ts';

export type RunAction = 'resuming' | 'cancelling';

/** The run that the user can resume or cancel, and functions that do so. */
export function useInterruptedRun(projectId: string) {
  const subscribe = useCallback(
    (listener: () => void) => runProjectionStore.subscribeProject(projectId, listener),
    [projectId],
  );
  // React compares snapshots by identity, so `findInterruptedRun` has to return the same object
  // until the store changes.
  const latest = useSyncExternalStore(subscribe, () => findInterruptedRun(projectId));
  // Resuming it now would end what the user has started since.
  const hasSuccessor = useActiveChat(
    (chat) =>
      chat?.activeTaskId !== latest?.runId && isTaskBusy(chat?.tasks[chat.activeTaskId ?? '']),
  );
  // With run 'a' found, a busy active task 'b' hides it, but 'a' being active itself doesn't.
  const run = hasSuccessor ? null : latest;
  useRunRefresh(projectId);

  const [action, setAction] = useState<RunAction>();
  // A ref, because two clicks within one render would both still see the old state.
  const isActing = useRef(false);
  async function act(next: RunAction): Promise<void> {
    if (!run || isActing.current) return;
    isActing.current = true;
    setAction(next);
    try {
      await (next === 'resuming' ? resume : cancelRun)(projectId, run);
    } catch (error) {
      // The error ends here, so the lines below run after a failure too, and the user can try
      // again.
      toast.error((error as Error).message);
    }
    isActing.current = false;
    setAction(undefined);
  }
  return { run, action, resume: () => act('resuming'), cancel: () => act('cancelling') };
}

async function resume(projectId: string, run: RunSummary): Promise<void> {
  // Only resuming needs a model. Cancelling skips this check.
  if (hasModel(projectId)) return resumeRun(projectId, run);
  toast.error(translate('chat.select-model-before-resume'));
}

/** Refreshes whenever a run may have been interrupted, or resumed elsewhere. */
function useRunRefresh(projectId: string): void {
  const { desktopIpc } = useHost();
  useEffect(() => {
    const refresh = () => void refreshRuns(projectId);
    const refreshWhenMeant = (event: Event) => {
      const { projectId: changed } = (event as CustomEvent<{ projectId?: string }>).detail ?? {};
      // An event that names no project may concern this one, so it refreshes too.
      if (!changed || changed === projectId) refresh();
    };
    refresh();
    window.addEventListener('focus', refresh);
    window.addEventListener(DURABLE_RUN_STATUS_EVENT, refreshWhenMeant);
    desktopIpc?.on('backend-ready', refresh);
    return () => {
      window.removeEventListener('focus', refresh);
      window.removeEventListener(DURABLE_RUN_STATUS_EVENT, refreshWhenMeant);
      desktopIpc?.off('backend-ready', refresh);
    };
  }, [projectId, desktopIpc]);
}
