import type { Browser, CDPSession, Page, Protocol } from 'puppeteer-core';
import type { Asker } from '../../runs/run.ts';
import type { Permissions } from '../permissions.ts';
import { idOf, type WatchedTab } from './browsers.ts';
import { awaitFirstUse } from './first-use.ts';
import { withoutUntold, withPolicies } from './limited-page.ts';
import type { OutsideWords } from './outside-words.ts';
import { approvalToLoad, approvalToOpen } from './page-approvals.ts';
import { addressesOfThisComputer, isOnThisComputer } from './this-computer.ts';

type Paused = Protocol.Fetch.RequestPausedEvent;

const DOCUMENTS: Protocol.Fetch.RequestPattern[] = [
  { resourceType: 'Document', requestStage: 'Request' },
  { resourceType: 'Document', requestStage: 'Response' },
];
const EVERYTHING: Protocol.Fetch.RequestPattern[] = [
  { requestStage: 'Request' },
  { resourceType: 'Document', requestStage: 'Response' },
  // Workers are among them.
  { resourceType: 'Other', requestStage: 'Response' },
];
const OWN_HOSTS = ['localhost:*', '*.localhost:*', '127.0.0.1:*'];

interface Guard {
  permissions: Permissions;
  asker: Asker;
  words: OutsideWords;
}

/** A tab as the browser tells about it, or a frame that has a process of its own. */
interface Watched {
  browser: Browser;
  session: CDPSession;
  /** Also that of its main frame. */
  id: string;
  /** The page that it shows or is about to show. */
  page: string;
  /** The tab around a frame. */
  tab?: Watched;
  /** The id of the page around it, or of the one that has opened it. They can send each other messages. */
  partner?: string;
  /** Where its own page wanted to go. Its partner, and the user, can send it elsewhere. */
  wanted: Set<string>;
  /** Whether it shows that a page couldn't be loaded. The browser tries again by itself. */
  hasFailed?: boolean;
  /** Whether the user has sent it to the page that is about to come. */
  isMoved?: boolean;
  /** Limits the connections of its next pages. */
  script?: string;
}

/** The tabs that tasks have left open, by their ids, with what ends the watch over them. */
const leftTabs = new Map<string, { tab: Watched; end(): Promise<void> }>();

/**
 * Lets pages of this computer load nothing from other sites before the user has allowed it: an agent could write into
 * such a page whatever should leave, as part of an address.
 */
export class OwnPages {
  /** The addresses that were held back and that the user hasn't been asked about yet, each with its page. */
  private readonly heldBack = new Map<string, string>();
  private readonly allowed = new Set<string>();
  /** What was asked for by each request that may still lead on. */
  private readonly opening = new Map<string, string>();
  /** The pages in frames, by the ids of these. */
  private readonly framed = new Map<string, string>();
  /** By their ids. */
  private readonly watched = new Map<string, Watched>();
  private readonly browsers = new Set<Browser>();
  private expected = '';
  private isLeft = false;

  constructor(
    private readonly guard: Guard,
    /** Tells the agent what the page doesn't show. */
    private readonly note: (told: string) => void,
  ) {}

  get hasHeldBack(): boolean {
    return this.heldBack.size > 0;
  }

  async watch(tab: Page): Promise<void> {
    const { permissions, words } = this.guard;
    const earlier = leftTabs.get(idOf(tab.target()));
    const page = earlier?.tab.page ?? tab.url();
    // With full access, agents could tell anybody anything by a command.
    if (!permissions.isFree(approvalToLoad(page, ['https://any.invalid/'], words))) {
      await this.watchTab(tab, page);
    }
    await earlier?.end();
  }

  private async watchTab(tab: Page, page: string): Promise<void> {
    const browser = tab.browser();
    const session = await tab.createCDPSession();
    const { targetInfo } = await session.send('Target.getTargetInfo');
    const id = targetInfo.targetId;
    if (this.watched.has(id)) return session.detach();
    await this.watchOpened(browser);
    await this.start({ browser, session, id, page, partner: openerOf(targetInfo) });
  }

