import { copyButtonContentHtml } from './code-block.ts';

/** Shorter texts are selected just as quickly. */
const MARKDOWN_TEXT_COPY_MIN_CHARS = 120;

/** How much of each frame to use. The browser needs several times as much for rendering. */
const SLICE_MS = 3;

/** What the copy button of a paragraph or quotation copies: the text before it, with its line breaks. */
export function textToCopy(button: HTMLElement): string {
  // biome-ignore lint/performance/useDomNodeTextContent: only this one has the line breaks.
  const text = button.parentElement?.innerText ?? '';
  return text.slice(0, text.lastIndexOf(button.textContent ?? '')).trim();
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
  for await (const paragraph of inSlices(paragraphs, signal)) {
    if (visibleLength(paragraph) < MARKDOWN_TEXT_COPY_MIN_CHARS) continue;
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

/** Without having the browser lay the text out, as `innerText` would. */
function visibleLength(paragraph: Element): number {
  const text = paragraph.textContent?.replace(/\s+/g, ' ').trim() ?? '';
  return text.length + paragraph.querySelectorAll('br').length;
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
