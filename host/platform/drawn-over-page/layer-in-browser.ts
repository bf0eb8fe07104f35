/*
 * Starts a browser, bundles the layer's script and opens a page where that script runs in a world
 * of its own, connected to a host that records calls in `told`. A link is made for each context of
 * that world, and messages from the script find their link by the context's id. Listeners, binding
 * and script have to be in place before the page is opened, or its first document would start
 * without them.
 */
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';
import { type Browser, type CDPSession, launch, type Page } from 'puppeteer-core';
import { findBrowser } from '../find-browser.ts';
import { ignoreGone } from '../ignore-gone.ts';
import { PAGE_ORIGIN } from '../page-address.ts';
import { TEST_BROWSER_SWITCHES } from '../test-browser-switches.mjs';
import type { DrawnLayerHost, MenuLayout } from './contract.ts';
import {
  connectDrawnLayer,
  type DrawnLayerLink,
  fileOperations,
  runEditCommand,
} from './host-side.ts';
import { REQUEST_BINDING } from './wire.ts';

/**
 * The script, its binding and the filter on new contexts must agree on this name.
 */
const WORLD = 'layer';

/** The layer set up in a page as the host does it, with a record of its calls to the host. */
export interface LayerPage {
  page: Page;
  layer: DrawnLayerLink;
  /** For example ["chooseMenuItem", "new-project"]. */
  told: string[][];
}

export function startBrowser(switches: string[] = []): Promise<Browser> {
  // Chromium refuses to run as root with its sandbox, hence the extra switch for that user.
  return launch({
    executablePath: findBrowser(),
    pipe: true,
    args: [
      ...['--disable-quic', '--disable-background-networking', '--disable-component-update'],
      ...['--disable-sync', '--no-first-run'],
      ...TEST_BROWSER_SWITCHES,
      ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
      ...switches,
    ],
  });
}

export async function bundleLayer(): Promise<string> {
  const { outputFiles } = await build({
    entryPoints: [fileURLToPath(new URL('./page-side.ts', import.meta.url))],
    bundle: true,
    minify: true,
    write: false,
    format: 'iife',
    target: 'es2023',
  });
  // There is one entry point and nothing is written to disk, so the first output is the whole
  // script.
  return outputFiles[0]?.text ?? '';
}

/** Opens a page that is served `files` by path; "/" is the page itself. */
export async function openLayerPage(
  browser: Browser,
  script: string,
  files: Record<string, string>,
  {
    menu,
    platform = 'linux',
    onSurfaceInput = () => {},
  }: {
    menu: MenuLayout;
    platform?: NodeJS.Platform;
    onSurfaceInput?: DrawnLayerHost['onSurfaceInput'];
  },
): Promise<LayerPage> {
  const page = await browser.newPage();
  // From here on, a request waits until it is answered or aborted below. A path that isn't in
  // `files`, or another origin, is aborted.
  await page.setRequestInterception(true);
  page.on('request', (request) => {
    const { origin, pathname } = new URL(request.url());
    const body = origin === PAGE_ORIGIN ? files[pathname] : undefined;
    ignoreGone(
      body === undefined
        ? request.abort()
        : request.respond({ contentType: 'text/html; charset=utf-8', body }),
    );
  });

  const told: string[][] = [];
  // By context and not by page, because each frame has its own and a new document brings another.
  const links = new Map<number, DrawnLayerLink>();
  let top: DrawnLayerLink | undefined;
  const host: DrawnLayerHost = {
    ...fileOperations,
    platform,
    chooseMenuItem: (id) => told.push(['chooseMenuItem', id]),
    openLink: (address) => told.push(['openLink', address]),
    // The request may come from any frame, but it is passed to the layer of the top frame.
    toggleMenuBar: () => top?.toggleMenuBar(),
    onSurfaceInput,
    runEditCommand(command) {
      told.push(['runEditCommand', command]);
      // `session` is declared further down. That works because commands arrive only after it has
      // been set.
      ignoreGone(runEditCommand(session, command));
    },
  };

  const session = await page.createCDPSession();
  // The page's top frame has the same id.
  const { targetInfo } = await session.send('Target.getTargetInfo');
  // Has to listen before `Runtime.enable`, which also reports the contexts that exist already.
  session.on('Runtime.executionContextCreated', ({ context }) => {
    if (context.name !== WORLD) return;
    const link = connectDrawnLayer(
      { evaluate: (expression) => evaluate(session, context.id, expression) },
      host,
    );
    links.set(context.id, link);
    if (context.auxData?.frameId === targetInfo.targetId) top = link;
    // Until this call, the layer's menus and shortcuts are inactive in the frame.
    link.setMenu(menu);
  });
  session.on('Runtime.bindingCalled', ({ payload, executionContextId }) =>
    links.get(executionContextId)?.receive(payload),
  );
  await session.send('Page.enable');
  await session.send('Runtime.enable');
  // Bound by the world's name, so later frames get it too, while the page's own scripts don't see
  // it.
  await session.send('Runtime.addBinding', { name: REQUEST_BINDING, executionContextName: WORLD });
  await session.send('Page.addScriptToEvaluateOnNewDocument', { source: script, worldName: WORLD });
  await page.goto(`${PAGE_ORIGIN}/`);
  if (!top) throw new Error('The layer did not start');
  return { page, layer: top, told };
}

async function evaluate(session: CDPSession, contextId: number, expression: string) {
  // Waiting for the promise lets a call last until the user has answered a dialog. The result
  // comes back as a plain value, not as a reference to an object in the page.
  const { result, exceptionDetails } = await session.send('Runtime.evaluate', {
    expression,
    contextId,
    awaitPromise: true,
    returnByValue: true,
  });
  // Turns an exception in the page into a rejection here, so that a failing call fails the test.
  if (exceptionDetails) throw new Error(exceptionDetails.exception?.description);
  return result.value as unknown;
}
