import type { Browser, CDPSession, Page, Protocol } from 'puppeteer-core';
import { addressesOfThisComputer, isOwnPage } from '../../../said/this-computer.ts';
import { controlOf, idOf } from '../browsers.ts';
import { findAfterTask, TabAfterTask } from './after-the-task.ts';
import { withoutUntold, withPolicies } from './limits-in-page.ts';
import { type Guard, OtherSites } from './questions-about-sites.ts';
import { type Watched, withoutFragment } from './watched-tab.ts';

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

/**
 * Lets pages of this computer load nothing from other sites before the user has allowed it: an agent could write into
 * such a page whatever should leave, as part of an address. This watches the tabs. `OtherSites` knows what is allowed.
 */
export class OwnPages {
  private readonly sites: OtherSites;
  /** The addresses of the requested pages that may still lead on to others, by the ids of the requests. */
  private readonly mayRedirect = new Map<string, string>();
  /** The pages in frames, by the ids of these. */
  private readonly framed = new Map<string, string>();
  /** By their ids. */
  private readonly watched = new Map<string, Watched>();
  private readonly browsers = new Set<Browser>();
  private hasTaskEnded = false;
  /** What becomes of the tabs that the task has left open. */
  private readonly left = new Map<Watched, TabAfterTask>();

  constructor(
    guard: Guard,
    /** Tells the agent what the page doesn't show. */
    private readonly note: (told: string) => void,
  ) {
    this.sites = new OtherSites(guard);
  }

  get hasHeldBack(): boolean {
    return this.sites.hasHeldBack;
  }

  /** Call this before the agent opens an address that it may open. */
  expect(address: string): void {
    this.sites.expect(address);
  }

  /** Asks about all that was held back. Returns its sites, and whether they may be used from now on. */
  async ask(): Promise<{ sites: string; isAllowed: boolean }> {
    const answer = await this.sites.ask();
    if (answer.isAllowed) {
      await Promise.allSettled(this.all.map((one) => this.limitConnections(one)));
    }
    return answer;
  }

  async watch(tab: Page): Promise<void> {
    const earlier = findAfterTask(idOf(tab.target()));
    const page = earlier?.tab.page ?? tab.url();
    if (!this.sites.areFreeFor(page)) await this.watchTab(tab, page);
    await earlier?.end();
  }

