/*
 * Holds the choices made on the automations screen and takes up requests that arrive through the
 * page tab store. Most of the state lasts as long as the component that calls the hook; only
 * whether the execution logs are open is also written to kept text. Effects turn a new request id
 * into an open dialog and a pending automation id into the selection.
 */
import { useEffect, useRef, useState } from 'react';
import { keepText, readKeptText } from '#page/foundation/kept-text.ts';
import { getPageTabStore, usePageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { useProjectStore } from '#page/run-engine/projects/index.ts';
import type { TriggerSortKey } from './list/sort-triggers.ts';

const LOGS_OPEN_KEY = 'triggers.executionLogs.open';

export type AutomationsView = ReturnType<typeof useAutomationsView>;

/** The state of the automations screen, kept while the user is on another one. */
export function useAutomationsView() {
  const [sortBy, onSortByChange] = useState<TriggerSortKey>('createdAt');
  const [selectedTriggerId, onSelectedTriggerIdChange] = useState<number | null>(null);
  const [isDialogOpen, onDialogOpenChange] = useState(false);
  // Read once, on the first render. Anything but `true`, including nothing kept yet, means closed.
  const [isExecutionLogsOpen, onExecutionLogsOpenChange] = useState(
    () => readKeptText(LOGS_OPEN_KEY) === 'true',
  );
  useEffect(() => {
    keepText(LOGS_OPEN_KEY, String(isExecutionLogsOpen));
  }, [isExecutionLogsOpen]);

  const activeProjectId = useProjectStore((state) => state.activeProjectId);
  const addRequestId = usePageTabStore((state) => state.triggerAddDialogRequestId);
  const requestedId = usePageTabStore((state) => state.pendingTriggerSelectId);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each session has automations of its own.
  useEffect(() => onSelectedTriggerIdChange(null), [activeProjectId]);
  // The last user may have made a request in this page.
  const seenAddRequestId = useRef(addRequestId);
  // The first render sees equal ids and does nothing; only a later change opens the dialog.
  useEffect(() => {
    if (addRequestId === seenAddRequestId.current) return;
    seenAddRequestId.current = addRequestId;
    onDialogOpenChange(true);
  }, [addRequestId]);
  // Must stay below the effect that clears the selection. Effects run in order, so when project
  // and request change together, the requested automation wins.
  useEffect(() => {
    if (requestedId === null) return;
    onSelectedTriggerIdChange(requestedId);
    // Marks the request as done, so that it is not applied again later.
    getPageTabStore().consumeTriggerSelection();
  }, [requestedId]);

  return {
    sortBy,
    onSortByChange,
    selectedTriggerId,
    onSelectedTriggerIdChange,
    isExecutionLogsOpen,
    onExecutionLogsOpenChange,
    isDialogOpen,
    onDialogOpenChange,
  };
}
