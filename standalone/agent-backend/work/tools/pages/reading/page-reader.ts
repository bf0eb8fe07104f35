import { randomUUID } from 'node:crypto';
import { setTimeout as sleep } from 'node:timers/promises';
import type { ElementHandle, Page } from 'puppeteer-core';
import type { OutsideWords } from '../../../said/outside-words.ts';
import type { SessionPages } from '../../browsers/left-tabs.ts';
import type { LongTexts } from '../../long-results.ts';
import { shortLine } from '../../shorten.ts';
import { withoutScripts } from '../asking/effect-of-step.ts';
import { keepPdf } from '../tabs/pdf-in-tab.ts';
import type { PageTabs } from '../tabs/tabs.ts';
import { notePhase, untilQuiet, untilSettled } from '../waiting/until-loaded.ts';
import { unlessDone } from '../waiting/until-still.ts';
import { addedText, changesAround, goneText, newLines } from './changes-on-page.ts';
import { PageRefs } from './element-refs.ts';
import type { PageNode } from './page-node.ts';
import { describePage } from './page-text.ts';
import { readTree } from './page-tree.ts';
import { canScrollOn, scrollOn } from './scrolling.ts';
import { nameToShow } from './struck-and-raised.ts';

/** How long to wait for the effects of a click to start. */
const REACTION_MS = 300;
/** How long a page is taken to be as it was. */
const KNOWN_MS = 200;
const SCROLLING_LIMIT_MS = 10_000;
/** How often a page is loaded again because the user has allowed more. */
const MOST_LOADED = 5;
const PART_LENGTH = 10_000;
/** Up to 10,000 characters each, and whole lines where possible. */
const PARTS_OF_TEXT = /.{1,10000}(?:\n|$)|.{10000}/gs;

/** Something on a page that can be used. */
export interface Found {
  node: PageNode;
  /** As the browser knows it, without the page's scripts. */
  element: ElementHandle;
  /** The whole page. */
  tree: PageNode;
}

type Load = () => Promise<void>;

interface Used {
  /** The ref of what the agent has just used. */
  used?: string;
  /** Whether it reads the page again before it decides anything. */
  isFollowed?: boolean;
  /** Whether the agent has been told what that changed. */
  isTold?: boolean;
  /** Returns what was marked before if that is marked now instead. */
  findLastMarked?: () => Promise<string | null>;
}

/** What an agent has read of its pages, and finds there again. */
export class PageReader {
  private readonly refs = new Map<Page, PageRefs>();
  private lastLook: { open: Page; at: number; tree: PageNode | null } | null = null;
  private lastRead = { place: '', head: '', text: '' };
  /** What the agent has used since it was last shown what is around that. */
  private unshown = '';
  /** What came while scrolling and was too long to be shown at once. */
  private unread = '';
  /** The file with the text of the page in use if that is long. */
  private file = '';
  private readonly fileName = `page-${randomUUID().slice(0, 8)}.txt`;

  constructor(
    private readonly tabs: PageTabs,
    private readonly outsideWords: OutsideWords,
    private readonly longTexts: LongTexts,
    private readonly session: SessionPages,
    /** What the agent reads at each field for files. */
    private readonly aboutFiles: string,
  ) {}

