import { isFailureStatus, isInProgressStatus } from '../run-status.ts';
import type { TimelineRun } from '../timeline/timeline-run.ts';
import type { NarrativeItem } from './narrative-item.ts';
import { buildRunNarrative } from './run-narrative.ts';
import type { TimelineCall } from './timeline-call.ts';

/** What one agent of a team did before another one went on. */
export interface NarrativeGroup {
  kind: 'agent';
  id: string;
  agentKey: string;
  /** May be empty. */
  agentName: string;
  items: NarrativeItem[];
  latestRunningCallId?: string;
  /** There is something to watch: work in progress, or a failure. */
  isNoteworthy: boolean;
}

export type NarrativeEntry = { kind: 'item'; id: string; item: NarrativeItem } | NarrativeGroup;

export interface Narrative {
  entries: NarrativeEntry[];
  /** How many came before those. */
  skippedCount: number;
  /** Of the calls at work, the one that began last. */
  latestRunningCallId?: string;
}

/** What the agents did in a run, in their own words. In a workforce, it is grouped by agent. */
export function readNarrative(
  run: TimelineRun,
  isWorkforce: boolean,
  openPlanEventId?: string,
): Narrative {
  const items = buildRunNarrative(run, openPlanEventId);
  const entries = groupNarrativeItemsByAgent(items, isWorkforce);
  const all = run.whole ? readNarrative(run.whole, isWorkforce, openPlanEventId).entries : entries;
  return {
    entries,
    skippedCount: all.length - entries.length,
    latestRunningCallId: findLatestRunningCallId(items),
  };
}

export function groupNarrativeItemsByAgent(
  items: readonly NarrativeItem[],
  isWorkforce: boolean,
): NarrativeEntry[] {
  const entries: NarrativeEntry[] = [];
  for (const item of items) {
    const agent = isWorkforce ? narrativeItemAgent(item) : undefined;
    const last = entries.at(-1);
    if (!agent) entries.push({ kind: 'item', id: item.id, item });
    else if (last?.kind === 'agent' && isSameAgent(last, agent)) last.items.push(item);
    else {
      const { key, name } = agent;
      const id = `agent:${key}:${item.id}`;
      const group = { id, agentKey: key, agentName: name, items: [item], isNoteworthy: false };
      entries.push({ kind: 'agent', ...group });
    }
  }
  for (const entry of entries) {
    if (entry.kind !== 'agent') continue;
    entry.latestRunningCallId = findLatestRunningCallId(entry.items);
    entry.isNoteworthy = isNoteworthy(entry.items);
  }
  return entries;
}

/** Questions only have the name of the agent that asks. */
function isSameAgent(
  { agentKey, agentName }: NarrativeGroup,
  agent: { key: string; name: string },
) {
  return agentKey === agent.key || (agentName !== '' && agentName === agent.name);
}

function narrativeItemAgent(item: NarrativeItem): { key: string; name: string } | undefined {
  if (item.kind === 'plan' || item.kind === 'notice') return undefined;
  const { agentId, agentName } = item.kind === 'segment' ? item : item.call;
  const name = agentName?.trim() ?? '';
  const key = agentId?.trim() || name;
  return key ? { key, name } : undefined;
}

/** All calls of the items, in order, those of subagents included. */
function callsIn(items: readonly NarrativeItem[]): TimelineCall[] {
  return items.flatMap((item) => {
    if (item.kind === 'segment') return item.calls;
    if (item.kind === 'interrupt') return [item.call];
    return item.kind === 'subagent' ? [item.call, ...callsIn(item.children ?? [])] : [];
  });
}

function findLatestRunningCallId(items: readonly NarrativeItem[]): string | undefined {
  return callsIn(items).findLast(({ status }) => isInProgressStatus(status))?.id;
}

function isNoteworthy(items: readonly NarrativeItem[]): boolean {
  const hasFailed = items.some((item) => item.kind === 'segment' && isFailureStatus(item.status));
  return (
    hasFailed ||
    callsIn(items).some(({ status }) => isInProgressStatus(status) || isFailureStatus(status))
  );
}
