import { commonLength } from './block-reader.ts';

/**
 * Makes `nodes`, which are siblings in `parent`, equal to `wanted`, and leaves alone what is already
 * equal: while a text grows, the user's selection, scrolling and opened blocks stay.
 *
 * @returns The nodes that stand there now.
 */
export function patchNodes(
  parent: Node,
  nodes: readonly ChildNode[],
  wanted: readonly ChildNode[],
  next: Node | null,
): ChildNode[] {
  const patched = wanted.map((node, index) => {
    const existing = nodes[index];
    if (!existing) return parent.insertBefore(node, next);
    if (patchNode(existing, node)) return existing;
    parent.replaceChild(node, existing);
    return node;
  });
  for (const surplus of nodes.slice(wanted.length)) surplus.remove();
  return patched;
}

/** Returns whether the node could be patched. */
function patchNode(node: ChildNode, wanted: ChildNode): boolean {
  if (node instanceof Text && wanted instanceof Text) {
    patchText(node, wanted.data);
    return true;
  }
  if (!(node instanceof Element && wanted instanceof Element)) return false;
  if (node.localName !== wanted.localName) return false;
  // Buttons may say "Copied" or "Show less".
  if (node.localName === 'button') return node.className === wanted.className;
  patchAttributes(node, wanted);
  // The same code may have been highlighted.
  if (node.localName === 'code' && node.textContent === wanted.textContent) return true;
  patchNodes(node, [...node.childNodes], [...wanted.childNodes], null);
  return true;
}

/** Changes only the end of the text, so that a selection in the rest stays. */
function patchText(node: Text, wanted: string): void {
  const { data } = node;
  if (data === wanted) return;
  const same = commonLength(data, wanted);
  node.replaceData(same, data.length - same, wanted.slice(same));
}

/** Attributes that the user's actions change. */
const KEPT_ATTRIBUTES = ['data-expanded', 'open'];

function patchAttributes(node: Element, wanted: Element): void {
  for (const { name, value } of wanted.attributes) {
    if (KEPT_ATTRIBUTES.includes(name)) continue;
    if (node.getAttribute(name) !== value) node.setAttribute(name, value);
  }
  for (const name of node.getAttributeNames()) {
    if (!wanted.hasAttribute(name) && !KEPT_ATTRIBUTES.includes(name)) node.removeAttribute(name);
  }
}
