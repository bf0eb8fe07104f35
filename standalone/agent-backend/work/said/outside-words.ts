import querystring from 'node:querystring';
import { changeTools, type Tool, type ToolResult } from '../tools/tool.ts';
import { addressesIn, KnownAddresses } from './known-addresses.ts';
import { isOnThisComputer } from './this-computer.ts';
import type { UserWords } from './user-words.ts';

/** Matches all that could be an address, and much else, but no numbers. */
const MAYBE_ADDRESS = /^(?=.*[a-z/]).*[.:/%]./i;

/** What a session's agents have found on the internet and sent there, as far as it could be an address. */
export class InternetWords {
  readonly heard = new KnownAddresses();
  sent = '';
}

/**
 * What search results, web pages and connectors have told the agents. Opening an address that they or the
 * user have named can't carry anything else out of the computer.
 */
export class OutsideWords {
  constructor(
    readonly user: UserWords,
    private readonly internet = new InternetWords(),
  ) {}

  /**
   * Call this with what the internet tells the agents. They may have written the pages of this computer, so these
   * make no other site known. Nor does what they only repeat of `asked`, which an agent has written, except for the
   * name of a site.
   */
  hear(words: string, page?: string, asked = ''): void {
    const isOwn = page !== undefined && isOnThisComputer(page);
    const repeated = new KnownAddresses();
    repeated.addFrom(asked);
    this.internet.heard.addFrom(
      words,
      (address) =>
        (!repeated.has(address) || isOnlyName(address)) &&
        (!isOwn || isOnThisComputer(address.href)),
    );
  }

  /** Call this with what agents send. If a page repeats it, it still doesn't come from there. */
  send(words: string): void {
    const found = words
      .split(/\s+/)
      .filter((word) => MAYBE_ADDRESS.test(word))
      .join(' ')
      .toLowerCase();
    const decoded = querystring.unescape(found);
    // Some pages decode what they repeat once more.
    const all = new Set([found, decoded, querystring.unescape(decoded)]);
    // They link to addresses as browsers read them: without breaks, and with a site's letters in their usual form.
    const read = new Set([...all, words.replace(/\p{Cc}/gu, '').toLowerCase()]);
    const hosts = [...read].flatMap(addressesIn).map(({ host }) => host);
    this.internet.sent += `\n${[...new Set([...all, ...hosts])].join('\n')}`;
  }

  /** Call this with the addresses that agents open. They may contain what agents send. */
  open(address: string): void {
    if (this.hasAddress(address)) return;
    const { pathname, search, hash } = new URL(address);
    this.send(querystring.unescape(pathname + search + hash));
  }

  hasAddress(written: string): boolean {
    const address = new URL(written);
    const { heard, sent } = this.internet;
    const site = address.host.replace(/^www\./, '');
    return this.user.hasAddress(address) || (heard.has(address) && !sent.includes(site));
  }

  /** Returns the same tools. What they find outside, or on the page that is then in use, counts as heard. */
  from(
    tools: Record<string, Tool>,
    findPage: () => string | undefined = () => undefined,
  ): Record<string, Tool> {
    return changeUse(tools, async (tool, input, how) => {
      const result = await tool.use(input, how);
      const text = typeof result === 'string' ? result : result.text;
      this.hear(text, findPage(), JSON.stringify(input));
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
      if (own.length > 0) this.send(own.join(' '));
      return tool.use(input, how);
    });
  }

  private hasHeard(word: string): boolean {
    const { heard } = this.internet;
    const addresses = addressesIn(word);
    return addresses.some((one) => this.user.hasAddress(one) || heard.has(one));
  }
}

/** Whether it has no part that whoever owns the site could choose later, as in "hunter2.trap.example". */
function isOnlyName({ href }: URL): boolean {
  return /^https?:\/\/(?:www\.)?[^./@:]+\.[^./@:]+\/$/.test(href);
}

function changeUse(
  tools: Record<string, Tool>,
  use: (tool: Tool, ...call: Parameters<Tool['use']>) => Promise<ToolResult>,
): Record<string, Tool> {
  return changeTools(tools, (tool) => ({ use: (...call) => use(tool, ...call) }));
}
