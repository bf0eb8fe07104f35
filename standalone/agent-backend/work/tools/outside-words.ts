import querystring from 'node:querystring';
import { literalPattern } from '#api/literal-pattern.ts';
import type { Tool } from './tool.ts';

/** What a session's agents have found on the internet and sent there. Only what could be an address. */
export interface InternetWords {
  heard: string;
  sent: string;
}

/**
 * What the user, search results and web pages have told the agents. Sending it back to the internet
 * can't carry anything else out of the computer.
 */
export class OutsideWords {
  constructor(
    private told: string,
    private readonly internet: InternetWords = { heard: '', sent: '' },
  ) {}

  /** Call this with what the user says during the task. */
  tell(words: string): void {
    this.told += `\n${words}`;
  }

  /** Call this with what the internet tells the agents. */
  hear(words: string): void {
    const found = addressesIn(words);
    // Many links of search engines lead through another address, which has that of the result in codes.
    this.internet.heard += `\n${found}\n${querystring.unescape(found)}`;
  }

  /** Call this with what agents send. If a page repeats it, it still doesn't come from there. */
  send(words: string): void {
    const found = addressesIn(words).toLowerCase();
    const decoded = querystring.unescape(found);
    // Some pages decode what they repeat once more.
    this.internet.sent += `\n${found}\n${decoded}\n${querystring.unescape(decoded)}`;
  }

  /** Call this with the addresses that agents open. They may contain what agents send. */
  open(address: string): void {
    if (this.hasAddress(address)) return;
    const { pathname, search, hash } = new URL(address);
    this.send(querystring.unescape(pathname + search + hash));
  }

  isFromUser(words: string): boolean {
    return hasWords(this.told, words);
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

  /** Returns the same tools. What they find on the internet counts as heard. */
  from(tools: Record<string, Tool>): Record<string, Tool> {
    const listening = Object.entries(tools).map(([name, tool]): [string, Tool] => [
      name,
      {
        ...tool,
        use: async (input, how) => {
          const result = await tool.use(input, how);
          this.hear(typeof result === 'string' ? result : result.text);
          return result;
        },
      },
    ]);
    return Object.fromEntries(listening);
  }
}

function addressesIn(words: string): string {
  return words
    .split(/\s+/)
    .filter((word) => /[.:/%]./.test(word))
    .join('\n');
}

/** Parts of words don't count: with single letters, agents could spell out anything. */
function hasWords(text: string, words: string): boolean {
  // Much faster than the expression, for hours of reading.
  if (!text.includes(words)) return false;
  return new RegExp(`(?<!\\w)${literalPattern(words)}(?!\\w)`).test(text);
}
