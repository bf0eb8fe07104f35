import type { TimelineNode } from '#page/run-engine/events/index.ts';

/** Reads each event only once, however often the panel is rebuilt. Events never change. */
export function perNode<Node extends TimelineNode, Value>(
  read: (node: Node) => Value,
): (node: Node) => Value {
  const known = new WeakMap<Node, { value: Value }>();
  return (node) => {
    let entry = known.get(node);
    if (!entry) {
      entry = { value: read(node) };
      known.set(node, entry);
    }
    return entry.value;
  };
}
