/*
 * Checks in a real browser where the chat scrolls and what stays in its place. Each test changes
 * the stores through `chat` in the page, waits until the change is drawn, and then compares
 * positions measured from the document. The waiting matters: a position read too early would pass
 * although the chat moves afterwards. Hence the helpers wait for a steady height or a steady
 * scroll position before a test goes on.
 */
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { type Screen, startScreen } from '#page/testing/screen.ts';
import type { TestedChat } from './chat-in-browser.tsx';

/**
 * Exists in the page, not here. Functions given to `page.evaluate` run over there and can't see
 * variables of the test, so ids and numbers are passed as arguments.
 */
declare const chat: TestedChat;

let screen: Screen;
let page: Page;

// One screen serves all tests, while a page is opened for each.
beforeAll(async () => {
  screen = await startScreen('workspace/chat/messages/chat-in-browser.tsx');
});
afterAll(() => screen.close());
beforeEach(async () => {
  page = await screen.open();
});

/** Slow computers need longer than one second. */
const eventually = (check: () => Promise<void>) => vi.waitFor(check, 20_000);
/** The distance of a query from the top of the window, or undefined if it isn't there. */
const placeOf = (id: string) =>
  page.evaluate(
    (queryId) =>
      document
        .querySelector(`[data-query-id="${queryId}"] [data-user-query-anchor]`)
        ?.getBoundingClientRect().top,
    `${id}-query`,
  );
/** Whatever comes sooner is taken for a part of the history. */
const historyHasCome = () =>
  page.$eval('#scroll-area', async (area) => {
    // Waits for 40 frames in a row with the same height; any change starts the count again. The
    // first reading differs from 0 and so begins the count.
    let height = 0;
    for (let same = 0; same < 40; same++) {
      if (area.scrollHeight !== height) same = 0;
      height = area.scrollHeight;
      await new Promise(requestAnimationFrame);
    }
  });
/** Opens a session with this many queries, and waits until its history has come. */
const openSession = async (id: string, queries: number) => {
  await page.evaluate((...session) => chat.openSession(...session), id, queries);
  // The last query has to be there first, since an empty chat has a steady height too.
  await eventually(async () => expect(await placeOf(`${id}-${queries - 1}`)).toBeDefined());
  await historyHasCome();
};
/**
 * Rounded, because browsers may report fractions of a pixel.
 */
const scrollTop = () => page.$eval('#scroll-area', (area) => Math.round(area.scrollTop));
const scrollingHasEnded = () =>
  eventually(async () => {
    // Two equal readings, 100 ms apart, count as the end. Otherwise `eventually` tries again with
    // a new pair.
    const before = await scrollTop();
    await new Promise((resolve) => setTimeout(resolve, 100));
    expect(await scrollTop()).toBe(before);
  });
const slowDown = async (factor: number) => {
  await page.emulateCPUThrottling(factor);
  // Registered for the end of the test, so that it also happens when an expectation fails.
  onTestFinished(() => page.emulateCPUThrottling(null));
};
const distanceToEnd = () =>
  page.$eval('#scroll-area', (area) => area.scrollHeight - area.clientHeight - area.scrollTop);

// With a precision of -1, `toBeCloseTo` accepts less than 5 pixels of difference, so 44 stands for
// about 39 to 49.
test("a session opens at its end, a new query scrolls to the top, and its answer doesn't scroll", async () => {
  await page.evaluate(() => chat.openSession('first', 30));
  await eventually(async () => expect(await placeOf('first-29')).toBeDefined());
  await eventually(async () => expect(await distanceToEnd()).toBeLessThan(2));
  await historyHasCome();

  await page.evaluate(() => chat.ask('new'));
  await eventually(async () => expect(await placeOf('new')).toBeCloseTo(44, -1));
  await scrollingHasEnded();

  // Taken after the scrolling has ended; otherwise the rest of the movement would be blamed on the
  // answer.
  const before = await scrollTop();
  await page.evaluate(() => chat.answer('new', 'A long answer. '.repeat(400)));
  await page.waitForFunction(() => document.body.textContent?.includes('A long answer'));
  expect(await scrollTop()).toBe(before);

  await page.evaluate(() => chat.openSession('second', 30));
  await eventually(async () => expect(await placeOf('second-29')).toBeDefined());
  await eventually(async () => expect(await distanceToEnd()).toBeLessThan(2));
});