  /**
   * Call this when the task ends. The pages of this computer that it leaves open are watched until the next task
   * or the user goes on there. Returns their tabs, whose browsers have to stay connected.
   */
  leave(): WatchedTab[] {
    this.isLeft = true;
    this.heldBack.clear();
    const tabs = this.all.filter(({ tab }) => !tab);
    const left = tabs.filter((tab) => isOwn(tab.page) || this.hasOwnPartner(tab));
    for (const tab of left) {
      leftTabs.set(tab.id, { tab, end: () => this.end(tab) });
      this.awaitUser(tab);
      // Otherwise, Puppeteer would go on attaching to all tabs, and new ones would wait for that.
      const nothing = { autoAttach: false, waitForDebuggerOnStart: false, flatten: true };
      tab.session
        .connection()
        ?.send('Target.setAutoAttach', nothing)
        .catch(() => {});
    }
    for (const { session, tab, id } of this.all) {
      const one = left.find((other) => other.id === (tab?.id ?? id));
      if (one) this.awaitTouch(session, one);
      else session.detach().catch(() => {});
    }
    return left;
  }

  private get all(): Watched[] {
    return [...this.watched.values()];
  }

  /** Ends the watch over a tab when the user goes on there, and when it has gone. */
  private awaitUser(tab: Watched): void {
    const { browser, session } = tab;
    const end = () => void this.end(tab);
    browser.once('disconnected', end);
    session.connection()?.on('sessiondetached', (gone) => gone === session && end());
    session.on('Page.frameStartedNavigating', (begun) => {
      if (begun.frameId === tab.id) tab.isMoved = this.isByUser(tab, begun);
    });
  }

  /** Whether the user has sent the tab elsewhere, or loads it again, by the browser's own buttons and fields. */
  private isByUser(
    tab: Watched,
    { url, navigationType }: Protocol.Page.FrameStartedNavigatingEvent,
  ): boolean {
    if (tab.wanted.has(withoutFragment(url)) || this.hasOwnPartner(tab)) return false;
    // Pages can go back, too, and nobody is told.
    const isReload = navigationType === 'reload' || navigationType === 'reloadBypassingCache';
    return navigationType === 'differentDocument' || (isReload && !tab.hasFailed);
  }

  /** The user may use only a frame of the tab. */
  private awaitTouch(session: CDPSession, tab: Watched): void {
    // The page may be busy for ever.
    awaitFirstUse(session, () => void this.end(tab)).catch(() => {});
  }

  private async end(tab: Watched): Promise<void> {
    // Another task may have left it since.
    if (leftTabs.get(tab.id)?.tab !== tab) return;
    leftTabs.delete(tab.id);
    // What it opens from now on, the user wants.
    this.watched.delete(tab.id);
    await tab.session.detach().catch(() => {});
    const isNeeded = [...leftTabs.values()].some((left) => left.tab.browser === tab.browser);
    if (!isNeeded) await tab.browser.disconnect();
  }

  /** Whether a page of this computer can send the page messages, or send it elsewhere. */
  private hasOwnPartner({ id, partner = '' }: Watched): boolean {
    const partners = this.all.filter((one) => one.partner === id || one.id === partner);
    return partners.some(({ page }) => isOwn(page));
  }

