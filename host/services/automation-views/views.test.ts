import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Rectangle } from '#bridge/records.ts';
import { findFolders } from '#host/folders.ts';
import type {
  AutomationBrowser,
  AutomationView,
  AutomationViewEvents,
} from '#host/platform/index.ts';
import { createAutomationViews } from './views.ts';

const SITE = 'https://shop.example/';
const PLACE = { x: 10, y: 20, width: 300, height: 200 };
const HOUR = 60 * 60_000;
const start = (id: string) => `about:blank#quelix-browser-toolkit-${id}`;

/** A fake page of the agents' browser. */
class FakePage implements AutomationView {
  place: Rectangle | null = null;
  isOpen = true;
  hasAgent = false;
  readonly id: string;
  private current: string;
  private readonly events: AutomationViewEvents;

  constructor(address: string, events: AutomationViewEvents) {
    this.id = address.slice(-1);
    this.current = address;
    this.events = events;
  }
  go(address: string) {
    this.current = address;
    this.events.onNavigated(address);
  }
  end() {
    this.isOpen = false;
    this.events.onGone();
  }
  address = () => this.current;
  targetIds = () => [`page ${this.id}`];
  isAtWork = () => this.hasAgent;
  async show(place: Rectangle) {
    this.place = place;
  }
  async move(place: Rectangle) {
    if (this.place) this.place = place;
  }
  async hide() {
    this.place = null;
  }
  async capture({ quality }: { quality: number }) {
    return new TextEncoder().encode(`q${quality}`);
  }
  async close() {
    this.isOpen = false;
  }
}

let opened: FakePage[];
let told: unknown[][];
let canOpen: boolean;
/** How often the whole browser was ended. */
let ends: number;
let views: ReturnType<typeof createAutomationViews>;

/** The page that currently belongs to the view. */
function page(id: string): FakePage {
  const found = opened.findLast((one) => one.isOpen && one.id === id);
  if (!found) throw new Error(`View ${id} is not open`);
  return found;
}

beforeEach(async () => {
  vi.useFakeTimers();
  opened = [];
  told = [];
  canOpen = true;
  ends = 0;
  const browser: AutomationBrowser = {
    port: 9222,
    async openView(address, events) {
      if (!canOpen) throw new Error('No browser');
      const made = new FakePage(address, events);
      opened.push(made);
      return made;
    },
    hasAgents: () => opened.some(({ isOpen, hasAgent }) => isOpen && hasAgent),
    async end() {
      ends += 1;
      for (const one of opened) if (one.isOpen) one.end();
    },
    async close() {},
  };
  const folders = findFolders({ platform: 'linux', env: {}, home: '/home/a' });
  const log = { info() {}, warn() {}, error() {} };
  const notify = (...notice: unknown[]) => void told.push(notice);
  views = createAutomationViews({ folders, log, notify }, browser);
  await views.openAll();
});
afterEach(() => vi.useRealTimers());

const show = (id: string) => views.operations['show-webview']?.(id);
const setSize = (place: Rectangle) => views.operations['set-size']?.(place);
const hideAll = () => views.operations['hide-all-webview']?.();
const capture = (id: string) => views.operations['capture-webview']?.(id);
const destroy = (id: string) => views.operations['webview-destroy']?.(id);
async function offered() {
  const answer = await views.operations['describe-embedded-browsers']?.();
  expect(answer?.targetAvailable).toBe(answer?.targets.length !== 0);
  return answer?.targets.map(({ webContentsId }) => webContentsId);
}

test('a view is visible from when an agent first uses it until all views are hidden', async () => {
  setSize(PLACE);
  expect(await show('2')).toEqual({ success: true });
  expect(page('2').place).toBeNull();

  page('2').go(SITE);
  expect(page('2').place).toEqual(PLACE);
  setSize({ ...PLACE, y: 50, height: 40 });
  expect(page('2').place).toEqual({ ...PLACE, y: 50, height: 100 });

  // The user sees the page navigate.
  page('2').go(`${SITE}cart`);
  expect(told).toEqual([
    ['webview-navigated', '2', start('2')],
    ['webview-navigated', '2', SITE],
  ]);

  await hideAll();
  expect(page('2').place).toBeNull();
  setSize(PLACE);
  page('2').go(SITE);
  expect(page('2').place).toBeNull();
  expect(told.at(-1)).toEqual(['webview-navigated', '2', SITE]);
});

