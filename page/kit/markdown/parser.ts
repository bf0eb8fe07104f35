import { Marked, Tokenizer } from 'marked';
import { buildCodeBlockHtml, type MarkdownLabels, type MarkdownProfile } from './code-block.ts';

/**
 * How far to look for the end of what an asterisk or underscore begins. Each of them would otherwise search
 * the whole paragraph, which takes minutes where there are many.
 */
const LONGEST_EMPHASIS = 2000;

class QuickTokenizer extends Tokenizer {
  /** `masked` is the whole paragraph, of which `source` is the end. */
  override emStrong(source: string, masked: string, previous?: string) {
    const start = masked.length - source.length;
    return super.emStrong(
      source.slice(0, LONGEST_EMPHASIS),
      masked.slice(Math.max(0, start - LONGEST_EMPHASIS), start + LONGEST_EMPHASIS),
      previous,
    );
  }
}

/** Parses GitHub's Markdown, and keeps line breaks. The resulting HTML is not safe to show. */
export function createMarkdownParser(profile: MarkdownProfile, labels: MarkdownLabels): Marked {
  const parser = new Marked({
    gfm: true,
    breaks: true,
    async: false,
    renderer: { code: ({ text, lang }) => buildCodeBlockHtml(text, lang, profile, labels) },
  });
  return parser.setOptions({ tokenizer: new QuickTokenizer() });
}