test('whoever drags the scrollbar or presses keys right after a new query stays where they scroll', async () => {
  await openSession('first', 30);
  await page.evaluate(() => chat.ask('new'));
  await eventually(async () => expect(await placeOf('new')).toBeCloseTo(44, -1));
  await page.$eval('#scroll-area', async (area) => {
    // Scrolling up by 200 moves the query from 44 to 244, which is expected at the end. The three
    // frames let the page notice the scrolling before the answer arrives.
    area.scrollBy(0, -200);
    for (let frames = 0; frames < 3; frames++) await new Promise(requestAnimationFrame);
    chat.answer('new', 'A long answer. '.repeat(400));
  });
  await page.waitForFunction(() => document.body.textContent?.includes('A long answer'));
  await scrollingHasEnded();
  expect(await placeOf('new')).toBeCloseTo(244, -1);
});

test('a task that begins by itself scrolls only for those who are at the end and select nothing', async () => {
  await openSession('first', 30);
  await page.evaluate(() => chat.beginByItself('followed'));
  await eventually(async () => expect(await placeOf('followed')).toBeCloseTo(44, -1));
  await scrollingHasEnded();

  // Waits until the task is drawn and then 200 ms more, because a scroll could still begin after
  // the query has appeared.
  const staysFor = async (id: string) => {
    const before = await scrollTop();
    await page.evaluate((task) => chat.beginByItself(task), id);
    await eventually(async () => expect(await placeOf(id)).toBeDefined());
    await new Promise((resolve) => setTimeout(resolve, 200));
    expect(await scrollTop()).toBe(before);
  };
  // The user is at the end here, so the selection is the one thing that can prevent the scrolling.
  await page.evaluate(() => {
    const query = document.querySelector('[data-query-id="followed-query"]');
    if (query) getSelection()?.selectAllChildren(query);
  });
  await staysFor('selected');
  // Now the other way round: nothing is selected, but the user is far from the end.
  await page.evaluate(() => getSelection()?.empty());
  await page.$eval('#scroll-area', (area) => area.scrollBy(0, -2000));
  await historyHasCome();
  await staysFor('elsewhere');

  // The user's own query scrolls even from up there.
  await page.evaluate(() => chat.ask('own'));
  await eventually(async () => expect(await placeOf('own')).toBeCloseTo(44, -1));
});

test('selected text stays in its place when what stands below it gets shorter', async () => {
  await openSession('first', 3);
  const place = await placeOf('first-2');
  await page.evaluate(() => {
    const query = document.querySelector('[data-query-id="first-2-query"]');
    if (query) getSelection()?.selectAllChildren(query);
  });
  // Less content below means a smaller greatest scroll position. Unless the room is kept, the
  // browser would move everything down.
  await page.evaluate(() => chat.removeAnswer('first-2'));
  // The table is part of the answer, so its absence shows that the removal has been drawn.
  await page.waitForFunction(
    () => !document.querySelector('[data-query-id="first-2-query"] table'),
  );
  expect(await placeOf('first-2')).toBeCloseTo(place ?? 0, 0);
});

test('the first answer of a session is read from its start, however fast it comes', async () => {
  await page.evaluate(() => chat.begin('first'));
  // Shows that there is something to scroll. Without it, a position of 0 would prove nothing.
  await eventually(async () => expect(await distanceToEnd()).toBeGreaterThan(100));
  await historyHasCome();
  expect(await scrollTop()).toBe(0);
});

test('a plan that was waiting when the session was opened gets room for its work once it starts', async () => {
  await page.evaluate(() => chat.openAtPlan('team'));
  await eventually(async () => expect(await placeOf('team-planned')).toBeDefined());
  await historyHasCome();
  // Far enough from 44 to show that the waiting plan hasn't been scrolled to the top already.
  expect(await placeOf('team-planned')).toBeGreaterThan(200);
  await page.evaluate(() => chat.showPlan('team-planned', true));
  await eventually(async () => expect(await placeOf('team-planned')).toBeCloseTo(44, -1));
});

test('what is being clicked stays in its place while the chat scrolls', async () => {
  await openSession('first', 30);
  const before = await scrollTop();
  await page.evaluate(() => chat.ask('new'));
  // Waits until the scrolling is under way, since a click before or after it would test nothing.
  await page.waitForFunction(
    (start) => (document.querySelector('#scroll-area')?.scrollTop ?? 0) > start + 20,
    {},
    before,
  );

  const moved = await page.$eval('#scroll-area', (area) => {
    const pressedAt = performance.now();
    // Blocks the page for 30 ms, so that a movement that goes by time would have a further step to
    // make.
    while (performance.now() < pressedAt + 30);
    const place = area.scrollTop;
    // Listeners run before `dispatchEvent` returns, so a jump made by them shows in the difference
    // below.
    area.dispatchEvent(new Event('pointerdown'));
    return area.scrollTop - place;
  });
  expect(moved).toBe(0);
});

