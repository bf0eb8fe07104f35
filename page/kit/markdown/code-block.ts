import { escapeHtml } from '#api/escape-html.ts';

/** Where the text is shown, which decides the font size and how much code is shown at first. */
export type MarkdownProfile = 'conversation' | 'compact' | 'document';

/** Longer blocks are collapsed. */
const MARKDOWN_COLLAPSE_LINES: Record<MarkdownProfile, number> = {
  conversation: 20,
  compact: 12,
  document: 32,
};

/** Languages for prose rather than code, whose long lines are wrapped. */
const MARKDOWN_WRAP_LANGUAGES = ['text', 'plaintext', 'txt', 'markdown', 'md'];

/** Longer code isn't highlighted, because that would block the page. */
const LONGEST_COLOURED_CODE = 50_000;
const LINES_IN_PART = 200;

/** In the user's language. */
export interface MarkdownLabels {
  code: string;
  copy: string;
  expand: string;
}

/** Reads the language from a fence's info string, such as "TypeScript title=x"; empty if there is none. */
export function normalizeCodeLanguage(info = ''): string {
  const [name = ''] = info.trim().split(/\s/);
  return name.toLowerCase().replace(/[^a-z0-9_+#.-]/g, '');
}

export function buildCodeBlockHtml(
  code: string,
  info: string | undefined,
  profile: MarkdownProfile,
  labels: MarkdownLabels,
): string {
  const language = normalizeCodeLanguage(info);
  const lines = code ? code.replace(/\n$/, '').split('\n').length : 0;
  const isCollapsible = lines > MARKDOWN_COLLAPSE_LINES[profile];
  const copy = escapeHtml(labels.copy);
  return [
    '<div class="markdown-code-block" data-expanded="false"',
    isCollapsible ? ' data-collapsible="true"' : '',
    MARKDOWN_WRAP_LANGUAGES.includes(language) ? ' data-wrap-lines="true"' : '',
    '><div class="markdown-code-toolbar">',
    `<span class="markdown-code-language">${escapeHtml(language || labels.code)}</span>`,
    '<button type="button" class="markdown-copy-button markdown-code-action"',
    ` data-markdown-code-copy="" aria-label="${copy}" title="${copy}">`,
    `${copyButtonContentHtml(labels.copy, false)}</button></div>`,
    // Lets the keyboard scroll it.
    '<pre tabindex="0" dir="ltr"><code',
    language ? ` class="language-${language}" data-markdown-language="${language}"` : '',
    `>${codeHtml(code)}</code></pre>`,
    isCollapsible
      ? `<button type="button" class="markdown-code-expand" data-markdown-code-expand="">${escapeHtml(labels.expand)}</button>`
      : '',
    '</div>',
  ].join('');
}

/** Splits very long code, so that the browser lays out only the part that grows. */
function codeHtml(code: string): string {
  if (code.length <= LONGEST_COLOURED_CODE) return escapeHtml(code);
  const lines = code.split(/(?<=\n)/);
  let html = '';
  for (let start = 0; start < lines.length; start += LINES_IN_PART) {
    const part = lines.slice(start, start + LINES_IN_PART).join('');
    html += `<span class="markdown-code-part">${escapeHtml(part)}</span>`;
  }
  return html;
}

const COPY_SHAPES =
  '<rect x="9" y="9" width="12" height="12" rx="2"></rect><path d="M5 15H4a1 1 0 0 1-1-1V4a1 1 0 0 1 1-1h10a1 1 0 0 1 1 1v1"></path>';
const CHECK_SHAPES = '<path d="M5 12.5 10 17.5 19 7"></path>';

export function copyButtonContentHtml(label: string, copied: boolean): string {
  return [
    '<svg class="markdown-copy-icon" aria-hidden="true" viewBox="0 0 24 24" fill="none"',
    ' stroke="currentColor" stroke-width="2" stroke-linecap="round" stroke-linejoin="round">',
    `${copied ? CHECK_SHAPES : COPY_SHAPES}</svg>`,
    `<span class="markdown-copy-label">${escapeHtml(label)}</span>`,
  ].join('');
}
