import type { ActivityNode, TimelineNode } from '#page/run-engine/events/index.ts';

/** The nodes of one run. */
export type RunNodes = readonly TimelineNode[];

/** The replacement of a node; null removes it. */
export type NodeChanges = Map<TimelineNode, TimelineNode | null>;

export function applyChanges(nodes: RunNodes, changes: NodeChanges): RunNodes {
  if (changes.size === 0) return nodes;
  return nodes.flatMap((node) => {
    const change = changes.get(node);
    return change === undefined ? node : (change ?? []);
  });
}

/** Returns those of the fields that the event fills in, to be merged over an earlier one. */
export function pickFilled(
  node: ActivityNode,
  ...fields: (keyof ActivityNode)[]
): Partial<ActivityNode> {
  const filled = fields.filter((field) => node[field] !== undefined && node[field] !== '');
  return Object.fromEntries(filled.map((field) => [field, node[field]]));
}

/** In the order in which each key first appears. */
export function groupByKey<Item>(
  items: readonly Item[],
  keyOf: (item: Item) => string,
): Map<string, Item[]> {
  const groups = new Map<string, Item[]>();
  for (const item of items) {
    const group = groups.get(keyOf(item));
    if (group) group.push(item);
    else groups.set(keyOf(item), [item]);
  }
  return groups;
}
