import { copyButtonContentHtml } from './code-block.ts';

/** Shorter texts are selected just as quickly. */
const MARKDOWN_TEXT_COPY_MIN_CHARS = 120;

/** How much of each frame to use. The browser needs several times as much for rendering. */
const SLICE_MS = 3;

const copiedTexts = new WeakMap<Element, string>();

/** What the copy button of a paragraph or quotation copies. */
export function textToCopy(button: Element): string {
  return (button.parentElement && copiedTexts.get(button.parentElement)) ?? '';
}

/** Adds what a text needs only once it is complete. Stops early when `signal` is aborted. */
export async function decorate(
  container: HTMLElement,
  copyLabel: string,
  signal: AbortSignal,
): Promise<void> {
  await colourCode(container, signal);
  await addCopyButtons(container, copyLabel, signal);
}

async function addCopyButtons(container: HTMLElement, label: string, signal: AbortSignal) {
  const paragraphs = container.querySelectorAll<HTMLElement>(
    ':is(.markdown-body, .markdown-part) > :is(p, blockquote):not(:has(> [data-markdown-text-copy]))',
  );
  // Read all before changing any, so that the browser measures the text only once.
  const long: HTMLElement[] = [];
  for await (const paragraph of inSlices(paragraphs, signal)) {
    const longestPossible =
      (paragraph.textContent?.length ?? 0) + paragraph.querySelectorAll('br').length;
    if (longestPossible < MARKDOWN_TEXT_COPY_MIN_CHARS) continue;
    // biome-ignore lint/performance/useDomNodeTextContent: only this one has the line breaks.
    const text = (paragraph.innerText ?? paragraph.textContent).trim();
    if (text.length < MARKDOWN_TEXT_COPY_MIN_CHARS) continue;
    copiedTexts.set(paragraph, text);
    long.push(paragraph);
  }
  for await (const paragraph of inSlices(long, signal)) {
    const button = document.createElement('button');
    button.type = 'button';
    button.className = 'markdown-copy-button markdown-text-copy';
    button.dataset.markdownTextCopy = '';
    button.ariaLabel = label;
    button.title = label;
    button.innerHTML = copyButtonContentHtml(label, false);
    paragraph.classList.add('markdown-copyable-text');
    paragraph.append(button);
  }
}

async function colourCode(container: HTMLElement, signal: AbortSignal) {
  const plain = container.querySelectorAll<HTMLElement>(
    'code[data-markdown-language]:not(:has(*))',
  );
  if (plain.length === 0) return;
  const highlighting = await import('./markdown-syntax-highlight.ts').catch((error: unknown) => {
    console.error('Failed to load the colours of code', error);
  });
  if (!highlighting) return;
  // Loading a language takes as long as highlighting its first block, so each gets its own frame.
  const languages = new Set([...plain].map((code) => code.dataset.markdownLanguage ?? ''));
  for (const language of languages) {
    await new Promise(requestAnimationFrame);
    highlighting.highlightMarkdownCode(' ', language);
  }
  for await (const code of inSlices(plain, signal)) {
    const text = code.textContent ?? '';
    const html = highlighting.highlightMarkdownCode(text, code.dataset.markdownLanguage ?? '');
    if (html !== null) code.innerHTML = html;
  }
}

async function* inSlices<Item>(items: Iterable<Item>, signal: AbortSignal): AsyncGenerator<Item> {
  let end = 0;
  for (const item of items) {
    if (performance.now() > end) {
      await new Promise(requestAnimationFrame);
      end = performance.now() + SLICE_MS;
    }
    if (signal.aborted) return;
    yield item;
  }
}
