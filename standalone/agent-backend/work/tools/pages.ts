import { setTimeout as sleep } from 'node:timers/promises';
import type {
  Browser,
  Dialog,
  ElementHandle,
  Page,
  SerializedAXNode,
  Target,
} from 'puppeteer-core';
import type { ChatRunRequest, RunBrowser } from '#api/backend.ts';
import { answersOn } from '#browsers/devtools.ts';
import type { Asker } from '../../runs/run.ts';
import type { Permissions } from '../permissions.ts';
import type { OutsideWords } from './outside-words.ts';
import {
  approvalToClick,
  approvalToConfirm,
  approvalToFill,
  approvalToOpen,
  type Effect,
  effectOf,
} from './page-approvals.ts';
import { createTool, type Label, type Tool } from './tool.ts';

const LOADING_LIMIT_MS = 30_000;
/** How long to wait for the effects of a click to start. */
const REACTION_MS = 300;
const SETTLING_LIMIT_MS = 5000;
/** Long enough for a busy computer: after a timeout, the browser would go on typing unnoticed. */
const TYPING_LIMIT_MS = 30_000;
const MOST_DIALOGS = 10;
/** Up to 40,000 characters each, and whole lines where possible. */
const PARTS_OF_TEXT = /.{1,40000}(?:\n|$)|.{40000}/gs;

type Driven = Pick<RunBrowser, 'port' | 'endpoint'>;

/**
 * The browser pages for a run's agents: views that the user can watch, and the user's own browsers.
 */
export class Browsers {
  private readonly views: RunBrowser[];
  private readonly own: Driven[];
  /** The index of the next browser to use, so that agents share them evenly. */
  private turn = 0;
  private readonly connected: Browser[] = [];
  /**
   * The original addresses of views that an agent has taken. The view may still be showing them.
   */
  private readonly taken = new Set<string>();

  constructor({ cdp_browsers = [], browser_port }: ChatRunRequest, pool: Driven[]) {
    this.own = [...pool, ...cdp_browsers.filter(({ isExternal }) => isExternal)];
    this.views = cdp_browsers.filter(({ isExternal }) => !isExternal);
    // This port also gives access to unused views.
    if (browser_port) this.views.push({ id: '', port: browser_port, isExternal: false });
  }

  get isOffered(): boolean {
    return this.own.length + this.views.length > 0;
  }

  /** Returns a page for one agent alone. */
  async take(): Promise<Page> {
    // Browsers that the user has connected come first.
    const page = (await this.openInOwn()) ?? (await this.takeView());
    if (page) return page;
    throw new Error('No browser is free. Work without one, or tell the user.');
  }

  private async openInOwn(): Promise<Page | null> {
    const first = this.turn++ % this.own.length;
    for (const own of [...this.own.slice(first), ...this.own.slice(0, first)]) {
      // Another program may be using the port by now, and may never answer.
      if (!(await answersOn(own.port))) continue;
      const browser = await this.connect(own);
      const page = await browser?.newPage().catch(() => null);
      if (page) return page;
    }
    return null;
  }

  private async takeView(): Promise<Page | null> {
    while (this.views[0]) {
      const { targetUrl } = this.views[0];
      const connecting = this.connect(this.views[0]);
      if (targetUrl) this.views.shift();
      const isFree = (address: string) =>
        targetUrl
          ? address === targetUrl
          : address.startsWith('about:blank#') && !this.taken.has(address);
      const browser = await connecting;
      const view = browser?.targets().find((one) => one.type() === 'page' && isFree(one.url()));
      if (view) this.taken.add(view.url());
      const page = await view?.page();
      if (page) return page;
      if (!targetUrl) this.views.shift();
    }
    return null;
  }

  private async connect({ port, endpoint }: Driven): Promise<Browser | null> {
    const { connect } = await import('puppeteer-core');
    const browserURL = endpoint ?? `http://127.0.0.1:${port}`;
    const browser = await connect({ browserURL, defaultViewport: null }).catch(() => null);
    if (browser) this.connected.push(browser);
    return browser;
  }

  /** Leaves the pages open for the user to see. */
  async leave(): Promise<void> {
    await Promise.all(this.connected.map((browser) => browser.disconnect()));
  }
}

const USABLE =
  /^(link|button|tab|checkbox|radio|switch|combobox|listbox|option|textbox|searchbox|slider|spinbutton|menuitem.*|treeitem|Date|DateTime|InputTime|ColorWell)$/;

interface PageUser {
  browsers: Browsers;
  permissions: Permissions;
  asker: Asker;
  words: OutsideWords;
}

