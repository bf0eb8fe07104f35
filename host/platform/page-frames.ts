import { readFile } from 'node:fs/promises';
import type { CDPSession, Protocol } from 'puppeteer-core';
import { HOST_BINDING } from '#bridge/wire.ts';
import type { DrawnLayerHost, MenuLayout } from './drawn/contract.ts';
import { connectDrawnLayer, type DrawnLayerLink } from './drawn/host-side.ts';
import { REQUEST_BINDING } from './drawn/wire.ts';
import { isPageAddress, PAGE_ORIGIN } from './page-address.ts';

const LAYER_WORLD = 'quelix-layer';

export interface PageFile {
  body: Uint8Array;
  type: string;
}

interface PageFramesOptions {
  pageScript: string;
  /** `path` is the address's path with its query. */
  readPageFile(path: string): Promise<PageFile | null>;
  /** Text sent through the page script's binding by the page's own top frame. */
  onPageCall(text: string): void;
  /** The same from anywhere else; what is returned goes back to the sender. */
  refuseCall(text: string): string | null;
  onOutsideAddress(address: string): void;
  layerHost: DrawnLayerHost;
}

/** One of the worlds in which scripts of a frame run. */
interface World {
  /** That of the page's own scripts in the top frame: the only one that may call the host. */
  isPage: boolean;
  layer?: DrawnLayerLink;
}

/**
 * The page and the frames inside it: what each may load, who among them may call the host, and the
 * drawn layer of each.
 */
export class PageFrames {
  private mainFrameId = '';
  private pageContext = 0;
  private layerContext = 0;
  private menu: MenuLayout | undefined;
  private readonly layers = new Set<DrawnLayerLink>();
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
    for (const layer of this.layers) layer.setMenu(menu);
  }

  async start(): Promise<void> {
    const layerScript = await readFile(new URL('./drawn-layer.js', import.meta.url), 'utf8');
    const { targetInfo } = await this.session.send('Target.getTargetInfo');
    this.mainFrameId = targetInfo.targetId;
    await Promise.all([
      this.watch(this.session, layerScript),
      this.session.send('Runtime.addBinding', { name: HOST_BINDING }),
      this.session.send('Page.addScriptToEvaluateOnNewDocument', {
        source: `if (self === top) { ${this.options.pageScript} }`,
      }),
    ]);
  }

  /** Evaluates in the page's own world, or in that of its drawn layer. */
  async evaluate(
    expression: string,
    {
      world = 'page',
      userGesture = false,
    }: { world?: 'page' | 'layer'; userGesture?: boolean } = {},
  ): Promise<Protocol.Runtime.RemoteObject> {
    const contextId = world === 'page' ? this.pageContext : this.layerContext;
    return evaluateIn(this.session, contextId, expression, { userGesture });
  }

  /** The path on disk of a File that an expression gives. */
  async pathOfFile(expression: string, world: 'page' | 'layer'): Promise<string> {
    const file = await evaluateIn(
      this.session,
      world === 'page' ? this.pageContext : this.layerContext,
      expression,
      { byValue: false },
    );
    if (!file.objectId) throw new Error('Not a file');
    const { path } = await this.session.send('DOM.getFileInfo', { objectId: file.objectId });
    await this.session.send('Runtime.releaseObject', { objectId: file.objectId });
    return path;
  }

  /** Frames of other origins live in sessions of their own; each is watched like the first. */
  private async watch(session: CDPSession, layerScript: string): Promise<void> {
    const worlds = new Map<number, World>();

    const forget = (contextId: number) => {
      const layer = worlds.get(contextId)?.layer;
      if (layer) this.layers.delete(layer);
      worlds.delete(contextId);
    };
    session.on('Runtime.executionContextCreated', ({ context }) => {
      const { frameId, isDefault } = context.auxData ?? {};
      const isTop = session === this.session && frameId === this.mainFrameId;
      const isPage = isTop && isDefault === true && context.origin === PAGE_ORIGIN;
      const world: World = { isPage };
      worlds.set(context.id, world);
      if (isPage) this.pageContext = context.id;
      if (context.name !== LAYER_WORLD) return;

      const evaluate = async (expression: string) =>
        (await evaluateIn(session, context.id, expression)).value;
      world.layer = connectDrawnLayer({ evaluate }, this.options.layerHost);
      this.layers.add(world.layer);
      if (this.menu) world.layer.setMenu(this.menu);
      if (!isTop) return;
      this.layerContext = context.id;
      this.pageLayer = world.layer;
    });
    session.on('Runtime.executionContextDestroyed', (event) => forget(event.executionContextId));
    session.on('Runtime.executionContextsCleared', () => [...worlds.keys()].forEach(forget));

    session.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
      const world = worlds.get(executionContextId);
      if (name === REQUEST_BINDING) return world?.layer?.receive(payload);
      if (world?.isPage) return this.options.onPageCall(payload);
      const refusal = this.options.refuseCall(payload);
      if (refusal) ignoreGone(evaluateIn(session, executionContextId, refusal));
    });
    session.on('Fetch.requestPaused', (request) => ignoreGone(this.answer(session, request)));
    session.on('sessionattached', (child: CDPSession) => {
      ignoreGone(
        this.watch(child, layerScript).then(() => child.send('Runtime.runIfWaitingForDebugger')),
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
      session.send('Fetch.enable', {
        patterns: [
          { urlPattern: `${PAGE_ORIGIN}/*` },
          { urlPattern: '*', resourceType: 'Document' },
        ],
      }),
      session.send('Target.setAutoAttach', {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
      }),
    ]);
  }

  private async answer(
    session: CDPSession,
    { requestId, request, frameId }: Protocol.Fetch.RequestPausedEvent,
  ): Promise<void> {
    if (!isPageAddress(request.url)) {
      await session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
      if (frameId === this.mainFrameId) this.options.onOutsideAddress(request.url);
      return;
    }
    const file = await this.options.readPageFile(request.url.slice(PAGE_ORIGIN.length));
    await session.send('Fetch.fulfillRequest', {
      requestId,
      responseCode: file ? 200 : 404,
      responseHeaders: [
        { name: 'Content-Type', value: file?.type ?? 'text/plain' },
        { name: 'Cache-Control', value: 'no-store' },
      ],
      body: file ? Buffer.from(file.body).toString('base64') : '',
    });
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

/** A frame may go away while it is being answered; there is nobody left to tell then. */
function ignoreGone(work: Promise<unknown>): void {
  work.catch(() => {});
}
