import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { installDesktop, type TestedDesktop } from '#page/testing/desktop.ts';
import { type Screen, startScreen } from '#page/testing/screen.ts';
import type { TestedTeam } from './workforce-in-browser.tsx';

declare const team: TestedTeam;
declare const desktop: TestedDesktop;

let screen: Screen;
let page: Page;
/** Requests that the services don't grant. */
let refused: string[];

beforeAll(async () => {
  screen = await startScreen('workspace/workforce/workforce-in-browser.tsx');
});
afterAll(() => screen.close());
beforeEach(async () => {
  refused = [];
  const answer = (request: string) => (refused.includes(request) ? undefined : {});
  page = await screen.open(answer, installDesktop);
});

const eventually = (check: () => Promise<void>) => vi.waitFor(check);
const sees = (text: string) => page.waitForSelector(`::-p-text(${text})`);
/** Waits until it stands still. */
const click = (selector: string) => page.locator(selector).click();
const TAKE = '[aria-label^="Take Control"]';

/** A task whose browser agent has opened a page, in a browser of the application's own or in the user's. */
async function beginWithBrowser({ isOwn = true } = {}): Promise<void> {
  await click('button');
  await sees('AI Workforce');
  await page.evaluate((isOwn) => {
    // The tab remembers what agents had open before the page was loaded again.
    const agent_id = isOwn ? 'web' : 'another';
    const visit = { agent_name: 'browser_agent', process_task_id: '1' };
    team.begin([
      ['to_sub_tasks', { sub_tasks: [{ id: '1', content: 'Look up prices' }] }],
      ['create_agent', { agent_id, agent_name: 'browser_agent', tools: [] }],
      ['assign_task', { assignee_id: agent_id, task_id: '1', content: '', state: 'running' }],
      [
        'activate_toolkit',
        {
          ...visit,
          toolkit_name: 'Browser Toolkit',
          method_name: 'visit page',
          message: 'https://shop.test/',
        },
      ],
    ]);
    if (isOwn) desktop.navigate('3', 'https://shop.test/');
    else desktop.connected.push({ id: 'a', port: 9222 });
  }, isOwn);
  await sees('Look up prices');
}

test('an agent’s card shows what it did for the subtask that is clicked', async () => {
  await beginWithBrowser();
  await page.evaluate(() => {
    const result = 'Tea costs 5 dollars in [the shop](https://shop.test/)';
    team.tell('task_state', { task_id: '1', state: 'DONE', result });
  });
  await sees('Tea costs 5 dollars');
  await click('article ::-p-aria(Collapse)');
  await page.waitForSelector('::-p-text(Tea costs 5 dollars)', { hidden: true });
  await click('article ::-p-text(Look up prices)');
  await sees('Tea costs 5 dollars');

  // What it opens is shown beside the chat.
  await page.evaluate(() => Object.assign(window, { open: () => null }));
  await click('article ::-p-text(the shop)');
  await page.waitForSelector('::-p-text(AI Workforce)', { hidden: true });
});

test('a subtask that waits for the user shows its question, and leads to the chat', async () => {
  await beginWithBrowser();
  await page.evaluate(() =>
    team.tell('ask', {
      interaction_id: 'a',
      interaction_type: 'approval',
      agent: 'browser_agent',
      process_task_id: '1',
      question: 'Open *tea*.test?\n\nhttps://tea.test/?q=1',
    }),
  );
  await click('article ::-p-text(Look up prices)');
  await sees('Input required');
  await sees('Open *tea*.test?');
  await click('::-p-aria(Answer in the chat)');
  await page.waitForSelector('::-p-text(AI Workforce)', { hidden: true });
});

/** How far the agent's card is from where the team begins on the screen. */
const placeOf = (agent: string) =>
  page.$eval(`article[aria-label="${agent}"]`, (card) => {
    const start = card.closest('ul')?.getBoundingClientRect().left ?? 0;
    return Math.round(card.getBoundingClientRect().left - start);
  });

test('the team moves as far as its last agent, and to the one whose subtask is clicked', async () => {
  await beginWithBrowser();
  const roomAfterLast = () =>
    page.$eval('li:last-child > article', (card) => {
      const end = card.closest('ul')?.getBoundingClientRect().right ?? 0;
      return Math.round(end - card.getBoundingClientRect().right);
    });
  // Until the card has unfolded, it pushes the end further away.
  await page.waitForFunction(
    () => document.querySelector('article:has([aria-expanded=true])')?.getAnimations().length === 0,
  );
  await page.locator('article h3').hover();
  await page.mouse.wheel({ deltaY: 5000 });
  await expect.poll(roomAfterLast).toBe(8);
  await click('footer ::-p-aria(Scroll agents left)');
  await expect.poll(roomAfterLast).toBe(8 - 200);

  await click('article ::-p-text(Look up prices)');
  await expect.poll(() => placeOf('Browser Agent')).toBe(0);
});

