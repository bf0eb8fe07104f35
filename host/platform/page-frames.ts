import { readFile } from 'node:fs/promises';
import type { CDPSession, Protocol } from 'puppeteer-core';
import { HOST_BINDING } from '#bridge/wire.ts';
import type { DrawnLayerHost, MenuLayout } from './drawn-over-page/contract.ts';
import { connectDrawnLayer, type DrawnLayerLink } from './drawn-over-page/host-side.ts';
import { REQUEST_BINDING } from './drawn-over-page/wire.ts';
import { ignoreGone } from './ignore-gone.ts';
import { PAGE_ORIGIN } from './page-address.ts';

const LAYER_WORLD = 'quelix-layer';

/**
 * A previewed report must reach nobody, but no policy of a document forbids calls. Nothing in the window
 * makes any.
 */
const WITHOUT_CALLS =
  'delete globalThis.RTCPeerConnection; delete globalThis.webkitRTCPeerConnection';

interface PageFramesOptions {
  mainFrameId: string;
  pageScript: string;
  /** Called for messages from the page's own top frame. */
  onPageCall(text: string, caller: Caller): void;
  /** Called for messages from anywhere else. */
  onForeignCall(text: string, caller: Caller): void;
  layerHost: DrawnLayerHost;
}

/**
 * Evaluates an expression only where the call came from: after a reload, the new page must not get
 * answers meant for the old one.
 */
export type Caller = (expression: string) => Promise<unknown>;

/** One of the JavaScript worlds in a frame. */
interface World {
  /** Whether the page's own scripts run here, in the top frame. Only they may call the host. */
  isPage: boolean;
  frameId: string;
  layer?: DrawnLayerLink;
  /** Fires when the frame's document is left. */
  left: AbortController;
}

/**
 * Keeps track of the page and its frames: which of them may call the host, and the drawn layer in
 * each.
 */
export class PageFrames {
  private pageContext = 0;
  private layerContext = 0;
  private menu: MenuLayout | undefined;
  /** By context id. */
  private readonly worlds = new Map<CDPSession, Map<number, World>>();
  /** The frames around those with sessions of their own. */
  private readonly outerFrames = new Map<string, string | undefined>();
  private pageLayer: DrawnLayerLink | undefined;

  constructor(
    private readonly session: CDPSession,
    private readonly options: PageFramesOptions,
  ) {}

  /** The drawn layer over the page. */
  get layer(): DrawnLayerLink {
    if (!this.pageLayer) throw new Error('The window shows no page yet');
    return this.pageLayer;
  }

  setMenu(menu: MenuLayout): void {
    this.menu = menu;
    for (const worlds of this.worlds.values()) {
      for (const { layer } of worlds.values()) layer?.setMenu(menu);
    }
  }

  async start(): Promise<void> {
    const layerScript = await readFile(new URL('./drawn-layer.js', import.meta.url), 'utf8');
    await Promise.all([
      this.watch(this.session, layerScript),
      this.session.send('Runtime.addBinding', { name: HOST_BINDING }),
      this.session.send('Page.addScriptToEvaluateOnNewDocument', {
        source: `if (self === top) { ${this.options.pageScript} }`,
      }),
    ]);
  }

  /**
   * Whether a frame may ask the user something: the page itself always, other documents once for each
   * click in them. The signal fires when the document is left.
   */
  async claimQuestion(frameId: string): Promise<AbortSignal | null> {
    const worlds = [...this.worlds.values()].flatMap((worlds) => [...worlds.values()]);
    const world = worlds.find((one) => one.frameId === frameId && one.layer);
    if (!world) return null;
    if (world.layer === this.pageLayer) return world.left.signal;
    // A PDF file's buttons are in a frame that Chromium puts into its document.
    const clickable = worlds.filter(
      (one) => one === world || this.outerFrames.get(one.frameId) === frameId,
    );
    const clicks = await Promise.all(clickable.map(({ layer }) => layer?.takeClick()));
    return clicks.includes(true) ? world.left.signal : null;
  }

  /** Evaluates in the page's own world or in its drawn layer's. */
  async evaluate(
    expression: string,
    {
      world = 'page',
      ...how
    }: { world?: 'page' | 'layer'; userGesture?: boolean; byValue?: boolean } = {},
  ): Promise<Protocol.Runtime.RemoteObject> {
    const contextId = world === 'page' ? this.pageContext : this.layerContext;
    return evaluateIn(this.session, contextId, expression, how);
  }

