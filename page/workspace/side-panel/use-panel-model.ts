/*
 * Builds the side panel's model from the project's events, the skills and the connectors. Parts
 * that are deeply equal to those of the previous model are taken from it, by way of a ref that is
 * read when an input changes and written after the render.
 */
import { replaceEqualDeep } from '@tanstack/react-query';
import { useEffect, useMemo, useRef } from 'react';
import type { GatewayProvider } from '#api/connector-gateway.ts';
import { useGatewayProviders } from '#page/connectors/index.ts';
import { useSkillsStore } from '#page/skills/index.ts';
import {
  buildSessionPanelModel,
  type RunScope,
  type SessionPanelModel,
} from '../run-reader/index.ts';
import { useEventSnapshot } from '../timeline/project-events.tsx';

/**
 * A single shared array: a new default in each render would defeat the memo below while there is
 * no data.
 */
const NO_CONNECTORS: GatewayProvider[] = [];

/** What the panel shows. Whatever hasn't changed stays the same object, and isn't rendered again. */
export function useSessionPanelModel(projectId: string, scope: RunScope): SessionPanelModel {
  const snapshot = useEventSnapshot(projectId);
  const skills = useSkillsStore((state) => state.skills);
  const { data: connectors = NO_CONNECTORS } = useGatewayProviders();
  const last = useRef<SessionPanelModel>(undefined);
  const content = useMemo(() => {
    const model = buildSessionPanelModel(snapshot, scope, skills, connectors);
    return replaceEqualDeep(last.current, model);
  }, [snapshot, scope, skills, connectors]);
  // Written in an effect, so that a render that React discards leaves no trace.
  useEffect(() => {
    last.current = content;
  }, [content]);
  return content;
}
