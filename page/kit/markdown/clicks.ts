import type { Translate } from '#page/foundation/texts/translation.ts';
import { copyText } from '../copying.ts';
import { copyButtonContentHtml } from './code-block.ts';
import { decodeTarget } from './decode-target.ts';
import { textToCopy } from './decorations.ts';

const COPIED_MS = 1500;

export interface MarkdownClickActions {
  translate: Translate;
  openFile?: (path: string) => void;
  openAddress: (address: string) => void;
  showImage: (source: string) => void;
}

/** Handles clicks on everything in a text with one listener. Returns a function that stops it. */
export function handleClicks(container: HTMLElement, actions: MarkdownClickActions): () => void {
  const handle = (event: MouseEvent) => {
    // The right button has a menu of its own.
    if (event.type === 'auxclick' && event.button !== 1) return;
    if (event.target instanceof Element && press(event.target, container, actions)) {
      event.preventDefault();
    }
  };
  const handleKey = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || !(event.target instanceof HTMLImageElement)) return;
    if (press(event.target, container, actions)) event.preventDefault();
  };
  container.addEventListener('click', handle);
  container.addEventListener('auxclick', handle);
  container.addEventListener('keydown', handleKey);
  return () => {
    container.removeEventListener('click', handle);
    container.removeEventListener('auxclick', handle);
    container.removeEventListener('keydown', handleKey);
  };
}

/** Returns whether the press was handled; otherwise the browser's default applies. */
function press(target: Element, container: HTMLElement, actions: MarkdownClickActions): boolean {
  const { translate } = actions;
  const copyCode = target.closest('[data-markdown-code-copy]');
  if (copyCode) {
    const code = copyCode.closest('.markdown-code-block')?.querySelector('code');
    void copyFrom(copyCode, code?.textContent ?? '', 'markdown.copy-code', translate);
    return true;
  }
  const copyBlock = target.closest<HTMLElement>('[data-markdown-text-copy]');
  if (copyBlock) {
    void copyFrom(copyBlock, textToCopy(copyBlock), 'markdown.copy-text', translate);
    return true;
  }
  const expand = target.closest('[data-markdown-code-expand]');
  if (expand) {
    const block = expand.closest('.markdown-code-block');
    const isExpanded = block?.getAttribute('data-expanded') !== 'true';
    block?.setAttribute('data-expanded', String(isExpanded));
    expand.textContent = translate(
      isExpanded ? 'markdown.show-less-code' : 'markdown.show-more-code',
    );
    return true;
  }
  if (target instanceof HTMLImageElement && target.dataset.clickable === 'true') {
    actions.showImage(target.src);
    return true;
  }

  const link = target.closest('a');
  if (!link) return false;
  const path = link.getAttribute('data-file-path');
  if (path) {
    actions.openFile?.(path);
    return true;
  }
  const address = link.getAttribute('href')?.trim() ?? '';
  if (/^https?:\/\//i.test(address)) {
    actions.openAddress(address);
    return true;
  }
  // The fragment of the page's address is its route, which a click must not change.
  if (address.startsWith('#')) findHeading(container, address)?.scrollIntoView();
  // An address without a scheme would lead nowhere, away from the page.
  return !/^[a-z][a-z\d+.-]*:/i.test(address);
}

function findHeading(container: HTMLElement, fragment: string): Element | undefined {
  const wanted = headingName(decodeTarget(fragment));
  const headings = container.querySelectorAll('h1, h2, h3, h4, h5, h6');
  return [...headings].find((heading) => headingName(heading.textContent ?? '') === wanted);
}

/** Formats a heading like the links of a table of contents. */
function headingName(text: string): string {
  return text
    .trim()
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{N}\s_-]/gu, '')
    .replace(/\s/g, '-');
}

/** Confirms it on the button for a moment. */
async function copyFrom(
  button: Element,
  text: string,
  label: 'markdown.copy-code' | 'markdown.copy-text',
  translate: Translate,
): Promise<void> {
  if (!text || !(await copyText(text))) return;
  const write = (content: string, copied: boolean) => {
    button.ariaLabel = content;
    button.setAttribute('title', content);
    button.innerHTML = copyButtonContentHtml(content, copied);
  };
  write(translate('markdown.copied'), true);
  setTimeout(() => {
    if (button.isConnected) write(translate(label), false);
  }, COPIED_MS);
}
