import highlighter from 'highlight.js/lib/common';
import dockerfile from 'highlight.js/lib/languages/dockerfile';
import powershell from 'highlight.js/lib/languages/powershell';

highlighter.registerLanguage('dockerfile', dockerfile);
highlighter.registerLanguage('powershell', powershell);

/**
 * Loaded when the first code block with a language is shown. The colours for its classes are in
 * markdown.css, so that code follows the theme by itself.
 *
 * @returns HTML, or null for a language that it doesn't know.
 */
export function highlightMarkdownCode(code: string, language: string): string | null {
  if (!highlighter.getLanguage(language)) return null;
  return highlighter.highlight(code, { language, ignoreIllegals: true }).value;
}
