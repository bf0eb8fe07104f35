import type { Page } from '@playwright/test';
import { Session, scriptNextRun, sentTo } from './session.ts';
import { expect, test } from './web-application.ts';

/** The automations of a session, as the user deals with them. */
class Automations {
  constructor(private readonly page: Page) {}

  async open(): Promise<void> {
    await this.page.getByRole('button', { name: /^Automations/ }).click();
    await expect(this.page.getByText('Created Time')).toBeVisible();
  }

  async create(name: string, prompt: string): Promise<void> {
    await this.page.getByRole('button', { name: 'Create', exact: true }).click();
    await this.dialog.getByLabel('Name').fill(name);
    await this.dialog.getByLabel('Task Prompt').fill(prompt);
  }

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

  async save(): Promise<void> {
    await this.dialog.getByRole('button', { name: /^(Create|Update)$/ }).click();
  }

  /** Returns the address that the user is told. */
  async readAddress(): Promise<string> {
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
    await expect(log.getByRole('listitem')).toContainText(outcomes);
  }

  private get dialog() {
    return this.page.getByRole('dialog');
  }
}

test('a call from outside starts a task, which a reload neither stops nor repeats', async ({
  quelix,
  addresses,
}) => {
  await quelix.signUp('ann@example.test');
  await quelix.passFirstRun();
  const session = new Session(quelix.page);
  const end = { step: 'end', data: { message: 'All is well' } } as const;
  await scriptNextRun(addresses.backend, [end]);
  await session.begin();
  await session.say('Look after the shop');
  await session.expectToSee('All is well');

  const automations = new Automations(quelix.page);
  await automations.open();
  await automations.create('Orders', 'Pack the order');
  await automations.runWhenCalled();
  await automations.save();
  const address = await automations.readAddress();
  await automations.choose('Orders');

  await scriptNextRun(addresses.backend, [{ ...end, afterMs: 3000 }]);
  const call = () => fetch(address, { method: 'POST', body: '{"order": 7}' });
  expect((await call()).status).toBe(202);
  await automations.expectRuns('Execution in progress');
  await quelix.page.reload();
  await automations.open();
  await automations.choose('Orders');
  await automations.expectRuns('Execution completed successfully');
  const asked = await sentTo(addresses.backend, /^POST \/chat(\/[^/]+)?$/);
  expect(asked.filter(({ body }) => String(body.question).includes('Pack the order'))).toHaveLength(
    1,
  );

  await quelix.page.goto('about:blank');
  await expect.poll(async () => (await call()).status).toBe(503);
  await quelix.open();
  await automations.open();
  await automations.choose('Orders');
  await automations.expectRuns('Execution was missed');
});

test('a daily time is typed, and is there again when the user comes back to it', async ({
  quelix,
}) => {
  await quelix.signUp('ann@example.test');
  await quelix.passFirstRun();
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
  await automations.expectTime('07', '05');
});