test('a view that goes back to its start address leaves the window', async () => {
  page('1').go(SITE);
  await show('1');
  page('1').go(start('1'));
  expect(page('1').place).toBeNull();
  expect(told.at(-1)).toEqual(['webview-navigated', '1', start('1')]);
});

test('a view hidden while it was still being opened stays hidden', async () => {
  page('3').go(SITE);
  const shown = show('3');
  await hideAll();
  await shown;
  expect(page('3').place).toBeNull();
});

test('a destroyed view is replaced at once, and a lost one when it is needed', async () => {
  const [first, second, third] = [page('4'), page('5'), page('6')];
  first.go(SITE);
  second.go(SITE);
  await destroy('4');
  expect(first.isOpen).toBe(false);
  expect(page('4').address()).toBe(start('4'));

  second.end();
  third.end();
  expect(() => page('5')).toThrow();
  expect(await show('5')).toEqual({ success: true });
  await views.openAll();
  expect([page('5').address(), page('6').address()]).toEqual([start('5'), start('6')]);

  // Late events from the old page are ignored.
  const before = told.length;
  first.go(`${SITE}late`);
  expect(told).toHaveLength(before);
});

test('failures to show or capture a view are reported', async () => {
  expect(await capture('1')).toBe(`data:image/jpeg;base64,${btoa('q60')}`);
  expect(await capture('9')).toBeNull();
  canOpen = false;
  page('1').end();
  await vi.advanceTimersByTimeAsync(0);
  expect(await capture('1')).toBeNull();
  for (const id of ['1', '9']) {
    expect(await show(id)).toEqual({ success: false, error: `Failed to create webview ${id}` });
  }
});

test('each run is offered free views, and those of other runs only if there are no more', async () => {
  for (const id of ['1', '2', '3', '4', '5', '6']) page(id).go(SITE);
  expect(await offered()).toEqual([7, 8]);
  page('7').go(SITE);
  await destroy('1');
  expect(await offered()).toEqual([1]);
  expect((await offered())?.sort()).toEqual([1, 8]);
});

test('empty views that nobody uses are ended, but no page that an agent has left open', async () => {
  const [watched, waiting, left] = [page('1'), page('2'), page('3')];
  for (const one of [waiting, left]) one.go(SITE);
  await show('1');
  // The agent is waiting for the user.
  waiting.hasAgent = true;
  told = [];
  await vi.advanceTimersByTimeAsync(HOUR);
  expect(opened.filter(({ isOpen }) => isOpen)).toEqual([watched, waiting, left]);
  expect(told).toEqual([]);

  await hideAll();
  await destroy('2');
  await destroy('3');
  waiting.hasAgent = false;
  await vi.advanceTimersByTimeAsync(5 * 60_000);
  expect(watched.isOpen).toBe(true);
  expect(ends).toBe(0);
  await vi.advanceTimersByTimeAsync(HOUR);
  expect(ends).toBeGreaterThan(0);
  expect(opened.some(({ isOpen }) => isOpen)).toBe(false);
  expect(await offered()).toHaveLength(8);
});

test('a view that was still opening when its browser ended is closed', async () => {
  await views.endAll();
  const opening = views.openAll();
  await views.endAll();
  await opening;
  await vi.advanceTimersByTimeAsync(0);
  expect(opened.some(({ isOpen }) => isOpen)).toBe(false);
});

test('an agent gets an empty view, or the hidden one that has been idle longest', async () => {
  for (const id of ['1', '2', '3', '4', '5', '6']) {
    page(id).go(SITE);
    vi.advanceTimersByTime(1000);
  }
  expect(await Promise.all([views.give(''), views.give('')])).toEqual(['page 7', 'page 8']);
  for (const id of ['7', '8']) page(id).go(SITE);
  expect(await offered()).toEqual([]);

  // The first view is being watched, the second one is at work, and the session goes on in the third.
  await show('1');
  page('2').hasAgent = true;
  const before = page('4');
  told = [];
  expect(await views.give('page 3')).toBe('page 4');
  expect(before.isOpen).toBe(false);
  expect(page('4').address()).toBe(start('4'));
  expect(told).toEqual([['webview-navigated', '4', start('4')]]);
  expect(await views.give('')).toBe('page 3');
  expect(page('5').address()).toBe(SITE);

  for (const one of opened) one.hasAgent = true;
  expect(await views.give('')).toBeNull();
});
