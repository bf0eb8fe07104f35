import type { Translate } from '#page/foundation/texts/translation.ts';
import { copyButtonContentHtml } from './code-block.ts';
import { textToCopy } from './decorations.ts';
import { decodeTarget } from './local-targets.ts';

const COPIED_MS = 1500;

export interface MarkdownClickActions {
  translate: Translate;
  openFile: (path: string) => void;
  openAddress: (address: string) => void;
  showImage: (source: string) => void;
}

/** One listener for everything that a text offers to press. */
export function answerClicks(container: HTMLElement, actions: MarkdownClickActions): () => void {
  const answer = (event: MouseEvent) => {
    // The right button has a menu of its own.
    if (event.type === 'auxclick' && event.button !== 1) return;
    if (event.target instanceof Element && press(event.target, container, actions)) {
      event.preventDefault();
    }
  };
  const answerKey = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || !(event.target instanceof HTMLImageElement)) return;
    if (press(event.target, container, actions)) event.preventDefault();
  };
  container.addEventListener('click', answer);
  container.addEventListener('auxclick', answer);
  container.addEventListener('keydown', answerKey);
  return () => {
    container.removeEventListener('click', answer);
    container.removeEventListener('auxclick', answer);
    container.removeEventListener('keydown', answerKey);
  };
}

/** Whether the press has been answered; else the browser does what it does. */
function press(target: Element, container: HTMLElement, actions: MarkdownClickActions): boolean {
  const { translate } = actions;
  const copyCode = target.closest('[data-markdown-code-copy]');
  if (copyCode) {
    const code = copyCode.closest('.markdown-code-block')?.querySelector('code');
    void copy(copyCode, code?.textContent ?? '', 'markdown.copy-code', translate);
    return true;
  }
  const copyText = target.closest('[data-markdown-text-copy]');
  if (copyText) {
    void copy(copyText, textToCopy(copyText), 'markdown.copy-text', translate);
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
    actions.openFile(path);
    return true;
  }
  const address = link.getAttribute('href')?.trim() ?? '';
  if (/^https?:\/\//i.test(address)) {
    actions.openAddress(address);
    return true;
  }
  // The page's own fragment is its route: a click must not change it.
  if (address.startsWith('#')) findHeading(container, address)?.scrollIntoView();
  // What has no scheme would lead away from the page to nowhere.
  return !/^[a-z][a-z\d+.-]*:/i.test(address);
}

function findHeading(container: HTMLElement, fragment: string): Element | undefined {
  const wanted = headingName(decodeTarget(fragment));
  const headings = container.querySelectorAll('h1, h2, h3, h4, h5, h6');
  return [...headings].find((heading) => headingName(heading.textContent ?? '') === wanted);
}

/** As tables of contents write it. */
function headingName(text: string): string {
  return text
    .trim()
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{N}\s_-]/gu, '')
    .replace(/\s/g, '-');
}

async function copy(
  button: Element,
  text: string,
  label: 'markdown.copy-code' | 'markdown.copy-text',
  translate: Translate,
): Promise<void> {
  if (!text || !navigator.clipboard) return;
  try {
    await navigator.clipboard.writeText(text);
  } catch {
    // The button goes on offering it.
    return;
  }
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
