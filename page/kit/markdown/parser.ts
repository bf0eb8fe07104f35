import { Marked } from 'marked';
import { buildCodeBlockHtml, type MarkdownLabels, type MarkdownProfile } from './code-block.ts';

/** GitHub's Markdown, in which a line break is one. The HTML that it gives is not safe to show. */
export function createMarkdownParser(profile: MarkdownProfile, labels: MarkdownLabels): Marked {
  return new Marked({
    gfm: true,
    breaks: true,
    async: false,
    renderer: { code: ({ text, lang }) => buildCodeBlockHtml(text, lang, profile, labels) },
  });
}
