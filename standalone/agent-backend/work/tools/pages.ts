import { randomUUID } from 'node:crypto';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Dialog, ElementHandle, Page, Target } from 'puppeteer-core';
import type { Asker, Run } from '../../runs/run.ts';
import type { Permissions } from '../permissions.ts';
import type { Browsers } from './browsers.ts';
import type { LongTexts } from './long-text.ts';
import type { OutsideWords } from './outside-words.ts';
import {
  approvalToClick,
  approvalToConfirm,
  approvalToFill,
  approvalToOpen,
  type Effect,
  effectOf,
  withoutScripts,
} from './page-approvals.ts';
import { checkText, choose, fill, watchForm } from './page-fields.ts';
import { keepPdf, watchDownloads } from './page-files.ts';
import { PageRefs } from './page-refs.ts';
import { canScrollOn, scrollOn } from './page-scroll.ts';
import { addedText, changesAround, describePage, newLines } from './page-text.ts';
import { type PageNode, readTree } from './page-tree.ts';
import { createTool, type Label, type Tool } from './tool.ts';

const LOADING_LIMIT_MS = 30_000;
/** How long to wait for the effects of a click to start. */
const REACTION_MS = 300;
/** How long a page is taken to be as it was. */
const KNOWN_MS = 200;
const SETTLING_LIMIT_MS = 5000;
const NO_FILES = "Files can't be given to pages here.";
const WATCHED = 'The user sees the browser and can use it.';
const TAKEN_OVER =
  'The user made you wait, and may have used the browser meanwhile. Go on from what is there now.';
const NOTHING_OPENED =
  'The link opened no page. The browser may have saved a file to its folder for downloads.';
const MOST_NOTES = 10;
const SCROLLING_LIMIT_MS = 10_000;
const PART_LENGTH = 10_000;
/** Up to 10,000 characters each, and whole lines where possible. */
const PARTS_OF_TEXT = /.{1,10000}(?:\n|$)|.{10000}/gs;

interface PageUser {
  run: Pick<Run, 'pauses'>;
  /** Whether the user can look at the agent's browser and take it over. */
  isWatched: boolean;
  browsers: Browsers;
  permissions: Permissions;
  asker: Asker;
  words: OutsideWords;
  longTexts: LongTexts;
}

