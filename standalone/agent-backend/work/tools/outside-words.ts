import querystring from 'node:querystring';
import type { Said } from '../../../secrets/said-secrets.ts';
import { siteMeantInstead, siteOfSecretIn } from './meant-site.ts';
import type { Tool, ToolResult } from './tool.ts';
import { hasWords } from './whole-words.ts';

/** Also matches much else, but no numbers. */
const MAYBE_ADDRESS = /^(?=.*[a-z/]).*[.:/%]./i;

/**
 * What a session's agents have found on the internet and sent there, as far as it could be an address.
 */
export interface InternetWords {
  heard: string;
  sent: string;
}

/**
 * What the user, search results, web pages and connectors have told the agents. Sending it back to the
 * internet can't carry anything else out of the computer.
 */
export class OutsideWords {
  private readonly said: Said[];

  constructor(
    messages: readonly string[],
    private readonly internet: InternetWords = { heard: '', sent: '' },
  ) {
    this.said = messages.map((text) => ({ text }));
  }

  /** Call this with what the user answers to an agent's question. */
  tell(answer: string, question: string): void {
    this.said.push({ text: answer, question });
  }

  /** Call this with what the internet tells the agents. */
  hear(words: string): void {
    const found = addressesIn(words);
    // Links of search engines often lead through another address, which has the result's in codes.
    this.internet.heard += joinDifferent(found, querystring.unescape(found));
  }

  /** Call this with what agents send. If a page repeats it, it still doesn't come from there. */
  send(words: string): void {
    const found = addressesIn(words).toLowerCase();
    const decoded = querystring.unescape(found);
    // Some pages decode what they repeat once more.
    this.internet.sent += joinDifferent(found, decoded, querystring.unescape(decoded));
  }

  /** Call this with the addresses that agents open. They may contain what agents send. */
  open(address: string): void {
    if (this.hasAddress(address)) return;
    const { pathname, search, hash } = new URL(address);
    this.send(querystring.unescape(pathname + search + hash));
  }

  isFromUser(words: string): boolean {
    // People in a hurry write names without capitals. Any other change of case could be a code.
    const asName = (text: string) =>
      text.replace(/(?<![\p{L}\p{M}\d_'’])\p{L}/gu, (letter) => letter.toUpperCase());
    const told = this.said.map(({ text }) => text).join('\n');
    if (hasWords(told, words)) return true;
    return asName(words) === words && hasWords(asName(told), words);
  }

  /** Returns the site for which the user has said the words, if that isn't the page's. */
  siteMeantInstead(words: string, page: string): string | null {
    return siteMeantInstead(this.said, words.trim(), page);
  }

  /** Returns the site for which the user has told a secret that the words contain, if that isn't the page's. */
  siteOfSecretIn(words: string, page: string): string | null {
    return siteOfSecretIn(words, this.said, page);
  }

  hasAddress(address: string): boolean {
    const { heard, sent } = this.internet;
    // Agents may write letters where a page has their codes.
    return [address, new URL(address).href].some((written) => {
      // The user may have left out these parts.
      const plain = written.replace(/^https?:\/\/(www\.)?|\/$/gi, '');
      const [site = ''] = plain.split(/[/?#]/);
      return (
        this.isFromUser(plain) || (hasWords(heard, plain) && !sent.includes(site.toLowerCase()))
      );
    });
  }

  /** Returns the same tools. What they find outside counts as heard. */
  from(tools: Record<string, Tool>): Record<string, Tool> {
    return changeUse(tools, async (tool, input, how) => {
      const result = await tool.use(input, how);
      this.hear(typeof result === 'string' ? result : result.text);
      return result;
    });
  }

  /**
   * Returns the same tools. The addresses that agents hand to them count as sent, unless they have them
   * from outside: a connector could return them, even from a file.
   */
  to(tools: Record<string, Tool>): Record<string, Tool> {
    return changeUse(tools, (tool, input, how) => {
      const words = JSON.stringify(input).split(/\\n|[\s()<>[\]"'`|*\\]+/);
      const own = [...new Set(words)].filter(
        (word) => MAYBE_ADDRESS.test(word) && !this.hasHeard(word),
      );
      if (own.length > 0) this.send(own.join('\n'));
      return tool.use(input, how);
    });
  }

  private hasHeard(word: string): boolean {
    const plain = word.replace(/^https?:\/\/(www\.)?|[/.,;:!?]+$/gi, '');
    return this.isFromUser(plain) || hasWords(this.internet.heard, plain);
  }
}

function changeUse(
  tools: Record<string, Tool>,
  use: (tool: Tool, ...call: Parameters<Tool['use']>) => Promise<ToolResult>,
): Record<string, Tool> {
  const changed = Object.entries(tools).map(([name, tool]): [string, Tool] => [
    name,
    { ...tool, use: (...call) => use(tool, ...call) },
  ]);
  return Object.fromEntries(changed);
}

function joinDifferent(...texts: string[]): string {
  return `\n${[...new Set(texts)].join('\n')}`;
}

function addressesIn(words: string): string {
  return words
    .split(/\s+/)
    .filter((word) => MAYBE_ADDRESS.test(word))
    .join('\n');
}