test('a session stays at its end while its history arrives piece by piece', async () => {
  await page.evaluate(async () => {
    chat.openSession('first', 0);
    const shown = () => document.querySelectorAll('[data-query-id]').length;
    // In the page itself, since a longer pause would be the end of the history.
    for (const [index, id] of ['one', 'two', 'three', 'four'].entries()) {
      // Each task is added only after the one before it is drawn, so the history really comes in
      // pieces.
      chat.recall(id);
      while (shown() <= index) await new Promise(requestAnimationFrame);
      if (id !== 'three') continue;
      // The computer is busy with something else once all of them are drawn.
      for (let frame = 0; frame < 5; frame++) await new Promise(requestAnimationFrame);
      // Blocks the page for half a second. By the clock this looks like a pause, but `four` is
      // still to come and has to be followed to the end as well.
      const busyUntil = performance.now() + 500;
      while (performance.now() < busyUntil);
      await new Promise(requestAnimationFrame);
    }
  });
  await eventually(async () => expect(await placeOf('four')).toBeDefined());
  await eventually(async () => expect(await distanceToEnd()).toBeLessThan(2));
});

test('a task requested by another screen is shown once its session is open', async () => {
  // Requested before its session exists. Opening another session mustn't use the request up, and
  // opening the right one must.
  await page.evaluate(() => chat.showTask('first', 'first-4'));
  await page.evaluate(() => chat.openSession('other', 2));
  await eventually(async () => expect(await placeOf('other-1')).toBeDefined());
  expect(await page.evaluate(() => chat.isTurnRequested())).toBe(true);

  await page.evaluate(() => chat.openSession('first', 30));
  // Just below the padding of its turn.
  await eventually(async () => expect(await placeOf('first-4')).toBeCloseTo(12, -1));
  expect(await page.evaluate(() => chat.isTurnRequested())).toBe(false);
});

// The first value ends the title, the second is the factor by which the processor is slowed; 1
// leaves it as it is.
test.each([
  ['', 1],
  [' on a slow computer', 10],
])(
  'older tasks load above what the user reads, which stays in its place%s',
  async (_, slowness) => {
    await page.evaluate(() => chat.openLongSession('long'));
    await eventually(async () => expect(await placeOf('long-19')).toBeDefined());
    await historyHasCome();
    // The newest of the older tasks, so it would be the first to stand above `long-0`.
    expect(await placeOf('older-199')).toBeUndefined();
    // Only now, so that opening the session doesn't take ten times as long too.
    await slowDown(slowness);

    // In one step, because the older tasks come at once.
    const place = await page.$eval('#scroll-area', (area) => {
      area.scrollTo(0, 0);
      return area.querySelector('[data-user-query-anchor]')?.getBoundingClientRect().top;
    });
    await eventually(async () => expect(await placeOf('older-199')).toBeDefined());
    await historyHasCome();
    // `long-0` was the first query in the document when `place` was measured, so this compares the
    // same element.
    expect(await placeOf('long-0')).toBeCloseTo(place ?? 0, -1);
  },
);

test('a requested task is loaded first, and those around it when the user goes on from there', async () => {
  await page.evaluate(() => chat.openLongSession('long'));
  await eventually(async () => expect(await placeOf('long-19')).toBeDefined());
  // The browser then tells of several changes at once.
  await slowDown(10);
  // Lies far from the loaded part: 149 older tasks come between it and `long-0`.
  await page.evaluate(() => chat.showTask('long', 'older-50'));
  await eventually(async () => expect(await placeOf('older-50')).toBeCloseTo(12, -1));
  // The neighbour comes without another request, and must not push the requested task away.
  await eventually(async () => expect(await placeOf('older-51')).toBeDefined());
  await historyHasCome();
  expect(await placeOf('older-50')).toBeCloseTo(12, -1);
  // The gap between the requested task and the session's end isn't filled all at once.
  expect(await placeOf('older-120')).toBeUndefined();
});

test('tasks far above make room for new ones, and nothing moves', async () => {
  await openSession('long', 45);
  // Awaited before the query is sent, so the tasks have been written down by the time the list
  // lets go of them.
  await page.evaluate(() => chat.keep('long'));
  await page.evaluate(() => chat.ask('new'));
  await eventually(async () => expect(await placeOf('new')).toBeCloseTo(44, -1));
  await eventually(async () => expect(await placeOf('long-10')).toBeUndefined());
  await scrollingHasEnded();
  expect(await placeOf('new')).toBeCloseTo(44, -1);
  expect(await placeOf('long-44')).toBeDefined();
  // Without the room that they took.
  expect(await distanceToEnd()).toBeLessThan(50);
});

