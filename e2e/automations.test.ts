/*
 * Starts automations by webhook and by hand-made schedule, and checks what the page reports after
 * reloads, restarts and deletions. Most tests begin with openShop, which makes a session with the
 * automation "Orders" and hands back a function that posts an order and gives the HTTP status.
 * What a run does is scripted in the backend with scriptNextRun, which has to happen before the
 * order that starts the run. The outcome is then read from the execution log of the automation
 * that is chosen in the list.
 */
import type { Page } from '@playwright/test';
import { expect, test as inWindow } from './desktop-application.ts';
import { Home } from './home.ts';
import { AT_WORK, Session, scriptNextRun, sentTo, WORKER } from './session.ts';
import { test } from './web-application.ts';

/** The automations of a session, as the user deals with them. */
class Automations {
  constructor(private readonly page: Page) {}

  /**
   * The button's name is matched by its beginning alone, and the column title shows that the list
   * is there. Call it again after a reload, before choose.
   */
  async open(): Promise<void> {
    await this.page.getByRole('button', { name: /^Automations/ }).click();
    await expect(this.page.getByText('Created Time')).toBeVisible();
  }

  async create(name: string, prompt: string): Promise<void> {
    await this.page.getByRole('button', { name: 'Create', exact: true }).click();
    await this.dialog.getByLabel('Name').fill(name);
    await this.dialog.getByLabel('Task Prompt').fill(prompt);
  }

  /**
   * Types as a user does: Tab leads from the hour to the minute, so the order of the keys matters,
   * and the minute goes to whatever has the focus.
   */
  async runDailyAt(hour: string, minute: string): Promise<void> {
    await this.dialog.getByLabel('Hour').fill(hour);
    await this.page.keyboard.press('Tab');
    await this.page.keyboard.type(minute);
    await this.page.keyboard.press('Enter');
  }

  async runWhenCalled(): Promise<void> {
    await this.dialog.getByRole('tab', { name: 'App' }).click();
    await this.dialog.getByRole('button', { name: 'Webhook' }).click();
  }

  /**
   * The same button creates a new automation and updates an old one, so either name will do.
   */
  async save(): Promise<void> {
    await this.dialog.getByRole('button', { name: /^(Create|Update)$/ }).click();
  }

  /** Returns the address that the user is told. */
  async readAddress(): Promise<string> {
    // The address has to be read before "Got it" is pressed, as that button belongs to the dialog
    // that shows it.
    const address = await this.dialog.locator('code').innerText();
    await this.dialog.getByRole('button', { name: 'Got it' }).click();
    return address;
  }

  async choose(name: string): Promise<void> {
    await this.page.getByRole('button', { name, exact: true }).click();
  }

  async expectTime(hour: string, minute: string): Promise<void> {
    await expect(this.dialog.getByLabel('Hour')).toHaveValue(hour);
    await expect(this.dialog.getByLabel('Minute')).toHaveValue(minute);
  }

  async expectRuns(...outcomes: string[]): Promise<void> {
    const log = this.page.getByRole('complementary', { name: 'Execution Logs' });
    // Given a list, Playwright looks for each text in an entry of its own, in this order, and
    // allows further entries. Two equal outcomes therefore need two entries.
    await expect(log.getByRole('listitem')).toContainText(outcomes);
  }

  async openWaitingSession(): Promise<void> {
    await this.page.getByRole('button', { name: 'Waiting for user' }).first().click();
  }

  private get dialog() {
    return this.page.getByRole('dialog');
  }
}

const END = { step: 'end', data: { message: 'All is well' } } as const;

/** Creates an automation that packs orders. Returns a function that orders something. */
async function openShop(page: Page, backend: string): Promise<() => Promise<number>> {
  // This script is for the run that the first message starts. Tests that order something script
  // the run of that order themselves.
  await scriptNextRun(backend, [END]);
  const session = new Session(page);
  await session.begin();
  await session.say('Look after the shop');
  await session.expectToSee('All is well');

  const automations = new Automations(page);
  await automations.open();
  await automations.create('Orders', 'Pack the order');
  await automations.runWhenCalled();
  await automations.save();
  const address = await automations.readAddress();
  await automations.choose('Orders');
  // Just the status is handed on, as the tests tell the cases apart by it: 202 for an accepted
  // order, 503 while no page is there to take it, 404 once the automation is gone.
  return async () => (await fetch(address, { method: 'POST', body: '{"order": 7}' })).status;
}