  /**
   * Returns a part of the page. After an action on it, only what is near and what is new, and only what is new if
   * more actions follow.
   */
  async read({
    part = 1,
    used,
    isFollowed,
    isTold,
    findLastMarked,
  }: Used & { part?: number } = {}): Promise<string> {
    const { tabs } = this;
    await tabs.resume();
    const open = tabs.opened();
    const text = await this.readText();
    const parts = partsOf(text);
    const isKnown = placeOf(open) === this.lastRead.place;
    // The page may have grown since.
    const lastKnown = isKnown ? partsOf(this.lastRead.text).length : parts.length;
    if (part === lastKnown + 1) return this.readOn(text);
    if (parts[part - 1] === undefined) throw new Error(`The page has only ${parts.length} parts.`);
    const isLong = parts.length > 1;
    await this.keepIfLong(text);
    const isSame = used && isKnown;
    const { lastRead } = this;
    const head = await this.headOf(open);
    const added = () => addedText(lastRead.text, text).replace(/^\n/gm, '').trimEnd();
    const news = isSame && isFollowed ? added() : null;
    const isNothingNew = news === '' || text === lastRead.text;
    if (isSame && !isTold && isNothingNew && head === lastRead.head && tabs.notes.length === 0) {
      const last = await findLastMarked?.();
      const marked = typeof last === 'string' && sayMarked(this.nameOf(used), last);
      tabs.note(goneText(lastRead.text, text) || marked || 'No change can be seen on the page.');
    }
    if (news !== null && news.length <= PART_LENGTH) {
      const lines = [...(head === lastRead.head ? [] : [head]), ...tabs.notes, news];
      tabs.forgetNotes();
      this.lastRead = { place: placeOf(open), head, text };
      this.unshown = used ?? '';
      return lines.filter(Boolean).join('\n');
    }
    const changes = isSame ? changesAround(used, text, lastRead.text) : null;
    const lines = [head, ...tabs.notes, '', changes ?? parts[part - 1]];
    if (isLong && !changes) {
      lines.push(`… Part ${part} of ${parts.length}. read_page shows the others;`);
      lines.push(`search_files searches all of them: path ${this.file}`);
    }
    this.unread = '';
    this.unshown = '';
    const isEndShown = changes ? changes === text : part === parts.length;
    if (isEndShown && (await canScrollOn(open))) lines.push(hintToScroll(text));
    tabs.forgetNotes();
    this.lastRead = { place: placeOf(open), head, text };
    return lines.join('\n');
  }

  /** Returns the page if the agent was only told what is new, and expected to read more later. */
  async readRest(): Promise<string> {
    const { unshown: used, tabs } = this;
    if (!used || tabs.dialogs.isAnswering) return '';
    return this.readNow({ used, isTold: true }).catch(() => '');
  }

  /** `load` is given if the agent has just opened the page by its address, and does it again. */
  async readWhenSettled({ load, ...used }: Used & { load?: Load }): Promise<string> {
    const { tabs } = this;
    const acted = tabs.opened();
    const isDone = await unlessDone(acted, sleep(REACTION_MS));
    await tabs.enterNew();
    const open = tabs.opened();
    if (!isDone || open !== acted) await unlessDone(open, untilSettled(open));
    await this.loadHeldBack(open, load);
    await tabs.downloads.arrived();
    const pdf = await keepPdf(open, this.longTexts.folder).catch(() => null);
    if (pdf) tabs.note(`The page is a PDF. read_file shows it with path ${pdf}`);
    notePhase(open, 'leaves it alone');
    // The page can't be read while it is navigating.
    return this.read(used).catch(async () => {
      await sleep(REACTION_MS);
      return this.read(used);
    });
  }

  /** Whatever the user allows may load more. */
  private async loadHeldBack(open: Page, load?: Load): Promise<void> {
    const { tabs } = this;
    for (let loaded = 0; tabs.ownPages.hasHeldBack; loaded++) {
      const { sites, isAllowed } = await tabs.ownPages.ask();
      if (!isAllowed)
        return tabs.note(`The page may load nothing from ${sites}: the user refused it.`);
      // Some pages have other addresses each time.
      if (!load || loaded === MOST_LOADED)
        return tabs.note(
          `The page may load from ${sites} from now on. Open it again if you need that.`,
        );
      await load();
      await untilQuiet(open);
    }
  }

  /** The page may have changed since the model read it. */
  async find(ref: string): Promise<Found> {
    const { tabs, lastLook } = this;
    await tabs.resume();
    const open = tabs.opened();
    // Large pages take long, and most were read a moment ago.
    const isKnown = lastLook?.open === open && performance.now() - lastLook.at < KNOWN_MS;
    const known = isKnown && (await this.locate(open, ref));
    if (known && (await known.element.evaluate(({ isConnected }) => isConnected))) return known;
    await this.look();
    const found = await this.locate(open, ref);
    if (found) return found;
    const tab = tabs.numberOf((one) => this.refs.get(one)?.find(ref));
    if (tab && tab !== tabs.numberOf((one) => one === open)) {
      throw new Error(`${ref} is in tab ${tab}. Use read_page.`);
    }
    throw await this.failure(`${ref} isn't on the page, or is something else now.`);
  }

