/*
 * Drives the kit's overlays in a real browser, since focus, stacking and hit testing depend on
 * real layout. One screen is started for the whole run, and every test opens a page of its own, so
 * state and `told` begin afresh. A test presses and types as a user would, waits until the page is
 * at rest, and then reads focus, visibility or what was told. Expectations that depend on a fade
 * or a render are polled with `vi.waitFor`; those checked directly must already hold at that
 * moment.
 */
import type { KeyInput, Page } from 'puppeteer-core';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { atRest, type Screen, startScreen } from '#page/testing/screen.ts';

let screen: Screen;
let page: Page;

beforeAll(async () => {
  screen = await startScreen('kit/components/surfaces-in-browser.tsx');
});
afterAll(() => screen.close());
// Without a new page, calls told in one test would show up in the next.
beforeEach(async () => {
  page = await screen.open();
});

/** Presses where the element is seen: what lies over it gets the press. */
async function press(text: string) {
  // The click goes to the middle of the element as a real mouse press, not as an event sent to it.
  // A surface drawn too low therefore makes a test fail.
  const element = await page.waitForSelector(`::-p-text(${text})`, { visible: true });
  await element?.click();
}
/**
 * Each key is pressed and released before the next one, so the order given is the order the page
 * sees.
 */
async function type(...keys: KeyInput[]) {
  for (const key of keys) await page.keyboard.press(key);
}
/** Nobody answers a question in the moment in which it comes up. */
const settled = () => atRest(page);
/**
 * The text is evaluated in the page and the result is sent over as a copy, so it has to be asked
 * for again after each step.
 */
const told = () => page.evaluate('told');
const focused = () => page.evaluate(() => document.activeElement?.textContent);
/**
 * False both for an element that has left the document and for one that is there but hidden.
 */
const isShown = (selector: string) =>
  page.evaluate((asked) => document.querySelector(asked)?.checkVisibility() ?? false, selector);
/**
 * Undefined when nothing has the text, so expecting false also demands that the element is still
 * in the document.
 */
const isSeen = async (text: string) => (await page.$(`::-p-text(${text})`))?.isVisible();
/**
 * Rows that don't match may stay in the document hidden, so only the visible ones count.
 */
const rows = () =>
  page.$$eval('[role=option]', (all) =>
    all.filter((row) => row.checkVisibility()).map((row) => row.textContent),
  );

/**
 * Popover panels and the command menu match this too, not just the dialog for editing.
 */
const DIALOG = '[role=dialog]';
const ALERT = '[role=alertdialog]';

// Each case gives a name, the answer, and everything that may be told. For "Confirm", Tab goes
// from "Cancel" to the confirming button and the first Enter answers; a second answer would
// lengthen the list.
test.each<[string, () => Promise<void>, string[]]>([
  ['Cancel', () => press('Cancel'), ['close']],
  ['Escape', () => type('Escape'), ['close']],
  ['a press beside it', () => page.mouse.click(5, 5), ['close']],
  // The second Enter comes while the question fades away with the focus in it.
  ['Confirm', () => type('Tab', 'Enter', 'Enter'), ['delete model', 'close']],
])(
  'an alert over a dialog is answered once by %s and leaves the dialog open',
  async (_, answer, calls) => {
    await press('Edit');
    await press('Remove');
    // Keys go to whatever has the focus, so the alert must have taken it before the answer is
    // typed.
    await vi.waitFor(async () => expect(await focused()).toBe('Cancel'));
    await settled();
    await answer();
    await vi.waitFor(async () => expect(await isShown(ALERT)).toBe(false));
    expect(await told()).toEqual(calls);
    await vi.waitFor(async () => expect(await focused()).toBe('Remove'));

    // The dialog still reacts to its own Escape, which shows that the alert's answer neither
    // closed nor blocked it.
    await type('Escape');
    await vi.waitFor(async () => expect(await isShown(DIALOG)).toBe(false));
    await vi.waitFor(async () => expect(await focused()).toBe('Edit'));
  },
);

// The chosen entry vanishes with its menu, so the focus can't return there and has to go to the
// menu's button.
test('an alert that a menu opened gives the focus to the button of the menu', async () => {
  await press('More');
  await type('ArrowDown', 'Enter');
  await vi.waitFor(async () => expect(await focused()).toBe('Cancel'));
  await settled();
  await type('Escape');
  await vi.waitFor(async () => expect(await focused()).toBe('More'));
  // The page answers the pointer again.
  await press('Edit');
  await vi.waitFor(async () => expect(await isShown(DIALOG)).toBe(true));
});