test('a call from outside starts a task, which a reload neither stops nor repeats', async ({
  quelix,
  addresses,
}) => {
  await quelix.enter();
  const order = await openShop(quelix.page, addresses.backend);
  const automations = new Automations(quelix.page);
  // Three seconds keep the run going while the page reloads. With an immediate end there would be
  // nothing for the reload to interrupt.
  await scriptNextRun(addresses.backend, [{ ...END, afterMs: 3000 }]);
  expect(await order()).toBe(202);
  await automations.expectRuns('Execution in progress');
  await quelix.page.reload();
  await automations.open();
  await automations.choose('Orders');
  await automations.expectRuns('Execution completed successfully');
  // Matches "/chat" and "/chat/7", but not "/chat/7/more", so that just the requests that put a
  // question are counted. openShop's own message is among them, hence the filter by prompt.
  const asked = await sentTo(addresses.backend, /^POST \/chat(\/[^/]+)?$/);
  const packed = asked.filter(({ body }) => String(body.question).includes('Pack the order'));
  expect(packed).toHaveLength(1);

  // With the page gone nobody can run the order. It may take a moment until that is noticed, so
  // orders are sent until one is refused, and the log must own up to it later.
  await quelix.page.goto('about:blank');
  await expect.poll(order).toBe(503);
  await quelix.open();
  await automations.open();
  await automations.choose('Orders');
  await automations.expectRuns('Execution was missed');
});

test('the automations of a session are deleted with it', async ({ quelix, addresses }) => {
  await quelix.enter();
  const order = await openShop(quelix.page, addresses.backend);
  const home = new Home(quelix.page);
  await home.open();
  await home.openSpace('Untitled Space');
  const question = quelix.page.getByRole('alertdialog');
  // Just the automations are out of reach. The question must then say that it couldn't load them,
  // and still let the user delete the session.
  await quelix.cloudIs('away', '/api/v1/trigger/');
  await quelix.page.reload();
  await home.choose('Delete', 'Look after the shop');
  await expect(question).toContainText('Failed to load automations');
  await expect(question.getByRole('button', { name: 'Delete' })).toBeEnabled();
  await question.getByRole('button', { name: 'Cancel' }).click();

  await quelix.cloudIsWell();
  // The computer has lost the internet, but not its own services.
  await quelix.page.evaluate(() => dispatchEvent(new Event('offline')));
  await home.choose('Delete', 'Look after the shop');
  await expect(question).toContainText('Orders');
  await question.getByRole('button', { name: 'Delete' }).click();
  // The address outlives the dialog for a moment, so it is called until it is unknown.
  await expect.poll(order).toBe(404);
});

inWindow('so it does in the desktop window, also after a restart', async ({ quelix }) => {
  await quelix.start();
  await quelix.enter();
  const order = await openShop(quelix.page, await quelix.backend());
  await quelix.quit();
  await quelix.start();
  const automations = new Automations(quelix.page);
  await automations.open();
  await automations.choose('Orders');
  // The backend is asked for anew, as the restart began another one. The order still goes to the
  // address from before the restart, which has to stay valid.
  await scriptNextRun(await quelix.backend(), [END]);
  await expect.poll(order).toBe(202);
  await automations.expectRuns('Execution completed successfully');
});

test('a daily time is typed, and is there again when the user comes back to it', async ({
  quelix,
}) => {
  await quelix.enter();
  await new Session(quelix.page).begin();
  await new Session(quelix.page).say('Hello');
  const automations = new Automations(quelix.page);
  await automations.open();
  await automations.create('News', 'Read the news');
  await automations.runDailyAt('7', '5');
  await automations.save();
  await quelix.page.reload();
  await automations.open();
  await automations.choose('News');
  await automations.choose('News');
  // Typed as "7" and "5", the time comes back with two digits each: "07" and "05".
  await automations.expectTime('07', '05');
});

test('a run that waits for an answer, and those behind it, lead to the question, also after a reload', async ({
  quelix,
  addresses,
}) => {
  await quelix.enter();
  const order = await openShop(quelix.page, addresses.backend);
  const question = {
    ...{ agent: 'developer', run_id: '', version: 1 },
    ...{ interaction_id: 'pay', interaction_type: 'approval', question: 'May I pay?' },
  } as const;
  const task = { task_id: 't', content: 'Look for a cheaper shop', failure_count: 1 };
  // The run gets a task, fails at it, asks for approval and then stands still at waitFor until the
  // reply arrives. Only then does it reach END.
  await scriptNextRun(addresses.backend, [
    ...AT_WORK,
    { step: 'assign_task', data: { ...task, assignee_id: WORKER.agent_id, state: 'running' } },
    { step: 'task_state', data: { ...task, state: 'FAILED', result: '' } },
    { step: 'ask', data: question },
    { waitFor: 'human-reply' },
    END,
  ]);
  expect(await order()).toBe(202);
  const automations = new Automations(quelix.page);
  await automations.expectRuns('Waiting for user');
  // This second run asks nothing itself. It shows "Waiting for user" because it is queued behind
  // the first, and so a single approval below lets both complete.
  await scriptNextRun(addresses.backend, [END]);
  expect(await order()).toBe(202);
  await automations.expectRuns('Waiting for user', 'Waiting for user');
  await quelix.page.reload();
  await automations.open();
  await automations.choose('Orders');
  await automations.openWaitingSession();
  await new Session(quelix.page).approve();
  await automations.open();
  await automations.expectRuns(
    'Execution completed successfully',
    'Execution completed successfully',
  );
});
