/*
 * Turns the nodes of one run into rows, in the order of the nodes. Tool events are first grouped
 * by call and notices indexed by call id, so the main pass can emit a complete call at its first
 * event. Consecutive fragments of one stream are merged into a single row on the way.
 */
import type { ActivityNode, NoticeNode, TimelineNode } from '#page/run-engine/events/index.ts';
import type { RunNodes } from './node-changes.ts';
import {
  buildToolInvocation,
  groupToolCalls,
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
  const calls = groupToolCalls(nodes.filter(isToolNode), readToolkitSign);
  const notices = new Map<string, NoticeNode>();
  for (const node of nodes) {
    // If several notices name the same call, the last one is kept.
    if (node.kind === 'notice' && node.toolCallId) notices.set(node.toolCallId, node);
  }

  const rows: TraceRow[] = [];
  let openStream: string | undefined;
  for (const node of nodes) {
    const stream = streamKeyOf(node);
    const last = rows.at(-1);
    if (stream !== undefined && stream === openStream && last?.kind === 'node') {
      // Replaces the row with a copy, leaving the input nodes untouched; the row keeps the id of
      // its first fragment.
      rows[rows.length - 1] = { ...last, node: joinFragments(last.node, node) };
      continue;
    }
    // Any other node closes the stream, even a later tool event that adds no row. A fragment that
    // comes after it starts a new row.
    openStream = stream;
    if (!isToolNode(node)) {
      rows.push({ kind: 'node', id: node.id, node });
      continue;
    }
    const events = calls.get(node);
    // The map is keyed by first events, so the later events of a call find nothing and are
    // skipped.
    if (!events) continue;
    const invocation = buildToolInvocation(events);
    const notice = notices.get(invocation.toolCallId ?? '');
    const row = { kind: 'tool', id: invocation.id } as const;
    rows.push({ ...row, invocation: notice ? { ...invocation, notice } : invocation });
  }
  return rows;
}

/** Agents may think aloud, a few words at a time. */
function streamKeyOf(node: TimelineNode): string | undefined {
  if (node.kind !== 'activity' || node.activityType !== 'work_log') return undefined;
  const isFragment =
    node.semantic?.subject.type === 'activity_stream' || node.legacyStep === 'decompose_text';
  // Fragments without an activity id share one key, so neighbours among them still merge.
  return isFragment ? node.activityId || 'legacy-narration' : undefined;
}

function joinFragments(one: TimelineNode, next: TimelineNode): TimelineNode {
  if (one.kind !== 'activity' || next.kind !== 'activity') return next;
  const isExact = one.streamFragmentMode === 'exact' && next.streamFragmentMode === 'exact';
  const { status, phase, detail = one.detail } = next;
  const joined: ActivityNode = {
    ...one,
    status,
    phase,
    detail,
    title: joinTextFragments(one.title, next.title, isExact),
    streamFragmentMode: isExact ? 'exact' : 'normalized',
  };
  return joined;
}

const IDEOGRAPH = /[\u3400-\u9fff\uf900-\ufaff]/;

/** Restores the spaces between fragments that were trimmed, for languages that need them. */
function joinTextFragments(one: string, next: string, isExact: boolean): string {
  // "Read" and "the file" get a space, while "Done" and "." or "src/" and "app" don't. Two exact
  // fragments are joined as they are: "un" and "til" give "until".
  const [before, after] = [one.at(-1) ?? '', next.charAt(0)];
  const isJoined =
    isExact ||
    !before ||
    !after ||
    /\s/.test(before + after) ||
    (IDEOGRAPH.test(before) && IDEOGRAPH.test(after)) ||
    /[,.;:!?)}\]]/.test(after) ||
    /[([{/]/.test(before);
  return isJoined ? one + next : `${one} ${next}`;
}