  /** Tabs that pages open are watched before they load anything. */
  private async watchOpened(browser: Browser): Promise<void> {
    if (this.browsers.has(browser)) return;
    const session = await browser.target().createCDPSession();
    session.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      const { targetId: id, openerId = '' } = targetInfo;
      const tab = session.connection()?.session(sessionId);
      if (!tab) return;
      const opener = this.watched.get(openerId);
      const isOpened = opener && !this.watched.has(id);
      if (isOpened) {
        // The tab only answers when it goes on.
        const { page } = opener;
        this.start({ browser, session: tab, id, page, partner: openerOf(targetInfo) }).catch(
          () => {},
        );
        // Nobody has asked for it.
        if (this.isLeft) session.send('Target.closeTarget', { targetId: id }).catch(() => {});
      }
      const goingOn = tab.send('Runtime.runIfWaitingForDebugger');
      const leave = () => session.send('Target.detachFromTarget', { sessionId });
      (isOpened ? goingOn : goingOn.then(leave)).catch(() => {});
    });
    // Others who control the browser can let the tab go on too early.
    session.on('Fetch.requestPaused', (paused) => {
      const watched = this.watched.get(paused.frameId);
      const { requestId } = paused;
      const deciding = watched
        ? this.decide(watched, paused, session)
        : session.send('Fetch.continueRequest', { requestId });
      deciding.catch(() => {});
    });
    await session.send('Fetch.enable', { patterns: DOCUMENTS });
    await session.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: 'page' }],
    });
    this.browsers.add(browser);
  }

  private async start(about: Omit<Watched, 'wanted'>): Promise<void> {
    const watched: Watched = { ...about, wanted: new Set() };
    const { session, id, page } = watched;
    this.watched.set(id, watched);
    session.connection()?.on('sessiondetached', (gone) => {
      if (gone === session) this.watched.delete(id);
    });
    session.on('Fetch.requestPaused', (paused) => {
      // The tab may have been closed, or is somewhere else by now.
      this.decide(watched, paused).catch(() => {});
    });
    session.on('Page.frameRequestedNavigation', ({ frameId, url }) => {
      if (frameId === id) watched.wanted.add(withoutFragment(url));
    });
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.id !== id) return;
      watched.hasFailed = frame.unreachableUrl !== undefined;
      if (/^https?:/.test(frame.url)) watched.page = frame.url;
      if (watched.isMoved) void this.end(watched);
    });
    session.on('Target.attachedToTarget', (frame) => this.watchFrame(watched, frame));
    // The browser tells about sockets only in this way.
    session.on('Audits.issueAdded', ({ issue }) => {
      const { blockedURL = '' } = issue.details.contentSecurityPolicyIssueDetails ?? {};
      if (/^\w+:\/\/./.test(blockedURL) && isOwn(watched.page)) {
        this.holdBack(blockedURL, watched.page);
      }
    });
    try {
      await Promise.all([
        session.send('Fetch.enable', { patterns: patternsFor(page) }),
        session.send('Network.enable'),
        // Nobody is told what these load, nor what they answer to the page.
        session.send('Network.setBypassServiceWorker', { bypass: true }),
        session.send('Page.enable'),
        session.send('Audits.enable'),
        session.send('Target.setAutoAttach', {
          autoAttach: true,
          waitForDebuggerOnStart: true,
          flatten: true,
          filter: [{ type: 'iframe' }],
        }),
        session.send(
          'Page.addScriptToEvaluateOnNewDocument',
          withoutUntold(addressesOfThisComputer()),
        ),
        this.limitConnections(watched),
      ]);
    } catch (error) {
      this.watched.delete(id);
      throw error;
    }
  }

  /** The tab isn't told what a frame loads that has a process of its own. */
  private watchFrame(
    around: Watched,
    { sessionId, targetInfo }: Protocol.Target.AttachedToTargetEvent,
  ): void {
    const { browser, tab = around } = around;
    const session = around.session.connection()?.session(sessionId);
    if (!session) return;
    const id = targetInfo.targetId;
    // Those without an address belong to the page around them.
    const page = this.framed.get(id) ?? around.page;
    const frame = { browser, session, id, page, tab, partner: around.id };
    this.start(frame).catch(() => {});
    if (this.isLeft) this.awaitTouch(session, tab);
    session.send('Runtime.runIfWaitingForDebugger').catch(() => {});
  }

  /** Call this before the agent opens an address that it may open. */
  expect(address: string): void {
    this.expected = new URL(address).href;
  }

  /**
   * Asks once about all that was held back, except what the user has already refused. Returns its sites, and whether
   * they may be used from now on.
   */
  async ask(): Promise<{ sites: string; isAllowed: boolean }> {
    const { permissions, asker, words } = this.guard;
    const all = [...this.heldBack.keys()];
    const [page = ''] = this.heldBack.values();
    this.heldBack.clear();
    const unasked = all.filter((one) => !permissions.isRefused(approvalToLoad(page, [one], words)));
    const addresses = unasked.length > 0 ? unasked : all;
    const hosts = [...new Set(addresses.map((address) => new URL(address).host))];
    const sites = hosts.join(', ');
    try {
      await permissions.obtain(approvalToLoad(page, addresses, words), asker);
    } catch {
      return { sites, isAllowed: false };
    }
    for (const host of hosts) this.allowed.add(host);
    await Promise.allSettled([...this.watched.values()].map((one) => this.limitConnections(one)));
    return { sites, isAllowed: true };
  }

  private holdBack(address: string, page: string): void {
    // Nobody asks about what pages want later.
    if (!this.isLeft) this.heldBack.set(address, page);
  }

  private async decide(watched: Watched, paused: Paused, session = watched.session): Promise<void> {
    const { requestId, request, responseStatusCode: status, responseErrorReason } = paused;
    const isDocument = paused.resourceType === 'Document';
    const isRedirect = status !== undefined && status >= 300 && status < 400;
    if (watched.isMoved && isDocument && paused.frameId === watched.id) {
      // The page that the user leaves is watched to its end.
      if (status && !isRedirect && isOwn(request.url)) return this.end(watched);
      if (status === undefined || isRedirect)
        return session.send('Fetch.continueRequest', { requestId });
    }
    if (status === undefined && !responseErrorReason) {
      const partner = isDocument ? this.partnerOf(watched, paused) : undefined;
      const from =
        this.opening.get(paused.redirectedRequestId ?? '') ?? wantedBy(watched, request, partner);
      const isFrame = paused.frameId !== watched.id || watched.tab !== undefined;
      if (isFrame && partner && !isOwn(partner) && isOwn(request.url)) {
        this.note(`The frame ${request.url} was left out. Open it by itself if you need it.`);
        return session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
      }
      if (isDocument) this.opening.set(requestId, request.url);
      if (this.mayLoad(request.url, from, partner !== undefined))
        return session.send('Fetch.continueRequest', { requestId });
      this.holdBack(request.url, from);
      return session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
    }
    if (!isRedirect) this.opening.delete(requestId);
    if (!status || isRedirect) return session.send('Fetch.continueRequest', { requestId });
    if (!isDocument) {
      if (isOwn(request.url)) return this.restrictWorker(session, paused, status);
    } else if (paused.frameId === watched.id) {
      // The last page is still there, and could go elsewhere.
      if (isOwn(request.url)) watched.page = request.url;
      await watched.session.send('Fetch.enable', { patterns: patternsFor(request.url) });
    } else {
      this.framed.set(paused.frameId, request.url);
    }
    await session.send('Fetch.continueRequest', { requestId });
  }

  /** Returns the page with which the requested one could exchange messages, if any. */
  private partnerOf(watched: Watched, { frameId }: Paused): string | undefined {
    if (frameId !== watched.id) return watched.page;
    return this.watched.get(watched.partner ?? '')?.page;
  }

  /** This can't be done any more when the page comes. */
  private async limitConnections(watched: Watched): Promise<void> {
    const { session, script } = watched;
    const policy = `connect-src 'self' http: https: data: blob: ${this.sources(['ws:', 'wss:'])}`;
    const limits = withPolicies(policy, this.strictPolicy(), addressesOfThisComputer());
    const added = await session.send('Page.addScriptToEvaluateOnNewDocument', limits);
    watched.script = added.identifier;
    if (script) {
      await session.send('Page.removeScriptToEvaluateOnNewDocument', { identifier: script });
    }
  }

  /** Workers have requests that the tab isn't told of. */
  private async restrictWorker(session: CDPSession, paused: Paused, responseCode: number) {
    const { requestId, responseHeaders: given = [] } = paused;
    const header = { name: 'Content-Security-Policy', value: this.strictPolicy() };
    const responseHeaders = [...given, header];
    await session.send('Fetch.continueResponse', { requestId, responseCode, responseHeaders });
  }

  /** For what the browser doesn't tell the tab about. */
  private strictPolicy(): string {
    const sources = this.sources(['http:', 'https:', 'ws:', 'wss:']);
    return `default-src 'self' 'unsafe-inline' 'unsafe-eval' data: blob: ${sources}`;
  }

  private sources(schemes: string[]): string {
    const sites = [...OWN_HOSTS, ...this.allowed];
    return sites.flatMap((site) => schemes.map((scheme) => `${scheme}//${site}`)).join(' ');
  }

  /** `isPartner` means that the page could tell the other one more than stands in the address. */
  private mayLoad(address: string, from: string, isPartner: boolean): boolean {
    if (!/^https?:/.test(address) || address === this.expected) return true;
    if (!isOwn(from) || isOnThisComputer(address)) return true;
    const { permissions, words } = this.guard;
    const approval = isPartner
      ? approvalToLoad(from, [address], words)
      : approvalToOpen(address, words);
    return !approval || permissions.isFree(approval);
  }
}

function isOwn(page: string): boolean {
  return /^https?:/.test(page) && isOnThisComputer(page);
}

/** Returns the page that wants the request. A partner can send another page elsewhere, but can't read it. */
function wantedBy({ page, wanted }: Watched, { url }: Protocol.Network.Request, partner = page) {
  return isOwn(page) || wanted.has(url) ? page : partner;
}

/** Returns the id of the tab that has opened this one, if they can still reach each other. */
function openerOf({ openerId, canAccessOpener }: Protocol.Target.TargetInfo): string | undefined {
  return canAccessOpener ? openerId : undefined;
}

function withoutFragment(address: string): string {
  return address.replace(/#.*/, '');
}

function patternsFor(page: string): Protocol.Fetch.RequestPattern[] {
  return isOwn(page) ? EVERYTHING : DOCUMENTS;
}
