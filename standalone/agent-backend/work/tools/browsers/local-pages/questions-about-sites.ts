import type { Asker } from '../../../../runs/run.ts';
import { approvalToLoad, approvalToOpen } from '../../../approvals/ask-about-addresses.ts';
import type { Permissions } from '../../../approvals/permissions.ts';
import type { OutsideWords } from '../../../said/outside-words.ts';
import { isOnThisComputer, isOwnPage } from '../../../said/this-computer.ts';

const OWN_HOSTS = ['localhost:*', '*.localhost:*', '127.0.0.1:*'];

export interface Guard {
  permissions: Permissions;
  asker: Asker;
  outsideWords: OutsideWords;
}

/** Decides, with the user, what pages of this computer may load from other sites. */
export class OtherSites {
  /** The addresses that were held back and that the user hasn't been asked about yet, each with its page. */
  private readonly heldBack = new Map<string, string>();
  private readonly allowed = new Set<string>();
  private expected = '';

  constructor(private readonly guard: Guard) {}

  get hasHeldBack(): boolean {
    return this.heldBack.size > 0;
  }

  /** With full access, agents could tell anybody anything by a command. */
  areFreeFor(page: string): boolean {
    const { permissions, outsideWords } = this.guard;
    return permissions.isFree(approvalToLoad(page, ['https://any.invalid/'], outsideWords));
  }

  /** Call this before the agent opens an address that it may open. */
  expect(address: string): void {
    this.expected = new URL(address).href;
  }

  /** `isPartner` means that the page could tell the other one more than stands in the address. */
  mayLoad(address: string, from: string, isPartner: boolean): boolean {
    if (!/^https?:/.test(address) || address === this.expected) return true;
    if (!isOwnPage(from) || isOnThisComputer(address)) return true;
    const { permissions, outsideWords } = this.guard;
    const approval = isPartner
      ? approvalToLoad(from, [address], outsideWords)
      : approvalToOpen(address, outsideWords);
    return !approval || permissions.isFree(approval);
  }

  holdBack(address: string, page: string): void {
    this.heldBack.set(address, page);
  }

  forgetHeldBack(): void {
    this.heldBack.clear();
  }

  /**
   * Asks once about all that was held back, except what the user has already refused. Returns its sites, and whether
   * they may be used from now on.
   */
  async ask(): Promise<{ sites: string; isAllowed: boolean }> {
    const { permissions, asker, outsideWords } = this.guard;
    const all = [...this.heldBack.keys()];
    const [page = ''] = this.heldBack.values();
    this.heldBack.clear();
    const unasked = all.filter(
      (one) => !permissions.isRefused(approvalToLoad(page, [one], outsideWords)),
    );
    const addresses = unasked.length > 0 ? unasked : all;
    const hosts = [...new Set(addresses.map((address) => new URL(address).host))];
    const sites = hosts.join(', ');
    try {
      await permissions.obtain(approvalToLoad(page, addresses, outsideWords), asker);
    } catch {
      return { sites, isAllowed: false };
    }
    for (const host of hosts) this.allowed.add(host);
    return { sites, isAllowed: true };
  }

  /** A content security policy for pages whose other requests the browser tells about. */
  get policy(): string {
    return `connect-src 'self' http: https: data: blob: ${this.sources(['ws:', 'wss:'])}`;
  }

  /** The policy for what the browser doesn't tell about. */
  get strictPolicy(): string {
    const sources = this.sources(['http:', 'https:', 'ws:', 'wss:']);
    return `default-src 'self' 'unsafe-inline' 'unsafe-eval' data: blob: ${sources}`;
  }

  private sources(schemes: string[]): string {
    const sites = [...OWN_HOSTS, ...this.allowed];
    return sites.flatMap((site) => schemes.map((scheme) => `${scheme}//${site}`)).join(' ');
  }
}
