import { type Mentions, renderRichTextHtml, tokenizeRichText } from '#page/kit/rich-text.ts';

/**
 * Renders the text into the field. Nodes that already match stay untouched, and the caret with
 * them. Returns whether anything changed.
 */
export function renderRichInput(field: Element, text: string, mentions: Mentions): boolean {
  const template = document.createElement('template');
  template.innerHTML = renderRichTextHtml(tokenizeRichText(text, mentions));
  const { content } = template;
  // Without it, the caret couldn't reach an empty last line or the position after a chip.
  if (!(content.lastChild instanceof Text)) content.append(document.createElement('br'));

  const shown = [...field.childNodes];
  const wanted = [...content.childNodes];
  while (wanted[0]?.isEqualNode(shown[0] ?? null)) {
    shown.shift();
    wanted.shift();
  }
  if (shown.length === 0 && wanted.length === 0) return false;
  let next: ChildNode | undefined;
  while (wanted.at(-1)?.isEqualNode(shown.at(-1) ?? null)) {
    next = shown.pop();
    wanted.pop();
  }
  for (const node of shown) node.remove();
  for (const node of wanted) field.insertBefore(node, next ?? null);
  return true;
}
