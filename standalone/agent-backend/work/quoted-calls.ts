import { isRecord } from '#api/json.ts';
import type { Entry } from './conversation-entry.ts';
import { holdsOwnCall, type Tools } from './model/calls-in-text.ts';
import type { ToolCall } from './model/model.ts';

/** Comparing more could take very long, and wouldn't tell more. */
const LONGEST_COMPARED = 500;
const LINE_BREAKS = /[\r\n][\s\d]*/g;
/** What stands before each line of a quotation in Markdown, or of a result. */
const LINE_STARTS = /^[\s\d>|:.*-]+/gm;
const TAGS = /<\/?[a-z][^<>]*>/gi;
/** As in "\u00fc", "&#252;", "\n" and "&quot;". */
const CODES = /(?:\\u(?=[\da-f]{4})|&#x)([\da-f]{1,4});?|&#(\d{1,5});|&(?:(lt)|\w{2,8});|\\[nrt]/gi;
/** Those that are left stand around the names of tools in calls, but not in sentences. */
const SIGNS = /[^\p{L}\s{(<=]+/gu;

/** Stands between two forms of a text, and is left among their letters. */
const BETWEEN = '|';
const NO_LETTERS = /[^\p{L}|]+/gu;
/** How far the name may be from such a sign, in letters. */
const NEAR = '(?:\\s*\\p{L}){0,12}\\s*';

/**
 * What an agent was told, and what its tools have found. Whoever repeats a call from there only quotes it, even if
 * line numbers, line breaks, signs and tags differ.
 */
export class ShownTexts {
  private readonly texts: { words: string; letters: string }[];

  /** `tools` are the names of those that the agent has. */
  constructor(entries: Entry[], tools: string[]) {
    // Whoever calls a tool that isn't there is told all of them.
    const names = tools.join(', ');
    this.texts = entries.map((entry) => {
      const text = 'result' in entry ? entry.result : 'told' in entry ? entry.told : '';
      const line = text.replace(names, '').replace(LINE_BREAKS, '');
      // Tags may stand within a text, or hold the name of a tool.
      const forms = new Set([line, line.replace(TAGS, '')]);
      const words = [...forms].map(wordsOf).join(BETWEEN);
      return { words, letters: lettersOf(words) };
    });
  }

  /** Whether all calls in the text are among them. One that is incomplete must be there letter by letter. */
  holdAllCallsIn(text: string, tools: Tools): boolean {
    return !holdsOwnCall(text.replace(LINE_STARTS, ''), tools, (written, calls) => {
      if (calls.length > 0) return calls.every((call) => this.hold(call, true));
      const begun = lettersOf(wordsOf(written));
      return this.texts.some(({ letters }) => letters.includes(begun));
    });
  }

  /**
   * Whether one of them holds the name of the tool and all texts that it is given. `isCommonName` is whether
   * that name counts only where it is written as in a call.
   */
  hold({ name, input }: Pick<ToolCall, 'name' | 'input'>, isCommonName: boolean): boolean {
    const tool = lettersOf(wordsOf(name)).replace(/s$/, '');
    const asInCall = `[{<=]${NEAR}${tool}|${tool}s?\\(|${tool}${NEAR}[{<]`;
    const named = new RegExp(isCommonName ? asInCall : tool, 'u');
    const given = textsIn(input).map((text) => lettersOf(wordsOf(text)).slice(0, LONGEST_COMPARED));
    return this.texts.some(
      ({ words, letters }) => given.every((text) => letters.includes(text)) && named.test(words),
    );
  }
}

function textsIn(input: unknown): string[] {
  if (!isRecord(input)) return [];
  // The purpose is only said to the user.
  const { purpose: _, ...others } = input;
  return Object.values(others).flatMap((value) => {
    if (typeof value === 'string') return value;
    return value && typeof value === 'object' ? JSON.stringify(value) : [];
  });
}

function lettersOf(words: string): string {
  return words.replace(NO_LETTERS, '');
}

function wordsOf(text: string): string {
  return text
    .replace(CODES, (_, hexadecimal, decimal, less) => {
      if (less) return '<';
      if (hexadecimal) return String.fromCharCode(Number.parseInt(hexadecimal, 16));
      return decimal ? String.fromCharCode(Number(decimal)) : '';
    })
    .toLowerCase()
    .normalize('NFKD')
    .replace(SIGNS, '');
}