export function pageTools({ browsers, permissions, asker, words }: PageUser): Record<string, Tool> {
  /** The tab in use. */
  let page: Page | null = null;
  /** The first tab, and those that were opened from the agent's tabs. */
  let tabs: Page[] = [];
  let dialogs: string[] = [];
  let refs = new Map<string, SerializedAXNode>();
  /** Resolves when the open dialog has been answered. Until then, nothing else works on its page. */
  let answering: Promise<void> | null = null;
  /** Whether the user has refused a question of a page since the agent last did something there. */
  let hasRefused = false;
  /** Replaces the next click if the user wasn't asked about it. */
  let clickUnasked: ((element: ElementHandle) => Promise<void>) | null = null;

  function enter(tab: Page): Page {
    tab.on('dialog', (dialog) => {
      answering = answer(dialog, tab.url()).finally(() => {
        answering = null;
      });
    });
    tabs.push(tab);
    page = tab;
    return tab;
  }

  async function answer(dialog: Dialog, address: string): Promise<void> {
    const message = dialog.message();
    const isQuestion = dialog.type() === 'confirm' || dialog.type() === 'prompt';
    // Some pages ask until they get what they want.
    const isAgreed =
      !isQuestion ||
      (!hasRefused &&
        (await permissions.obtain(approvalToConfirm(address, message), asker).then(
          () => true,
          () => false,
        )));
    if (!isAgreed) hasRefused = true;
    const reply = isAgreed ? 'OK' : 'Cancel, because the user refused it';
    const told = `The page said: "${message}". It was answered with ${reply}.`;
    dialogs = [...dialogs, told].slice(-MOST_DIALOGS);
    await (isAgreed ? dialog.accept(dialog.defaultValue()) : dialog.dismiss()).catch(() => {});
  }

  /** Ignores that an action has taken too long if the user had to answer a dialog. */
  async function unlessAnswering(action: Promise<unknown>): Promise<void> {
    hasRefused = false;
    await action.catch((error) => {
      if (!answering) throw error;
      return answering;
    });
  }

  /** Tabs can close themselves, and the user can close them. */
  function currentPage(): Page | null {
    tabs = tabs.filter((tab) => !tab.isClosed());
    if (page?.isClosed()) page = tabs.at(-1) ?? null;
    return page;
  }

  function openedPage(): Page {
    const open = currentPage();
    if (open) return open;
    throw new Error('No page is open. Use open_page.');
  }

  function isNewTab(one: Target): boolean {
    const known = new Set<Target | undefined>(tabs.map((tab) => tab.target()));
    return known.has(one.opener()) && !known.has(one);
  }

  async function enterNewTabs(): Promise<void> {
    const all = currentPage()?.browser().targets() ?? [];
    for (const opened of all.filter(isNewTab)) {
      // Views close new tabs, and open their pages themselves.
      const tab = await opened.page().catch(() => null);
      if (tab) enter(tab);
    }
  }

  async function read(part = 1): Promise<string> {
    const open = openedPage();
    await answering;
    const tree = await open.accessibility.snapshot({ includeIframes: true });
    refs = new Map();
    const text = tree ? describe(tree, refs) : '';
    const parts = text.match(PARTS_OF_TEXT) ?? [''];
    const shown = parts[part - 1];
    if (shown === undefined) throw new Error(`The page has only ${parts.length} parts.`);
    const lines = [
      `Title: ${await open.title()}`,
      `Address: ${open.url()}`,
      ...(tabs.length > 1 ? [`Tab: ${tabs.indexOf(open) + 1} of ${tabs.length}`] : []),
      ...dialogs,
      '',
      shown,
      ...(parts.length > 1
        ? [`… Part ${part} of ${parts.length}. read_page shows the others.`]
        : []),
    ];
    dialogs = [];
    return lines.join('\n');
  }

  async function readWhenSettled(): Promise<string> {
    await sleep(REACTION_MS);
    await enterNewTabs();
    const open = openedPage();
    // A new tab is empty until its page arrives.
    const hasArrived = () => document.readyState === 'complete' && location.href !== 'about:blank';
    await open
      .waitForFunction(hasArrived, { timeout: SETTLING_LIMIT_MS, polling: 100 })
      .catch(() => {});
    await open.waitForNetworkIdle({ idleTime: 300, timeout: SETTLING_LIMIT_MS }).catch(() => {});
    // The page can't be read while it is navigating.
    return read().catch(async () => {
      await sleep(REACTION_MS);
      return read();
    });
  }

  /** Clicks without the mouse, which would meet whatever is above the element. */
  async function press(element: ElementHandle): Promise<void> {
    await unlessAnswering(element.evaluate((one) => (one as HTMLElement).click()));
  }

  /** Opens a link like a click, but without the scripts of the page. */
  async function follow(link: ElementHandle): Promise<void> {
    const open = openedPage();
    const limit = { timeout: SETTLING_LIMIT_MS };
    const opening = Promise.any([
      open.waitForNavigation({ ...limit, waitUntil: 'domcontentloaded' }),
      open.browser().waitForTarget(isNewTab, limit),
    ]);
    await link.evaluate((one) => {
      const { href, target } = one as HTMLAnchorElement;
      Object.assign(document.createElement('a'), { href, target }).click();
    });
    // Some links only download something.
    await opening.catch(() => {});
  }

  async function elementOf(ref: string) {
    const element = await refs.get(ref)?.elementHandle();
    if (element) return element;
    throw new Error(`${ref} isn't on the page any more. Use read_page.`);
  }

  async function examine(ref: string): Promise<Effect> {
    const { name, role = '' } = refs.get(ref) ?? {};
    return effectOf(await elementOf(ref), { name: name || role, role });
  }

  const label = (method: string, input: string): Label => ({
    kit: 'Browser Toolkit',
    method,
    input,
  });
  const nameOf = (ref: string) => refs.get(ref)?.name || ref;

  return {
    open_page: createTool('open_page', {
      // The window uses this address to find the view that opens it.
      label: ({ url }) => label('visit page', webAddress(url)),
      approval: async ({ url }) => approvalToOpen(webAddress(url), words),
      async use({ url }) {
        const address = webAddress(url);
        words.open(address);
        const open = currentPage() ?? enter(await browsers.take());
        const opening = open.goto(address, {
          timeout: LOADING_LIMIT_MS,
          waitUntil: 'domcontentloaded',
        });
        await unlessAnswering(opening).catch((error: Error) => {
          throw new Error(`The page could not be opened: ${error.message}`);
        });
        return readWhenSettled();
      },
    }),
    read_page: createTool('read_page', {
      label: () => label('read page', page?.url() ?? ''),
      async use({ part, tab }) {
        if (tab) {
          page = tabs[tab - 1] ?? page;
          await openedPage().bringToFront();
        }
        return read(part);
      },
    }),
    click: createTool('click', {
      label: ({ ref }) => label('click', nameOf(ref)),
      async approval({ ref }) {
        const effect = await examine(ref);
        const approval = approvalToClick(effect);
        clickUnasked = null;
        if (!effect.isLink && !effect.isPreparing) return approval;
        // The page could make something else of the click: with its scripts, or by moving a button
        // of another site under the mouse.
        if (!permissions.isFree(approval)) clickUnasked = effect.isLink ? follow : press;
        return null;
      },
      async use({ ref }) {
        const element = await elementOf(ref);
        if (clickUnasked) await clickUnasked(element);
        else await unlessAnswering(element.click()).catch(() => press(element));
        return readWhenSettled();
      },
    }),
    type_text: createTool('type_text', {
      label: ({ ref, text }) => label('type', `${nameOf(ref)}: ${text}`),
      approval: async ({ ref, ...input }) => approvalToFill(await examine(ref), input, words),
      async use({ ref, text, submit }) {
        const element = await elementOf(ref);
        // An option can be chosen by its label or its value.
        const value = await element.evaluate((one, wanted) => {
          if (!(one instanceof HTMLSelectElement)) return wanted;
          const option = [...one.options].find(
            ({ label: shown, value: own }) => shown.trim() === wanted.trim() || own === wanted,
          );
          return option?.value ?? null;
        }, text);
        if (value === null) throw new Error(`"${text}" isn't one of the options.`);
        words.send(value);
        // Typed line breaks would send the form.
        const typingThreshold = /[\r\n]/.test(value) ? 0 : undefined;
        const field = element.asLocator().setTimeout(TYPING_LIMIT_MS);
        await unlessAnswering(field.fill(value, { typingThreshold }));
        if (submit) await unlessAnswering(element.press('Enter'));
        return readWhenSettled();
      },
    }),
  };
}

