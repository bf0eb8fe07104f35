import { replaceEqualDeep } from '@tanstack/react-query';
import { startTransition, useEffect, useLayoutEffect, useRef, useState } from 'react';
import type { GatewayProvider } from '#api/cloud.ts';
import type { ProjectEventSnapshot } from '#page/run-engine/events/index.ts';
import { isActiveRunStatus } from '../timeline/run-status.ts';
import {
  buildSessionPanelModel,
  EMPTY_SESSION_PANEL_MODEL,
  type SessionPanelModel,
} from './model/panel-model.ts';
import { listSessionRuns, type RunScope } from './model/session-runs.ts';

const SESSION_PANEL_RECOMPUTE_MS = 32;

interface Sources {
  projectId: string | null;
  snapshot: ProjectEventSnapshot | null;
  scope: RunScope;
  skills: readonly { name: string }[];
  connectors: readonly GatewayProvider[];
}

interface PanelContent {
  projectId: string | null;
  model: SessionPanelModel;
  currentRunId?: string;
  /** The current run is at work, or waits for the user. */
  isLive: boolean;
}

const EMPTY: PanelContent = { projectId: null, model: EMPTY_SESSION_PANEL_MODEL, isLive: false };

/**
 * What the panel shows. Events come many at a time, so it is only computed again after a moment, and
 * whatever hasn't changed stays the same object.
 */
export function useThrottledSessionPanelModel(sources: Sources): PanelContent {
  const { projectId, snapshot, scope, skills, connectors } = sources;
  const [shown, setShown] = useState(EMPTY);
  const latest = useRef({ sources, content: EMPTY });
  useLayoutEffect(() => {
    latest.current.sources = sources;
  });
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  // biome-ignore lint/correctness/useExhaustiveDependencies: any of these changes what is shown.
  useEffect(() => {
    timer.current ??= setTimeout(() => {
      timer.current = undefined;
      const { sources: newest, content } = latest.current;
      const next = replaceEqualDeep(content, readContent(newest));
      latest.current.content = next;
      startTransition(() => setShown(next));
    }, SESSION_PANEL_RECOMPUTE_MS);
  }, [projectId, snapshot, scope, skills, connectors]);
  useEffect(
    () => () => {
      clearTimeout(timer.current);
      timer.current = undefined;
    },
    [],
  );
  return shown.projectId === projectId ? shown : EMPTY;
}

function readContent({ projectId, snapshot, scope, skills, connectors }: Sources): PanelContent {
  const runs = snapshot ? listSessionRuns(snapshot, scope) : [];
  const current = runs.find(({ isCurrent }) => isCurrent);
  return {
    projectId,
    model: buildSessionPanelModel(runs, skills, connectors),
    currentRunId: current?.runId,
    isLive: current !== undefined && isActiveRunStatus(current.status),
  };
}