test('an open menu stays as and where it is when its entries change and its button moves', async () => {
  const placeOf = (selector: string) =>
    page.$eval(selector, (element) => element.getBoundingClientRect().top);
  const entries = () => page.$$eval('[role=menuitem]', (all) => all.map((one) => one.textContent));
  await press('More');
  await settled();
  // Taken only at rest, as the opening animation could still shift the menu.
  const before = await placeOf('[role=menu]');
  await page.evaluate('moveEverything()');
  // The text proves that the change has been rendered. Without this wait, the menu might pass only
  // because nothing had happened yet.
  await page.waitForSelector('::-p-text(Something new)');
  await settled();
  expect(await placeOf('[role=menu]')).toBe(before);
  expect(await entries()).toEqual(['Delete']);

  // The next time it opens at its button again.
  await type('Escape');
  await vi.waitFor(async () => expect(await isShown('[role=menu]')).toBe(false));
  await press('More');
  await settled();
  // The new block is 100 pixels high, so a menu that follows its button lands well over 50 pixels
  // lower.
  expect(await placeOf('[role=menu]')).toBeGreaterThan(before + 50);
  expect(await entries()).toEqual(['Rename', 'Delete']);
});

test('a click for a menu that has just gone with its row hits nothing that lay beneath', async () => {
  await press('More');
  await settled();
  // A button that fills the window is laid beneath first. Mutation observers report before the
  // browser can handle another click, so the check sees the very moment in which the menu is gone.
  // "BUTTON" would mean that a late click falls through; "DIV" means that something still catches
  // it.
  const hit = await page.evaluate(`new Promise((resolve) => {
    const { x, y } = document.querySelector('[role=menuitem]').getBoundingClientRect();
    document.body.insertAdjacentHTML('afterbegin', '<button style="position: fixed; inset: 0"></button>');
    new MutationObserver(() => {
      const isGone = !document.querySelector('[role=menu]');
      if (isGone) resolve(document.elementFromPoint(x + 5, y + 5).tagName);
    }).observe(document.body, { childList: true, subtree: true });
    removeRow();
  })`);
  expect(hit).toBe('DIV');
});

// "Discard" closes the dialog and opens the alert together. The alert was opened from a button
// that no longer shows, so the focus must go one step further back, to "Edit".
test('an alert that follows a dialog gives the focus to what opened the dialog', async () => {
  await press('Edit');
  await press('Discard');
  await vi.waitFor(async () => expect(await focused()).toBe('Cancel'));
  await vi.waitFor(async () => expect(await isShown(DIALOG)).toBe(false));
  await settled();
  await type('Escape');
  await vi.waitFor(async () => expect(await focused()).toBe('Edit'));
});

test('an alert that fades away leaves the focus where the user has gone on', async () => {
  await press('More');
  await type('ArrowDown', 'Enter');
  await vi.waitFor(async () => expect(await focused()).toBe('Cancel'));
  await settled();
  await type('Escape');
  // Moves the focus without waiting for rest, so that it happens while the alert may still be
  // fading.
  await page.focus('::-p-text(Edit)');
  // Waits until the alert has left the document, not just until it is hidden, because the focus is
  // given back after that.
  await vi.waitFor(async () => expect(await page.$(ALERT)).toBeNull());
  // It gives the focus back a moment after it has gone.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(await focused()).toBe('Edit');
});

test('a list opens above its dialog and is used by keys and pointer', async () => {
  await press('Edit');
  await press('None');
  // Reaches the row only if the list is drawn above the dialog, as the press lands on whatever is
  // on top.
  await press('Thorough');
  await vi.waitFor(async () => expect(await told()).toEqual(['thorough']));
  // The focus is back on the select's button, so the next Enter opens the list by key.
  await page.waitForSelector('[role=combobox]:focus');
  await settled();
  await type('Enter');
  await page.waitForSelector('[role=option]:focus');
  await settled();
  // The list opens at the chosen "Thorough", so one step up is "Swift".
  await type('ArrowUp');
  await vi.waitFor(async () => expect(await focused()).toBe('Swift'));
  await type('Enter');
  await vi.waitFor(async () => expect(await told()).toEqual(['thorough', 'swift']));
  expect(await isShown(DIALOG)).toBe(true);
});

