import { Marked } from 'marked';
import { buildCodeBlockHtml, type MarkdownLabels, type MarkdownProfile } from './code-block.ts';

/** Parses GitHub's Markdown, and keeps line breaks. The resulting HTML is not safe to show. */
export function createMarkdownParser(profile: MarkdownProfile, labels: MarkdownLabels): Marked {
  return new Marked({
    gfm: true,
    breaks: true,
    async: false,
    renderer: { code: ({ text, lang }) => buildCodeBlockHtml(text, lang, profile, labels) },
  });
}