export function pageTools({
  run,
  isWatched,
  browsers,
  permissions,
  asker,
  words,
  longTexts,
}: PageUser): Record<string, Tool> {
  const noFiles = `${NO_FILES} ${isWatched ? 'Ask the user to do it.' : 'The user can do it in their own browser.'}`;
  /** The tab in use. */
  let page: Page | null = null;
  /** The first tab, and those that were opened from the agent's tabs. */
  let tabs: Page[] = [];
  /** What has happened and the page doesn't show. */
  let notes: string[] = [];
  const refs = new Map<Page, PageRefs>();
  const refNumbers = { last: 0 };
  let lastLook: { open: Page; at: number } | null = null;
  let lastRead = { place: '', head: '', text: '' };
  /** What came while scrolling and was too long to be shown at once. */
  let unread = '';
  /** The file with the text of the page in use if that is long. */
  let file = '';
  const fileName = `page-${randomUUID().slice(0, 8)}.txt`;
  /** Resolves when the open dialog has been answered. Until then, nothing else works on its page. */
  let answering: Promise<void> | null = null;
  /** Whether the user has refused a question of a page since the agent last did something there. */
  let hasRefused = false;
  /** Those after which the agent has used a page. */
  let knownPauses = run.pauses;
  /** Replaces the next click if the user wasn't asked about it. */
  let clickUnasked: ((element: ElementHandle) => Promise<void>) | null = null;

  async function enter(tab: Page): Promise<Page> {
    if (!page) knownPauses = run.pauses;
    tab.on('dialog', (dialog) => {
      answering = answer(dialog, tab.url()).finally(() => {
        answering = null;
      });
    });
    tabs.push(tab);
    page = tab;
    // Some tabs close again at once.
    await watchDownloads(tab, note).catch(() => {});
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
    note(`The page said: "${message}". It was answered with ${reply}.`);
    await (isAgreed ? dialog.accept(dialog.defaultValue()) : dialog.dismiss()).catch(() => {});
  }

  function note(told: string): void {
    notes = [...notes, told].slice(-MOST_NOTES);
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
    if (run.pauses > knownPauses) note(TAKEN_OVER);
    knownPauses = run.pauses;
    const open = currentPage();
    if (open) return open;
    throw failure('No page is open. Use open_page.');
  }

  /** The notes may say why something is missing. */
  function failure(reason: string): Error {
    return new Error([...notes, reason].join('\n'));
  }

  function isNewTab(one: Target): boolean {
    const known = new Set<Target | undefined>(tabs.map((tab) => tab.target()));
    return known.has(one.opener()) && !known.has(one);
  }

  async function enterNewTabs(): Promise<void> {
    const all = currentPage()?.browser().targets() ?? [];
    for (const opened of all.filter(isNewTab)) {
      const tab = await opened.page().catch(() => null);
      if (tab) await enter(tab);
    }
  }

  /** Returns what is on the page now, and the refs of all that can be used. */
  async function look() {
    const open = openedPage();
    await answering;
    const tree = await readTree(open);
    const place = placeOf(open);
    const before = refs.get(open);
    const known = before?.place === place ? before : new PageRefs(place, refNumbers);
    refs.set(open, known);
    const now = tree ? known.update(tree) : new Map<PageNode, string>();
    lastLook = { open, at: performance.now() };
    return { tree, refs: now };
  }

  async function readText(): Promise<string> {
    const { tree, refs: now } = await look();
    return tree ? describePage(tree, now) : '';
  }

  async function headOf(open: Page): Promise<string> {
    const tab = tabs.length > 1 ? `\nTab: ${tabs.indexOf(open) + 1} of ${tabs.length}` : '';
    return `Title: ${await open.title()}\nAddress: ${open.url()}${tab}`;
  }

  /** Lets the agent search a long page, and remember its addresses. */
  async function keepIfLong(text: string): Promise<void> {
    if (partsOf(text).length === 1 || text === lastRead.text) return;
    file = await longTexts.save(text, fileName);
    words.hear(newLines(text, lastRead.text).join('\n'));
  }

  /** Scrolls on, and returns what the page has shown since the agent read it. */
  async function readOn(text: string): Promise<string> {
    const open = openedPage();
    const limit = performance.now() + SCROLLING_LIMIT_MS;
    const isSame = placeOf(open) === lastRead.place;
    unread = isSame ? unread + addedText(lastRead.text, text) : '';
    let seen = text;
    let hasMore = true;
    while (hasMore && unread.length < PART_LENGTH && performance.now() < limit) {
      hasMore = await scrollOn(open);
      await waitUntilQuiet(open);
      const now = await readText();
      unread += addedText(seen, now);
      seen = now;
    }
    await keepIfLong(seen);
    const [shown = '', ...rest] = partsOf(unread);
    unread = rest.join('');
    const head = await headOf(open);
    const lines = [head, ...notes, '', shown.trimEnd() || 'Nothing new has come.'];
    if (hasMore || unread) lines.push(hintToScroll(seen));
    notes = [];
    lastRead = { place: placeOf(open), head, text: seen };
    return lines.join('\n');
  }

  /** Returns a part of the page. After an action on it, only what is near and what is new. */
  async function read({ part = 1, used }: { part?: number; used?: string } = {}): Promise<string> {
    const open = openedPage();
    const text = await readText();
    const parts = partsOf(text);
    const isKnown = placeOf(open) === lastRead.place;
    // The page may have grown since.
    const lastKnown = isKnown ? partsOf(lastRead.text).length : parts.length;
    if (part === lastKnown + 1) return readOn(text);
    if (parts[part - 1] === undefined) throw new Error(`The page has only ${parts.length} parts.`);
    const isLong = parts.length > 1;
    await keepIfLong(text);
    const isSame = used && isKnown;
    const changes = isSame ? changesAround(used, text, lastRead.text) : null;
    const head = await headOf(open);
    if (isSame && notes.length === 0 && head === lastRead.head && text === lastRead.text) {
      note('No change can be seen on the page.');
    }
    const lines = [head, ...notes, '', changes ?? parts[part - 1]];
    if (isLong && !changes) {
      lines.push(`… Part ${part} of ${parts.length}. read_page shows the others;`);
      lines.push(`search_files searches all of them: path ${file}`);
    }
    unread = '';
    const isEndShown = changes ? changes === text : part === parts.length;
    if (isEndShown && (await canScrollOn(open))) lines.push(hintToScroll(text));
    notes = [];
    lastRead = { place: placeOf(open), head, text };
    return lines.join('\n');
  }

  async function readWhenSettled(used?: string): Promise<string> {
    await sleep(REACTION_MS);
    await enterNewTabs();
    const open = openedPage();
    // A new tab is empty until its page arrives.
    const hasArrived = () => document.readyState === 'complete' && location.href !== 'about:blank';
    await open
      .waitForFunction(hasArrived, { timeout: SETTLING_LIMIT_MS, polling: 100 })
      .catch(() => {});
    await waitUntilQuiet(open);
    const pdf = await keepPdf(open, longTexts.folder).catch(() => null);
    if (pdf) note(`The page is a PDF. read_file shows it with path ${pdf}`);
    // The page can't be read while it is navigating.
    return read({ used }).catch(async () => {
      await sleep(REACTION_MS);
      return read({ used });
    });
  }

  /** Clicks without the mouse, which would meet whatever is above the element. */
  async function press(element: ElementHandle): Promise<void> {
    const pressing = element.evaluate((one) => (one as HTMLElement).click());
    await unlessAnswering(pressing).catch((error: Error) => {
      // The click has already closed or left the page.
      if (!/context was destroyed|target closed|session closed/i.test(error.message)) throw error;
    });
  }

  async function clickWithMouse(element: ElementHandle): Promise<void> {
    if (await isCovered(element)) await press(element);
    else await unlessAnswering(element.click()).catch(() => press(element));
  }

  /** Returns the page after an action, with what the browser otherwise only shows to the user. */
  async function watching(element: ElementHandle, ref: string, act: () => Promise<void>) {
    const session = await openedPage().createCDPSession();
    session.on('Page.fileChooserOpened', () => note(noFiles));
    await session.send('Page.enable');
    await session.send('Page.setInterceptFileChooserDialog', { enabled: true });
    const findRefused = await watchForm(element);
    try {
      await act();
      for (const refused of await findRefused()) note(`The page doesn't accept ${refused}`);
      return await readWhenSettled(ref);
    } finally {
      await session.detach().catch(() => {});
    }
  }

  /** Opens a link like a click, but without the scripts of the page. */
  async function follow(link: ElementHandle): Promise<void> {
    const open = openedPage();
    const limit = { timeout: SETTLING_LIMIT_MS };
    const opening = Promise.any([
      open.waitForNavigation({ ...limit, waitUntil: 'domcontentloaded' }),
      open.browser().waitForTarget(isNewTab, limit),
    ]);
    const before = notes;
    await link.evaluate((one) => {
      const { href, target, download } = one as HTMLAnchorElement;
      const saves = one.hasAttribute('download') && { download };
      Object.assign(document.createElement('a'), { href, target, ...saves }).click();
    });
    // Some links only download something. If they do it in a tab of their own, nobody tells.
    await opening.catch(() => {
      if (notes === before) note(NOTHING_OPENED);
    });
  }

  async function locate(open: Page, ref: string) {
    const node = refs.get(open)?.find(ref);
    const element = await node?.elementHandle().catch(() => null);
    return node && element ? { node, element: await withoutScripts(element) } : null;
  }

  /** The page may have changed since the model read it. */
  async function find(ref: string) {
    const open = openedPage();
    // Large pages take long, and most were read a moment ago.
    const isKnown = lastLook?.open === open && performance.now() - lastLook.at < KNOWN_MS;
    const known = isKnown && (await locate(open, ref));
    if (known && (await known.element.evaluate(({ isConnected }) => isConnected))) return known;
    await look();
    const found = await locate(open, ref);
    if (found) return found;
    const tab = tabs.findIndex((one) => refs.get(one)?.find(ref)) + 1;
    if (tab && tabs[tab - 1] !== open) throw new Error(`${ref} is in tab ${tab}. Use read_page.`);
    throw failure(`${ref} isn't on the page, or is something else now. Use read_page.`);
  }

  async function findToClick(ref: string) {
    const found = await find(ref);
    const { options, use, disabled } = found.node;
    if (options) throw new Error('Choose from a list with type_text.');
    if (use === 'upload') throw new Error(noFiles);
    if (disabled) throw new Error(`${nameOf(ref)} is disabled.`);
    return found;
  }

  async function findToFill(ref: string, text: string) {
    const found = await find(ref);
    const { options, use } = found.node;
    if (use === 'upload') throw new Error(noFiles);
    if (!options) await checkText(found.element, text);
    return found;
  }

  async function examine({ node, element }: Awaited<ReturnType<typeof find>>): Promise<Effect> {
    const { name, use = '' } = node;
    return effectOf(element, { name: name || use, role: use });
  }

  const label = (method: string, input: string): Label => ({
    kit: 'Browser Toolkit',
    method,
    input,
  });
  const nameOf = (ref: string) => refs.get(openedPage())?.find(ref)?.name || ref;

  const tools = {
    open_page: createTool('open_page', {
      needsEarlier: true,
      // The window uses this address to find the view that opens it.
      label: ({ url }) => label('visit page', webAddress(url)),
      approval: async ({ url }) => approvalToOpen(webAddress(url), words),
      async use({ url }) {
        const address = webAddress(url);
        words.open(address);
        const open = currentPage() ?? (await enter(await browsers.take()));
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
          if (!tabs[tab - 1]) throw new Error(`There is no tab ${tab}, only ${tabs.length}.`);
          page = tabs[tab - 1] ?? null;
          await openedPage().bringToFront();
        }
        return read({ part });
      },
    }),
    click: createTool('click', {
      needsEarlier: true,
      label: ({ ref }) => label('click', nameOf(ref)),
      async approval({ ref }) {
        const effect = await examine(await findToClick(ref));
        const approval = approvalToClick(effect);
        clickUnasked = null;
        if (!effect.isLink && !effect.isPreparing) return approval;
        // The page could make something else of the click: with its scripts, or by moving a button
        // of another site under the mouse.
        if (!permissions.isFree(approval)) clickUnasked = effect.isLink ? follow : press;
        return null;
      },
      // Buttons send, order and delete.
      isFinal: async ({ ref }) => (await find(ref)).node.use === 'button',
      async use({ ref }) {
        const { node, element } = await findToClick(ref);
        const text = await watching(element, ref, () => (clickUnasked ?? clickWithMouse)(element));
        // A section is opened to be read.
        return node.use === 'section' ? { text, hasNews: true } : text;
      },
    }),
    type_text: createTool('type_text', {
      needsEarlier: true,
      label: ({ ref, text }) => label('type', `${nameOf(ref)}: ${text}`),
      async approval({ ref, ...input }) {
        return approvalToFill(await examine(await findToFill(ref, input.text)), input, words);
      },
      isFinal: async ({ submit }) => submit === true,
      async use({ ref, text, submit }) {
        const { node, element } = await findToFill(ref, text);
        words.send(text);
        return watching(element, ref, async () => {
          if (node.options) await unlessAnswering(choose(node, text, clickWithMouse));
          else await unlessAnswering(fill(element, text));
          if (submit) await unlessAnswering(element.press('Enter'));
        });
      },
    }),
  };
  if (isWatched) tools.open_page.description += ` ${WATCHED}`;
  return tools;
}

