/*
 * Turns the prepared nodes of a run into the rows of its trace. Tool events are first grouped by
 * call and notices collected by call id; another pass over the nodes then emits rows in node
 * order, with one row for a whole call.
 */
import type { NoticeNode, TimelineNode } from '#page/run-engine/events/index.ts';
import { groupByCall } from '../tool-calls.ts';
import type { RunNodes } from './node-changes.ts';
import {
  buildToolInvocation,
  isToolNode,
  readToolkitSign,
  type ToolInvocation,
} from './tool-invocation.ts';

/** A line of a run's story. */
export type TraceRow =
  | { kind: 'node'; id: string; node: TimelineNode }
  | { kind: 'tool'; id: string; invocation: ToolInvocation };

/** Takes the prepared nodes of one run. A call is placed where it began. */
export function buildTraceRows(nodes: RunNodes): TraceRow[] {
  const calls = groupByCall(nodes.filter(isToolNode), readToolkitSign);
  const notices = new Map<string, NoticeNode>();
  for (const node of nodes) {
    if (node.kind === 'notice' && node.toolCallId) notices.set(node.toolCallId, node);
  }

  const rows: TraceRow[] = [];
  for (const node of nodes) {
    if (!isToolNode(node)) {
      rows.push({ kind: 'node', id: node.id, node });
      continue;
    }
    // Calls are keyed by their first event, so a later event finds nothing here and adds no row.
    const events = calls.get(node);
    if (!events) continue;
    const invocation = buildToolInvocation(events);
    const notice = notices.get(invocation.toolCallId ?? '');
    const row = { kind: 'tool', id: invocation.id } as const;
    // The notice goes onto a copy, because buildToolInvocation may hand out the same object again.
    rows.push({ ...row, invocation: notice ? { ...invocation, notice } : invocation });
  }
  return rows;
}
