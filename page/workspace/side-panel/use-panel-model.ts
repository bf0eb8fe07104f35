import { replaceEqualDeep } from '@tanstack/react-query';
import { useEffect, useMemo, useRef } from 'react';
import type { GatewayProvider } from '#api/connector-gateway.ts';
import { useGatewayProviders } from '#page/connectors/index.ts';
import type { ProjectEventSnapshot } from '#page/run-engine/events/index.ts';
import { useSkillsStore } from '#page/skills/index.ts';
import {
  buildSessionPanelModel,
  isActiveRunStatus,
  listSessionRuns,
  type RunScope,
  type SessionPanelModel,
} from '../run-reader/index.ts';
import { useEventSnapshot } from '../timeline/project-events.tsx';

interface PanelContent extends SessionPanelModel {
  currentRunId?: string;
  /** The current run is at work, or waits for the user. */
  isLive: boolean;
}

const NO_CONNECTORS: GatewayProvider[] = [];

/** What the panel shows. Whatever hasn't changed stays the same object, and isn't rendered again. */
export function useSessionPanelModel(projectId: string, scope: RunScope): PanelContent {
  const snapshot = useEventSnapshot(projectId);
  const skills = useSkillsStore((state) => state.skills);
  const { data: connectors = NO_CONNECTORS } = useGatewayProviders();
  const last = useRef<PanelContent>(undefined);
  const content = useMemo(
    () => replaceEqualDeep(last.current, readContent(snapshot, scope, skills, connectors)),
    [snapshot, scope, skills, connectors],
  );
  useEffect(() => {
    last.current = content;
  }, [content]);
  return content;
}

function readContent(
  snapshot: ProjectEventSnapshot,
  scope: RunScope,
  skills: readonly { name: string }[],
  connectors: readonly GatewayProvider[],
): PanelContent {
  const runs = listSessionRuns(snapshot, scope);
  const current = runs.find(({ isCurrent }) => isCurrent);
  return {
    ...buildSessionPanelModel(runs, skills, connectors),
    currentRunId: current?.runId,
    isLive: current !== undefined && isActiveRunStatus(current.status),
  };
}