function webAddress(given: string): string {
  const isLocal = /^(localhost|127\.|\[::1\])/i.test(given);
  const address = /^[a-z][a-z\d+.-]*:(?!\d)/i.test(given)
    ? given
    : `${isLocal ? 'http' : 'https'}://${given}`;
  // Other addresses lead to the user's files, or into the browser itself.
  if (!URL.canParse(address) || !/^https?:/i.test(address)) {
    throw new Error(`${given} is no address of a web page.`);
  }
  return address;
}

/** Returns the page's text line by line, with a ref before every element that can be used. */
function describe(tree: SerializedAXNode, refs: Map<string, SerializedAXNode>): string {
  const lines: string[] = [];
  function add(node: SerializedAXNode, around = ''): void {
    const { role, name = '', children = [] } = node;
    if (USABLE.test(role)) {
      const ref = `e${refs.size + 1}`;
      refs.set(ref, node);
      lines.push(`[${ref}] ${role} "${name}"${stateOf(node)}`);
    } else if (role === 'heading') lines.push(`\n# ${name}`);
    // An element's name is often just its text, which would then appear twice.
    else if (name && !around.includes(name) && role !== 'RootWebArea') lines.push(name);
    for (const child of children) add(child, role === 'RootWebArea' ? '' : name || around);
  }
  add(tree);
  return lines.join('\n');
}

function stateOf({ value, checked, selected, disabled, required, url }: SerializedAXNode): string {
  const states = [
    value !== undefined && `= "${value}"`,
    checked !== undefined && (checked ? 'checked' : 'not checked'),
    selected && 'selected',
    disabled && 'disabled',
    required && 'required',
    url && `→ ${url}`,
  ];
  return states
    .filter(Boolean)
    .map((state) => ` ${state}`)
    .join('');
}
