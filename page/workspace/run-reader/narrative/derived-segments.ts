/*
 * Turns the rows of a run's trace into a story, in one pass and in their order. At most one
 * segment is open at a time and gathers calls until narration, a plan, a notice, a question, a
 * subagent or a call of another agent or task ends it. Labels and statuses are worked out only
 * then, from all calls gathered.
 */
import type { ActivityNode, MessageNode } from '#page/run-engine/events/index.ts';
import type { TraceRow } from '../timeline/trace-rows.ts';
import type { NarrativeItem, TimelineSegment } from './narrative-item.ts';
import { buildSegmentLabel, summarizeCallsStatus } from './segment-label.ts';
import { type TimelineCall, toTimelineCall } from './timeline-call.ts';

type Narration = Pick<TimelineSegment, 'narration' | 'agentId' | 'agentName'>;

/** A new part of the story begins whenever an agent says something or another one takes over. */
export function buildDerivedSegments(rows: readonly TraceRow[]): NarrativeItem[] {
  const items: NarrativeItem[] = [];
  let open: TimelineSegment | undefined;

  const close = () => {
    if (open && (open.narration || open.calls.length > 0)) {
      const { calls } = open;
      items.push({
        ...open,
        label: buildSegmentLabel(calls),
        status: summarizeCallsStatus(calls),
      });
    }
    // Without this, the next closing would add the same segment again.
    open = undefined;
  };
  const begin = (row: TraceRow, narration: Narration): TimelineSegment => {
    close();
    const id = `timeline-segment:${row.id}`;
    open = { kind: 'segment', id, label: '', calls: [], status: 'completed', ...narration };
    return open;
  };

  for (const row of rows) {
    const narration = getNarration(row);
    if (narration) {
      begin(row, narration);
      continue;
    }
    // These stand between segments, so a call after a notice begins a new segment without
    // narration instead of joining the one before it.
    if (row.kind === 'node' && (row.node.kind === 'plan' || row.node.kind === 'notice')) {
      close();
      items.push({ kind: row.node.kind, id: row.id, node: row.node } as NarrativeItem);
      continue;
    }
    const call = toTimelineCall(row);
    if (!call) continue;
    if (call.subagentInvocation || call.executor === 'human') {
      close();
      items.push({ kind: call.subagentInvocation ? 'subagent' : 'interrupt', id: row.id, call });
      continue;
    }
    const segment = open && belongsTo(call, open) ? open : begin(row, { narration: '' });
    // Narration may lack an agent or task. The first call fills in only what is missing, and later
    // calls are compared with the result.
    if (segment.calls.length === 0) {
      segment.agentId ??= call.agentId;
      segment.agentName ??= call.agentName;
      segment.taskId ??= call.taskId;
    }
    segment.calls.push(call);
  }
  close();
  return items;
}

/**
 * A segment with narration alone accepts the first call, whoever makes it. After that, calls by
 * agents a, b and b give two segments, with one call and two.
 */
function belongsTo(call: TimelineCall, { calls, agentId, taskId }: TimelineSegment): boolean {
  return calls.length === 0 || (agentId === call.agentId && taskId === call.taskId);
}

function getNarration(row: TraceRow): Narration | undefined {
  if (row.kind !== 'node') return undefined;
  const { node } = row;
  if (node.kind !== 'message' && node.kind !== 'activity') return undefined;
  const { agentId, agentName } = node;
  const narration = (node.kind === 'message' ? messageText(node) : activityText(node))?.trim();
  return narration ? { narration, agentId, agentName } : undefined;
}

function messageText({ role, purpose, content }: MessageNode): string | undefined {
  // Final messages and those of other roles don't open a segment.
  return role === 'assistant' && purpose !== 'final' ? content : undefined;
}

function activityText({ activityType, title, input }: ActivityNode): string | undefined {
  if (activityType === 'work_log') return title;
  // What an agent says at the start of its turn.
  return activityType === 'agent' ? input : undefined;
}