test('a command menu shows and chooses what matches', async () => {
  await press('Search');
  await page.waitForSelector('[role=combobox]:focus');
  const top = () => page.$eval(DIALOG, (dialog) => (dialog as HTMLElement).offsetTop);
  const topAtFirst = await top();
  // The words match in any order and case: "SPACE open" finds "Open a Space".
  await page.keyboard.type('SPACE open');
  await vi.waitFor(async () => expect(await rows()).toEqual(['Open a Space']));
  // The heading stays in the document but is hidden, since none of its rows match.
  expect(await isSeen('Help')).toBe(false);
  await type('Enter');
  expect(await told()).toEqual(['Open a Space']);

  // Six rounds of Home and Delete take "SPACE " off the front and leave "open" as the search.
  for (let left = 'SPACE '.length; left > 0; left--) await type('Home', 'Delete');
  // A row that comes later is searched too, and a disabled one is never chosen.
  await type('F2');
  await vi.waitFor(async () =>
    expect(await rows()).toEqual(['Open a Space', 'Open a file', 'Open the manual']),
  );
  // The disabled row comes right after "Open a file", so the second step down must not make Enter
  // choose it.
  await type('ArrowDown', 'ArrowDown', 'Enter');
  expect(await told()).toEqual(['Open a Space', 'Open a file']);
  // A row that is added later leaves the choice alone.
  await type('F2');
  // "Open a folder" joins the two commands that match and the manual; "Close the window" remains
  // filtered out.
  await vi.waitFor(async () => expect(await rows()).toHaveLength(4));
  await type('Enter');
  expect(await told()).toEqual(['Open a Space', 'Open a file', 'Open a file']);

  await page.keyboard.type('nowhere');
  await vi.waitFor(async () => expect(await rows()).toEqual([]));
  expect(await isSeen('Nothing found')).toBe(true);
  // The box must not jump when its rows vanish.
  expect(await top()).toBe(topAtFirst);
});

test('a popover may stay while the triggers of others are pressed', async () => {
  for (const name of ['First', 'Second']) {
    await press(name);
    await page.waitForSelector(`::-p-text(${name} panel)`, { visible: true });
    await settled();
    // This press needs the panel to be open and uncovered, and must not close it.
    await press(`${name} panel`);
  }
  // The second trigger left the first panel open; a press beside both then closes the two
  // together.
  expect(await page.$$(DIALOG)).toHaveLength(2);
  await page.mouse.click(700, 500);
  await vi.waitFor(async () => expect(await page.$$(DIALOG)).toHaveLength(0));
});

test('a notice that comes over a dialog can be used, and the dialog stays', async () => {
  await press('Edit');
  await vi.waitFor(async () => expect(await isShown(DIALOG)).toBe(true));
  await page.evaluate('notify("Not saved")');
  await page.waitForSelector('::-p-text(Try again)');
  await settled();
  await press('Try again');
  await vi.waitFor(async () => expect(await told()).toEqual(['again']));
  await settled();
  // The notice lies outside the dialog, where a press would normally dismiss it.
  expect(await isShown(DIALOG)).toBe(true);
});

test('a notice lies over what was there before, and under what opens next', async () => {
  // Asks the browser what is drawn at the middle of the notice. One that spans 100 to 300 across
  // and 270 to 330 down is probed at (200, 300). The text is passed as an argument because the
  // function runs in the page and can't see the test's variables.
  const isOnTop = (text: string) =>
    page.$$eval(
      '[data-sonner-toast]',
      (notices, asked) => {
        const notice = notices.find(({ textContent }) => textContent?.includes(asked));
        const { left = 0, right = 0, top = 0, bottom = 0 } = notice?.getBoundingClientRect() ?? {};
        const seen = document.elementFromPoint((left + right) / 2, (top + bottom) / 2);
        return notice?.contains(seen) ?? false;
      },
      text,
    );
  await page.evaluate('notify("Saved")');
  await vi.waitFor(async () => expect(await isOnTop('Saved')).toBe(true));
  await press('Edit');
  // The dialog opened later, so it covers the older notice, while the one raised next must come
  // out above the dialog.
  await vi.waitFor(async () => expect(await isOnTop('Saved')).toBe(false));
  await page.evaluate('notify("Not saved")');
  await vi.waitFor(async () => expect(await isOnTop('Not saved')).toBe(true));
});