test('the team is opened at the agent that was clicked, also while others are at work', async () => {
  await beginWithBrowser();
  await page.evaluate(() => {
    team.tell('create_agent', { agent_id: 'dev', agent_name: 'developer_agent', tools: [] });
    const sum = { assignee_id: 'dev', task_id: '2', content: 'Add up' };
    team.tell('assign_task', { ...sum, state: 'waiting' });
  });
  await click('article ::-p-text(Add up)');
  await page.keyboard.press('Escape');
  await page.waitForSelector('::-p-text(AI Workforce)', { hidden: true });
  await click('button');
  await expect.poll(() => placeOf('Developer Agent')).toBe(0);
});

test('the view stays at a team until the next task has one too', async () => {
  await beginWithBrowser();
  await page.evaluate(() => team.goOn('next'));
  await planned(300);
  expect(await page.$('article ::-p-text(Look up prices)')).not.toBeNull();
  await page.evaluate(() => {
    team.tell('create_agent', { agent_id: 'dev', agent_name: 'developer_agent' }, 'next');
    const order = { assignee_id: 'dev', task_id: '1', content: 'Fill in the order' };
    team.tell('assign_task', { ...order, state: 'waiting' }, 'next');
  });
  await sees('Fill in the order');
  expect(await page.$('article ::-p-text(Look up prices)')).toBeNull();
});

test('an agent stays in its place while it is edited', async () => {
  await page.evaluate(() => team.prepare(['Historian', 'Taster', 'Buyer', 'Cook']));
  await click('button');
  await page.locator('article h3').hover();
  await page.mouse.wheel({ deltaY: 5 * 362 });
  await expect.poll(() => placeOf('Taster')).toBe(8);
  await click('::-p-aria(More actions for Taster)');
  await click('[role=menu] ::-p-text(Edit)');
  await page.waitForSelector('input:focus');
  await planned(400);
  expect(await placeOf('Taster')).toBe(8);
});

test('the keyboard gets out of an agent’s terminal', async () => {
  await beginWithBrowser();
  await page.evaluate(() => {
    const developer = { agent_name: 'developer_agent', process_task_id: '2' };
    team.tell('create_agent', { agent_id: 'dev', agent_name: 'developer_agent', tools: [] });
    team.tell('assign_task', {
      assignee_id: 'dev',
      task_id: '2',
      content: 'Add up',
      state: 'running',
    });
    team.tell('terminal', { ...developer, output: 'Tea costs 5 dollars' });
  });
  await click('footer ::-p-aria(Developer Agent)');
  await click('.xterm-screen');
  await page.waitForSelector('.xterm :focus');
  await page.keyboard.press('Tab');
  await page.waitForSelector('footer :focus');
});

/** Until the page has done what it had planned for this time: its timers end in order, however slowly. */
const planned = (ms: number) =>
  page.evaluate((wait) => new Promise((resolve) => setTimeout(resolve, wait)), ms);
const viewCalls = () => page.evaluate(() => desktop.viewCalls);
const status = () => page.evaluate(() => team.task()?.status);

test('a browser is taken over and given back', async () => {
  await beginWithBrowser();
  await click('footer ::-p-aria(Browser Agent)');
  await click(TAKE);
  await sees('Give back to Agent');
  await eventually(async () => expect(await viewCalls()).toContain('show 3'));
  expect(await status()).toBe('pause');

  await click('::-p-text(Give back to Agent)');
  await eventually(async () => expect(await status()).toBe('running'));
  expect((await viewCalls()).at(-1)).toBe('hide');

  // Closed while the agents wait, the whole view goes, and they go on.
  await click(TAKE);
  await eventually(async () => expect(await status()).toBe('pause'));
  await page.keyboard.press('Escape');
  await eventually(async () => expect(await status()).toBe('running'));
  await planned(400);
  expect((await viewCalls()).at(-1)).toBe('hide');
});

test('whose browser is connected learns that the pages are open there', async () => {
  await beginWithBrowser({ isOwn: false });
  await click('footer ::-p-aria(Browser Agent)');
  await sees('in the browser that you have connected');
});

test("a browser isn't taken over if the agents can't be paused", async () => {
  await beginWithBrowser();
  await click('footer ::-p-aria(Browser Agent)');
  refused = ['PUT /task/session/take-control'];
  await click(TAKE);
  await sees('Failed to pause the task.');
  await page.waitForSelector(TAKE);
  await planned(400);
  expect(await viewCalls()).not.toContain('show 3');
  expect(await status()).toBe('running');
});

test('a page is closed when its subtask has ended, unless the user works in it', async () => {
  await beginWithBrowser();
  await click('footer ::-p-aria(Browser Agent)');
  await click(TAKE);
  await page.evaluate(() => team.tell('task_state', { task_id: '1', state: 'DONE', result: '' }));
  await planned(2000);
  expect(await viewCalls()).not.toContain('close 3');
  await click('::-p-text(Give back to Agent)');
  await eventually(async () => expect(await viewCalls()).toContain('close 3'));
});