  /** Returns the path on disk of the `File` that an expression evaluates to. */
  async pathOfFile(expression: string, world: 'page' | 'layer'): Promise<string> {
    const file = await this.evaluate(expression, { world, byValue: false });
    if (!file.objectId) throw new Error('Not a file');
    const { path } = await this.session.send('DOM.getFileInfo', { objectId: file.objectId });
    await this.session.send('Runtime.releaseObject', { objectId: file.objectId });
    if (!path) throw new Error('The file is not on disk');
    return path;
  }

  /** Cross-origin frames have sessions of their own, which are watched like the first. */
  private async watch(
    session: CDPSession,
    layerScript: string,
    parent?: CDPSession,
  ): Promise<void> {
    const worlds = new Map<number, World>();
    this.worlds.set(session, worlds);
    const leave = (contextId: number) => {
      worlds.get(contextId)?.left.abort();
      worlds.delete(contextId);
    };
    const leaveAll = () => [...worlds.keys()].forEach(leave);
    parent?.on('sessiondetached', (child) => {
      if (child !== session) return;
      leaveAll();
      this.worlds.delete(session);
    });
    session.on('Runtime.executionContextCreated', ({ context }) => {
      const { frameId, isDefault } = context.auxData ?? {};
      const isTop = session === this.session && frameId === this.options.mainFrameId;
      const isPage = isTop && isDefault === true && context.origin === PAGE_ORIGIN;
      const world: World = { isPage, frameId, left: new AbortController() };
      worlds.set(context.id, world);
      if (isPage) this.pageContext = context.id;
      if (context.name !== LAYER_WORLD) return;

      const evaluate = async (expression: string) =>
        (await evaluateIn(session, context.id, expression)).value;
      world.layer = connectDrawnLayer({ evaluate }, this.options.layerHost);
      if (this.menu) world.layer.setMenu(this.menu);
      if (!isTop) return;
      this.layerContext = context.id;
      this.pageLayer = world.layer;
    });
    session.on('Runtime.executionContextDestroyed', ({ executionContextId }) =>
      leave(executionContextId),
    );
    session.on('Runtime.executionContextsCleared', leaveAll);

    session.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
      const world = worlds.get(executionContextId);
      if (name === REQUEST_BINDING) return world?.layer?.receive(payload);
      const caller: Caller = (expression) => evaluateIn(session, executionContextId, expression);
      if (world?.isPage) this.options.onPageCall(payload, caller);
      else this.options.onForeignCall(payload, caller);
    });
    session.on('Target.attachedToTarget', ({ targetInfo }) => {
      this.outerFrames.set(targetInfo.targetId, targetInfo.parentFrameId);
    });
    session.on('sessionattached', (child: CDPSession) => {
      ignoreGone(
        this.watch(child, layerScript, session).then(() =>
          child.send('Runtime.runIfWaitingForDebugger'),
        ),
      );
    });
    await Promise.all([
      session.send('Page.enable'),
      session.send('Runtime.enable'),
      session.send('Runtime.addBinding', {
        name: REQUEST_BINDING,
        executionContextName: LAYER_WORLD,
      }),
      session.send('Page.addScriptToEvaluateOnNewDocument', {
        source: layerScript,
        worldName: LAYER_WORLD,
        runImmediately: session !== this.session,
      }),
      session.send('Page.addScriptToEvaluateOnNewDocument', {
        source: WITHOUT_CALLS,
        runImmediately: session !== this.session,
      }),
      session.send('Target.setAutoAttach', {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
        // Workers don't matter here: they can't call the host, and their requests count as their
        // page's.
        filter: [{ type: 'iframe' }],
      }),
    ]);
  }
}

async function evaluateIn(
  session: CDPSession,
  contextId: number,
  expression: string,
  { byValue = true, userGesture = false } = {},
): Promise<Protocol.Runtime.RemoteObject> {
  const { result, exceptionDetails } = await session.send('Runtime.evaluate', {
    expression,
    contextId,
    userGesture,
    awaitPromise: true,
    returnByValue: byValue,
  });
  if (exceptionDetails) {
    throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
  }
  return result;
}