test('what an agent said before a question comes into view, unless the user has selected something', async () => {
  const isShown = () =>
    page.evaluate(() => {
      // Forty lines count from 0, so "Tea 39" is the last. If it isn't in the document the result
      // is undefined, which equals neither true nor false below.
      const last = [...document.querySelectorAll('p')].find((one) => one.textContent === 'Tea 39');
      return last && last.getBoundingClientRect().bottom < innerHeight;
    });
  await page.evaluate(() => {
    chat.openSession('shop', 0);
    chat.ask('first');
    chat.inquire('first', 40);
  });
  await eventually(async () => expect(await isShown()).toBe(true));

  await page.evaluate(() => {
    chat.openSession('cellar', 0);
    chat.ask('second');
  });
  await eventually(async () => expect(await placeOf('second')).toBeDefined());
  await page.evaluate(() => {
    // Selected in the same step that adds the log, so no frame is drawn in between. The check for
    // false then needs the line to be there but out of view.
    getSelection()?.selectAllChildren(document.querySelector('[data-user-query-anchor]') as Node);
    chat.inquire('second', 40);
  });
  await eventually(async () => expect(await isShown()).toBe(false));
  // Time for a scroll that begins late.
  await new Promise((resolve) => setTimeout(resolve, 500));
  expect(await isShown()).toBe(false);
});

test('what is read stays in its place when the chat gets narrower and its composer higher', async () => {
  await openSession('first', 10);
  await page.evaluate(() =>
    document.querySelector('[data-query-id="first-5-query"]')?.scrollIntoView(),
  );
  await historyHasCome();
  const place = (await placeOf('first-5')) ?? 0;
  const size = page.viewport();
  onTestFinished(() => page.setViewport(size));
  // At 400 pixels the media query for less than 500 applies, and the composer's height goes from
  // 128 to 160 while the text wraps anew.
  await page.setViewport({ width: 400, height: 600 });
  await historyHasCome();
  expect(await placeOf('first-5')).toBeCloseTo(place, -1);
});

test('what is read in a live work log stays in its place when the log gets long', async () => {
  const place = () =>
    page.evaluate(() => {
      // Compares the whole text, because "Tea 5" is not the only line with a 5 in it.
      const rows = [...document.querySelectorAll('p')];
      return rows.find((one) => one.textContent === 'Tea 5')?.getBoundingClientRect().top;
    });
  await page.evaluate(() => {
    chat.openSession('shop', 0);
    chat.ask('first');
    // Ends with "Tea 38"; the second call below adds six lines, up to "Tea 44", which is what the
    // test waits for.
    chat.inquire('first', 39);
  });
  await eventually(async () => expect(await place()).toBeDefined());
  await historyHasCome();
  await page.evaluate(() => {
    const row = [...document.querySelectorAll('p')].find((one) => one.textContent === 'Tea 5');
    row?.scrollIntoView();
    if (row) getSelection()?.selectAllChildren(row);
  });
  const before = await place();
  await page.evaluate(() => chat.inquire('first', 45));
  await page.waitForFunction(() => document.body.textContent?.includes('Tea 44'));
  await scrollingHasEnded();
  expect(await place()).toBe(before);
  // The selection survives only if the row's own text node stays in the document, so this also
  // notices a row that was drawn anew.
  expect(await page.evaluate(() => getSelection()?.toString())).toBe('Tea 5');
});

test('an answer that is read while it is written stays in its place when the work ends', async () => {
  const place = () =>
    page.evaluate(() => {
      // Searched by its beginning each time, since the element may be another one after the draft
      // has become a message.
      const answer = [...document.querySelectorAll('p')].find((one) =>
        /^Five/.test(one.textContent),
      );
      return answer?.getBoundingClientRect().top;
    });
  await page.evaluate(() => {
    chat.openSession('shop', 0);
    chat.ask('first');
    chat.inquire('first', 5);
    chat.draft('first', 'Five dollars');
  });
  await eventually(async () => expect(await place()).toBeDefined());
  await scrollingHasEnded();
  // Measured with the log still open above the answer. When the work ends the log folds, and
  // without a correction the answer would move up by its height.
  const before = await place();
  await page.evaluate(() => chat.end('first'));
  await page.waitForSelector('::-p-text(Worked for)');
  // Longer than a fold takes to close.
  await new Promise((resolve) => setTimeout(resolve, 400));
  expect(await place()).toBe(before);
});
