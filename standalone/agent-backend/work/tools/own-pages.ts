import type { Browser, CDPSession, Page, Protocol } from 'puppeteer-core';
import type { Asker } from '../../runs/run.ts';
import type { Permissions } from '../permissions.ts';
import { idOf, type WatchedTab } from './browsers.ts';
import { awaitFirstUse } from './first-use.ts';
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

/** A tab as the browser tells about it. */
interface Watched {
  browser: Browser;
  session: CDPSession;
  /** Also that of its main frame. */
  id: string;
  /** The page that it shows or is about to show. */
  page: string;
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
    const { frameTree } = await session.send('Page.getFrameTree');
    if (this.watched.has(frameTree.frame.id)) return session.detach();
    await this.watchOpened(browser);
    await this.start({ browser, session, id: frameTree.frame.id, page });
  }

  /**
   * Call this when the task ends. The pages of this computer that it leaves open are watched until the next task
   * or the user goes on there. Returns their tabs, whose browsers have to stay connected.
   */
  leave(): WatchedTab[] {
    this.isLeft = true;
    this.heldBack.clear();
    const tabs = [...this.watched.values()];
    const left = tabs.filter(({ page }) => isOwn(page));
    for (const tab of left) {
      const end = () => this.end(tab);
      leftTabs.set(tab.id, { tab, end });
      awaitFirstUse(tab, end).catch(end);
    }
    for (const other of tabs.filter((tab) => !left.includes(tab))) void this.end(other);
    return left;
  }

  private async end({ browser, session, id }: Watched): Promise<void> {
    if (!this.watched.delete(id)) return;
    leftTabs.delete(id);
    await session.detach().catch(() => {});
    const isNeeded = [...leftTabs.values()].some(({ tab }) => tab.browser === browser);
    if (!isNeeded) await browser.disconnect();
  }

  /** Tabs that pages open are watched before they load anything. */
  private async watchOpened(browser: Browser): Promise<void> {
    if (this.browsers.has(browser)) return;
    const session = await browser.target().createCDPSession();
    session.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      const { targetId, openerId = '' } = targetInfo;
      const tab = session.connection()?.session(sessionId);
      if (!tab) return;
      const opener = this.watched.get(openerId);
      const isOpened = opener && !this.watched.has(targetId);
      if (isOpened) {
        // The tab only answers when it goes on.
        const { page } = opener;
        this.start({ browser, session: tab, id: targetId, page }).catch(() => {});
        // Nobody has asked for it.
        if (this.isLeft) session.send('Target.closeTarget', { targetId }).catch(() => {});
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

  private async start(watched: Watched): Promise<void> {
    const { session, id, page } = watched;
    this.watched.set(id, watched);
    session.on('Fetch.requestPaused', (paused) => {
      // The tab may have been closed, or is somewhere else by now.
      this.decide(watched, paused).catch(() => {});
    });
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
        this.limitConnections(watched),
      ]);
    } catch (error) {
      this.watched.delete(id);
      throw error;
    }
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
    if (status === undefined && !responseErrorReason) {
      const from = this.opening.get(paused.redirectedRequestId ?? '') ?? watched.page;
      if (isFarFrame(watched, paused)) {
        this.note(`The frame ${request.url} was left out. Open it by itself if you need it.`);
        return session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
      }
      if (paused.resourceType === 'Document') this.opening.set(requestId, request.url);
      if (this.mayLoad(request.url, from))
        return session.send('Fetch.continueRequest', { requestId });
      this.holdBack(request.url, from);
      return session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
    }
    const isRedirect = status !== undefined && status >= 300 && status < 400;
    if (!isRedirect) this.opening.delete(requestId);
    if (!status || isRedirect) return session.send('Fetch.continueRequest', { requestId });
    if (paused.resourceType !== 'Document') {
      if (isOwn(request.url)) return this.restrictWorker(session, paused, status);
    } else if (paused.frameId === watched.id) {
      watched.page = request.url;
      await watched.session.send('Fetch.enable', { patterns: patternsFor(watched.page) });
    }
    await session.send('Fetch.continueRequest', { requestId });
  }

  /** This can't be done any more when the page comes. */
  private async limitConnections(watched: Watched): Promise<void> {
    const { session, script } = watched;
    const policy = `connect-src 'self' http: https: data: blob: ${this.sources(['ws:', 'wss:'])}`;
    const given = [policy, this.strictPolicy(), addressesOfThisComputer()].map((one) =>
      JSON.stringify(one),
    );
    const added = await session.send('Page.addScriptToEvaluateOnNewDocument', {
      source: `(${limitPage})(${given})`,
    });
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

  private mayLoad(address: string, from: string): boolean {
    if (!/^https?:/.test(address) || address === this.expected) return true;
    if (!isOwn(from) || isOnThisComputer(address)) return true;
    const approval = approvalToOpen(address, this.guard.words);
    return !approval || this.guard.permissions.isFree(approval);
  }
}

function isOwn(page: string): boolean {
  return /^https?:/.test(page) && isOnThisComputer(page);
}

/**
 * Whether a frame would show a page of this computer under another name than the page around it. It would get a
 * process of its own, and the tab isn't told what is loaded there.
 */
function isFarFrame({ id, page }: Watched, paused: Paused): boolean {
  const { frameId, resourceType, request } = paused;
  if (frameId === id || resourceType !== 'Document' || !isOwn(request.url)) return false;
  return siteOf(request.url) !== siteOf(page);
}

/** Returns what decides about processes: the port doesn't. */
function siteOf(address: string): string {
  const { protocol, hostname } = new URL(address);
  return `${protocol}//${hostname}`;
}

function patternsFor(page: string): Protocol.Fetch.RequestPattern[] {
  return isOwn(page) ? EVERYTHING : DOCUMENTS;
}

/** Runs in the page, before its own scripts. */
function limitPage(policy: string, policyAtEnd: string, own: string[]): void {
  // Pages without an address of their own belong to the one that opened them, or that is around them.
  const site = [location.origin, origin, ...location.ancestorOrigins].find((one) =>
    /^https?:/.test(one),
  );
  const hostname = site ? new URL(site).hostname : 'localhost';
  if (!/(^|\.)localhost$|^127\.|^0\.0\.0\.0$/.test(hostname) && !own.includes(hostname)) return;
  // The browser tells nobody about these connections.
  const untold = ['RTCPeerConnection', 'webkitRTCPeerConnection', 'WebTransport', 'fetchLater'];
  for (const name of untold) {
    Reflect.deleteProperty(globalThis, name);
  }
  // Nor about what service workers load, which the page could ask them for. The user's own tabs keep theirs.
  Reflect.deleteProperty(Navigator.prototype, 'serviceWorker');
  function limit(content: string): boolean {
    const root = document.documentElement;
    if (!root) return false;
    const head = document.createElement('head');
    const meta = document.createElement('meta');
    meta.httpEquiv = 'Content-Security-Policy';
    meta.content = content;
    head.append(meta);
    root.append(head);
    // It holds on without them.
    head.remove();
    return true;
  }
  // Nor about the last words of a page that is left or closed.
  addEventListener('pagehide', () => limit(policyAtEnd), { capture: true });
  if (limit(policy)) return;
  const observer = new MutationObserver(() => {
    if (limit(policy)) observer.disconnect();
  });
  observer.observe(document, { childList: true });
}