  /**
   * Call this when the task ends. The pages of this computer that it leaves open are watched until the next task
   * or the user goes on there. Returns their tabs, whose browsers have to stay connected.
   */
  leave(): Watched[] {
    this.hasTaskEnded = true;
    this.sites.forgetHeldBack();
    const tabs = this.all.filter(({ tab }) => !tab);
    const left = tabs.filter((tab) => isOwnPage(tab.page) || this.hasOwnPartner(tab));
    for (const tab of left) {
      const afterTask = new TabAfterTask(
        tab,
        () => this.hasOwnPartner(tab),
        // What it opens from now on, the user wants.
        () => this.watched.delete(tab.id),
      );
      this.left.set(tab, afterTask);
      // Otherwise, Puppeteer would go on attaching to all tabs, and new ones would wait for that.
      const nothing = { autoAttach: false, waitForDebuggerOnStart: false, flatten: true };
      tab.session
        .connection()
        ?.send('Target.setAutoAttach', nothing)
        .catch(() => {});
    }
    for (const one of this.all) {
      const afterTask = this.left.get(one.tab ?? one);
      if (afterTask) afterTask.awaitUse(one.session);
      else one.session.detach().catch(() => {});
    }
    return left;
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

  /** Tabs that pages open are watched before they load anything. */
  private async watchOpened(browser: Browser): Promise<void> {
    if (this.browsers.has(browser)) return;
    const session = await controlOf(browser);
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
        if (this.hasTaskEnded) session.send('Target.closeTarget', { targetId: id }).catch(() => {});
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
    });
    session.on('Target.attachedToTarget', (frame) => this.watchFrame(watched, frame));
    // The browser tells about sockets only in this way.
    session.on('Audits.issueAdded', ({ issue }) => {
      const { blockedURL = '' } = issue.details.contentSecurityPolicyIssueDetails ?? {};
      if (/^\w+:\/\/./.test(blockedURL) && isOwnPage(watched.page)) {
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
    // Frames without an address belong to the page around them.
    const page = this.framed.get(id) ?? around.page;
    const frame = { browser, session, id, page, tab, partner: around.id };
    this.start(frame).catch(() => {});
    this.left.get(tab)?.awaitUse(session);
    session.send('Runtime.runIfWaitingForDebugger').catch(() => {});
  }

  /** Connections can't be limited any more once the page comes. */
  private async limitConnections(watched: Watched): Promise<void> {
    const { session, policyScript: earlier } = watched;
    const { policy, strictPolicy } = this.sites;
    const limits = withPolicies(policy, strictPolicy, addressesOfThisComputer());
    const added = await session.send('Page.addScriptToEvaluateOnNewDocument', limits);
    watched.policyScript = added.identifier;
    if (earlier) {
      await session.send('Page.removeScriptToEvaluateOnNewDocument', { identifier: earlier });
    }
  }

  private get all(): Watched[] {
    return [...this.watched.values()];
  }

  /** Whether a page of this computer can send the page messages, or send it elsewhere. */
  private hasOwnPartner({ id, partner = '' }: Watched): boolean {
    const partners = this.all.filter((one) => one.partner === id || one.id === partner);
    return partners.some(({ page }) => isOwnPage(page));
  }

  /** Decides about a request before it is sent, and again when its answer has begun. */
  private async decide(watched: Watched, paused: Paused, session = watched.session): Promise<void> {
    const { requestId, request, responseStatusCode: status, responseErrorReason } = paused;
    const isRedirect = status !== undefined && status >= 300 && status < 400;
    const afterTask = this.left.get(watched);
    if (afterTask?.isMovedByUser && isDocument(paused) && paused.frameId === watched.id) {
      // The page that the user leaves is watched to its end.
      if (status && !isRedirect && isOwnPage(request.url)) return afterTask.end();
      if (status === undefined || isRedirect)
        return session.send('Fetch.continueRequest', { requestId });
    }
    if (status === undefined && !responseErrorReason) {
      return this.decideRequest(watched, paused, session);
    }
    if (!isRedirect) this.mayRedirect.delete(requestId);
    if (!status || isRedirect) return session.send('Fetch.continueRequest', { requestId });
    if (!isDocument(paused) && isOwnPage(request.url)) {
      return this.restrictWorker(session, paused, status);
    }
    if (isDocument(paused)) await this.expectPage(watched, paused);
    await session.send('Fetch.continueRequest', { requestId });
  }

  private async decideRequest(
    watched: Watched,
    paused: Paused,
    session: CDPSession,
  ): Promise<void> {
    const { requestId, request, frameId, redirectedRequestId = '' } = paused;
    const partner = isDocument(paused) ? this.partnerOf(watched, paused) : undefined;
    const from = this.mayRedirect.get(redirectedRequestId) ?? wantedBy(watched, request, partner);
    const refusal = { requestId, errorReason: 'Aborted' } as const;
    const isFrame = frameId !== watched.id || watched.tab !== undefined;
    if (isFrame && partner && !isOwnPage(partner) && isOwnPage(request.url)) {
      this.note(`The frame ${request.url} was left out. Open it by itself if you need it.`);
      return session.send('Fetch.failRequest', refusal);
    }
    if (isDocument(paused)) this.mayRedirect.set(requestId, request.url);
    if (this.sites.mayLoad(request.url, from, partner !== undefined))
      return session.send('Fetch.continueRequest', { requestId });
    this.holdBack(request.url, from);
    await session.send('Fetch.failRequest', refusal);
  }

  /** Returns the page with which the requested one could exchange messages, if any. */
  private partnerOf(watched: Watched, { frameId }: Paused): string | undefined {
    if (frameId !== watched.id) return watched.page;
    return this.watched.get(watched.partner ?? '')?.page;
  }

  private holdBack(address: string, page: string): void {
    // Nobody asks about what pages want later.
    if (!this.hasTaskEnded) this.sites.holdBack(address, page);
  }

  /** Prepares for a page that has begun to come, in the tab itself or in one of its frames. */
  private async expectPage(watched: Watched, { frameId, request }: Paused): Promise<void> {
    if (frameId !== watched.id) {
      this.framed.set(frameId, request.url);
      return;
    }
    // The last page is still there, and could go elsewhere.
    if (isOwnPage(request.url)) watched.page = request.url;
    await watched.session.send('Fetch.enable', { patterns: patternsFor(request.url) });
  }

  /** Workers have requests that the tab isn't told of. */
  private async restrictWorker(session: CDPSession, paused: Paused, responseCode: number) {
    const { requestId, responseHeaders: given = [] } = paused;
    const header = { name: 'Content-Security-Policy', value: this.sites.strictPolicy };
    const responseHeaders = [...given, header];
    await session.send('Fetch.continueResponse', { requestId, responseCode, responseHeaders });
  }
}

function isDocument({ resourceType }: Paused): boolean {
  return resourceType === 'Document';
}

/** Returns the page that wants the request. A partner can send another page elsewhere, but can't read it. */
function wantedBy({ page, wanted }: Watched, { url }: Protocol.Network.Request, partner = page) {
  return isOwnPage(page) || wanted.has(url) ? page : partner;
}

/** Returns the id of the tab that has opened this one, if they can still reach each other. */
function openerOf({ openerId, canAccessOpener }: Protocol.Target.TargetInfo): string | undefined {
  return canAccessOpener ? openerId : undefined;
}

function patternsFor(page: string): Protocol.Fetch.RequestPattern[] {
  return isOwnPage(page) ? EVERYTHING : DOCUMENTS;
}
