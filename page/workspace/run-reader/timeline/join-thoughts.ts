/*
 * Folds neighbouring fragments of one work-log stream into single nodes, in one pass over the
 * list. A fragment is joined to the last node of the result when it has the same stream key as the
 * node just before it; other nodes go through as they are.
 */
import type { TimelineNode } from '#page/run-engine/events/index.ts';
import type { RunNodes } from './node-changes.ts';

/** Agents may think aloud, a few words at a time. Whatever else they do in between begins a new thought. */
export function joinThoughts(nodes: RunNodes): RunNodes {
  const joined: TimelineNode[] = [];
  let openStream: string | undefined;
  for (const node of nodes) {
    const stream = streamKeyOf(node);
    const last = joined.at(-1);
    if (last && stream !== undefined && stream === openStream) {
      joined[joined.length - 1] = joinFragments(last, node);
    } else joined.push(node);
    // Set after other nodes too, where it becomes undefined. Without that, a fragment that follows
    // a tool call could be joined to the call.
    openStream = stream;
  }
  return joined;
}

function streamKeyOf(node: TimelineNode): string | undefined {
  if (node.kind !== 'activity' || node.activityType !== 'work_log') return undefined;
  const isFragment =
    node.semantic?.subject.type === 'activity_stream' || node.legacyStep === 'decompose_text';
  return isFragment ? node.activityId || 'legacy-narration' : undefined;
}

function joinFragments(one: TimelineNode, next: TimelineNode): TimelineNode {
  if (one.kind !== 'activity' || next.kind !== 'activity') return next;
  // One normalized fragment makes the joined node normalized, and that carries over to the
  // fragments that follow.
  const isExact = one.streamFragmentMode === 'exact' && next.streamFragmentMode === 'exact';
  const { status, phase, detail = one.detail } = next;
  return {
    ...one,
    status,
    phase,
    detail,
    title: joinTextFragments(one.title, next.title, isExact),
    streamFragmentMode: isExact ? 'exact' : 'normalized',
  };
}

const IDEOGRAPH = /[\u3400-\u9fff\uf900-\ufaff]/;

/** Restores the spaces between fragments that were trimmed, for languages that need them. */
function joinTextFragments(one: string, next: string, isExact: boolean): string {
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