/** Some pages go on to another without loading it, and show it in the same elements. */
function placeOf(open: Page): string {
  return open.url().replace(/#(?![!/]).*|\?[^#]*/g, '');
}

function partsOf(text: string): string[] {
  return text.match(PARTS_OF_TEXT) ?? [''];
}

function hintToScroll(text: string): string {
  return `… More may load as one scrolls: read_page with part ${partsOf(text).length + 1} scrolls on.`;
}

/** Waits until the page loads nothing more. Some pages never stop. */
async function waitUntilQuiet(open: Page): Promise<void> {
  await open.waitForNetworkIdle({ idleTime: 300, timeout: SETTLING_LIMIT_MS }).catch(() => {});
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

/** Whether a mouse would meet something else there, such as a banner. */
function isCovered(element: ElementHandle): Promise<boolean> {
  return element.evaluate((one) => {
    one.scrollIntoView({ block: 'center', inline: 'center', behavior: 'instant' });
    const box = [...one.getClientRects()].find(({ width, height }) => width * height >= 1);
    if (!box) return true;
    const root = one.getRootNode() as Document | ShadowRoot;
    const met = root.elementFromPoint(box.x + box.width / 2, box.y + box.height / 2);
    return !one.contains(met) && met?.closest('label')?.control !== one;
  });
}
