import { Marked, Tokenizer } from 'marked';
import { buildCodeBlockHtml, type MarkdownLabels, type MarkdownProfile } from './code-block.ts';

/**
 * How far to look for the end of what an asterisk or underscore begins. Each of them would otherwise search
 * the whole paragraph, which takes minutes where there are many.
 */
const LONGEST_EMPHASIS = 2000;

/** A paragraph with more asterisks and underscores isn't meant to be emphasized, and would take seconds. */
const MOST_EMPHASIS = 2000;

class QuickTokenizer extends Tokenizer {
  private lastMasked = '';
  private hasTooMany = false;

  /** `masked` is the whole paragraph, of which `source` is the end. */
  override emStrong(source: string, masked: string, previous?: string) {
    if (masked !== this.lastMasked) {
      this.lastMasked = masked;
      this.hasTooMany = (masked.match(/[*_]+/g)?.length ?? 0) > MOST_EMPHASIS;
    }
    if (this.hasTooMany) return undefined;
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