  /** The agent relied on what it has read earlier. So it gets the page as it is now with the error. */
  async failure(reason: string): Promise<Error> {
    return new Error(`${reason} ${await this.readNow()}`);
  }

  private async readNow(how?: Used): Promise<string> {
    const page = await this.read(how);
    this.outsideWords.hear(page, this.tabs.current?.url());
    return `This is the page now:\n${page}`;
  }

  /** Also works before the agent has gone on in the tabs of the last task. */
  nameOf(ref: string): string {
    const { current } = this.tabs;
    const node = current && this.refs.get(current)?.find(ref);
    return (node && nameToShow(node)) || ref;
  }

  /** Returns what is on the page now, and the refs of all that can be used. */
  private async look() {
    const open = this.tabs.opened();
    await this.tabs.dialogs.untilAnswered();
    const tree = await readTree(open);
    const place = placeOf(open);
    const before = this.refs.get(open);
    const known = before?.place === place ? before : new PageRefs(place, this.session.refNumbers);
    this.refs.set(open, known);
    const now = tree ? known.update(tree) : new Map<PageNode, string>();
    this.session.keepRefNumbers();
    this.tabs.keep();
    this.lastLook = { open, at: performance.now(), tree };
    return { tree, refs: now };
  }

  private async locate(open: Page, ref: string): Promise<Found | null> {
    const node = this.refs.get(open)?.find(ref);
    const element = await node?.elementHandle().catch(() => null);
    const tree = this.lastLook?.tree;
    if (!node || !element || !tree) return null;
    return { node, element: await withoutScripts(element), tree };
  }

  private async readText(): Promise<string> {
    const { tree, refs } = await this.look();
    return tree ? describePage(tree, refs, this.aboutFiles) : '';
  }

  private async headOf(open: Page): Promise<string> {
    const { tabs } = this;
    const number = tabs.numberOf((one) => one === open);
    const tab = tabs.count > 1 ? `\nTab: ${number} of ${tabs.count}` : '';
    return `Title: ${await open.title()}\nAddress: ${open.url()}${tab}`;
  }

  /** Lets the agent search a long page, and remember its addresses. */
  private async keepIfLong(text: string): Promise<void> {
    if (partsOf(text).length === 1 || text === this.lastRead.text) return;
    this.file = await this.longTexts.save(text, this.fileName);
    this.outsideWords.hear(newLines(text, this.lastRead.text).join('\n'), this.tabs.current?.url());
  }

  /** Scrolls on, and returns what the page has shown since the agent read it. */
  private async readOn(text: string): Promise<string> {
    const { tabs } = this;
    const open = tabs.opened();
    const limit = performance.now() + SCROLLING_LIMIT_MS;
    const isSame = placeOf(open) === this.lastRead.place;
    let unread = isSame ? this.unread + addedText(this.lastRead.text, text) : '';
    let seen = text;
    let hasMore = true;
    notePhase(open, 'acts on it');
    while (hasMore && unread.length < PART_LENGTH && performance.now() < limit) {
      hasMore = await scrollOn(open);
      await untilQuiet(open);
      const now = await this.readText();
      unread += addedText(seen, now);
      seen = now;
    }
    notePhase(open, 'leaves it alone');
    await this.keepIfLong(seen);
    const [shown = '', ...rest] = partsOf(unread);
    this.unread = rest.join('');
    const head = await this.headOf(open);
    const lines = [head, ...tabs.notes, '', shown.trimEnd() || 'Nothing new has come.'];
    if (hasMore || this.unread) lines.push(hintToScroll(seen));
    tabs.forgetNotes();
    this.lastRead = { place: placeOf(open), head, text: seen };
    return lines.join('\n');
  }
}

function sayMarked(name: string, last: string): string {
  return `"${name}" is marked now. Before, it was ${last.trim() ? `"${shortLine(last)}"` : 'another one'}.`;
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
