import { createServer } from 'node:http';
import type { Locator, Page } from '@playwright/test';
import { listenOnLoopback } from '#loopback/listen.ts';
import {
  type ModelServer,
  startModelServer,
} from '../standalone/agent-backend/trial-tasks/model/model-server.ts';
import { call, say } from '../standalone/agent-backend/trial-tasks/model/recording.ts';
import { test as base, expect } from './desktop-application.ts';
import { ModelSettings } from './model-settings.ts';
import { Session } from './session.ts';

const DESK = `<title>Desk</title>
  <textarea aria-label="Order" style="position: fixed; inset: 0; font-size: 40px"></textarea>`;

const test = base.extend<{ models: ModelServer; desk: string }>({
  // biome-ignore lint/correctness/noEmptyPattern: the runner reads what is asked for from it.
  models: async ({}, use) => {
    const models = await startModelServer();
    await use(models);
    models.close();
  },
  // biome-ignore lint/correctness/noEmptyPattern: likewise.
  desk: async ({}, use) => {
    const server = createServer((_, response) => {
      response.writeHead(200, { 'Content-Type': 'text/html' }).end(DESK);
    });
    const port = await listenOnLoopback(server);
    await use(`http://127.0.0.1:${port}/`);
    server.closeAllConnections();
    server.close();
  },
});

/** The view of the whole team. */
class Workforce {
  private readonly view: Locator;

  constructor(private readonly page: Page) {
    this.view = page.getByRole('dialog', { name: 'AI Workforce' });
  }

  async open(): Promise<void> {
    await this.page.getByRole('button', { name: 'Expand workforce' }).click();
    await expect(this.view).toBeVisible();
  }

  async expectSubtask(agent: string, text: string): Promise<void> {
    await expect(this.view.getByRole('article', { name: agent }).getByText(text)).toBeVisible();
  }

  async takeBrowser(agent: string): Promise<void> {
    await this.view.getByRole('radio', { name: agent }).click();
    await this.view.getByRole('button', { name: 'Take Control' }).click();
    // The host draws it above the page.
    await expect.poll(() => this.page.evaluate(isBrowserInMiddle)).toBe(true);
  }

  async typeInBrowser(text: string): Promise<void> {
    const { width, height } = await this.page.evaluate(() => ({
      width: innerWidth,
      height: innerHeight,
    }));
    await this.page.mouse.click(width / 2, height / 2);
    await this.page.keyboard.type(text);
  }

  async giveBack(): Promise<void> {
    await this.view.getByRole('button', { name: 'Give back to Agent' }).click();
    await expect.poll(() => this.page.evaluate(isBrowserInMiddle)).toBe(false);
  }

  async close(): Promise<void> {
    await this.page.keyboard.press('Escape');
    await expect(this.view).toBeHidden();
  }
}

function isBrowserInMiddle(): boolean {
  const element = document.elementFromPoint(innerWidth / 2, innerHeight / 2);
  return element?.parentElement === document.documentElement && element !== document.body;
}

test("a user works in an agent's browser, and adds a worker to the team", {
  tag: '@shared-window',
}, async ({ running: quelix, models, desk }) => {
  await quelix.enterAfterOthers();
  const { page } = quelix;
  const cloud = `http://127.0.0.1:${quelix.cloudPort}/api/v1`;
  await store(page, `${cloud}/provider`, {
    provider_name: 'vllm',
    endpoint_url: models.play('own', [say('Sencha is the oldest.')]),
    model_type: 'small',
  });
  await store(page, `${cloud}/configs`, {
    config_group: 'EXA Search',
    config_name: 'EXA_API_KEY',
    config_value: 'key',
  });
  const settings = new ModelSettings(page);
  await settings.open('Models');
  await settings.choosePanel('OpenAI Compatible');
  await settings.fill({
    'API Key Setting': 'sk-test',
    'API Host Setting': models.play('team', [call('report_ready', { word: 'ready' })]),
    'Model Type Setting': 'large',
  });
  await settings.save();
  await settings.expectDefault('Custom model / OpenAI Compatible (large)');
  await settings.leave();

  const order = { id: '1', content: 'Read the order at the desk', agent: 'browser_agent' };
  models.play('team', {
    coordinator: [
      call('make_plan', { title: 'Order', tasks: [order] }),
      (sent) => say(`The order: ${sent.find(/\w+ cups/)}.`),
    ],
    'Read the order at the desk': [
      call('open_page', { url: desk }),
      call('ask_user', { question: 'Is the order complete?' }),
      call('read_page'),
      (sent) => say(sent.find(/textbox "Order" = "(.*?)"/)),
    ],
  });
  const session = new Session(page);
  await session.begin();
  await session.workWithTeam();
  await session.say('What is the order?');
  await session.expectPlan('Read the order at the desk');
  await session.startPlan();
  await session.expectToSee('Is the order complete?');

  // The panel beside the chat follows.
  const panel = page.locator('#session-side-panel');
  await expect(panel.getByText('Browser Agent')).toBeVisible();
  await expect(panel.getByText('Read the order at the desk')).toBeVisible();

  // The agents' browsers outlast the page.
  await page.reload();
  await session.expectToSee('Is the order complete?');

  const workforce = new Workforce(page);
  await workforce.open();
  await workforce.expectSubtask('Browser Agent', 'Read the order at the desk');
  await workforce.takeBrowser('Browser Agent');
  await workforce.typeInBrowser('Seven cups');
  await workforce.giveBack();
  await workforce.close();

  // From the progress to the plan in the chat, and from there to who works on it.
  const step = { name: 'Read the order at the desk' };
  await panel.getByRole('button', step).click();
  await page.locator('[data-task-card]').getByRole('button', step).click();
  await workforce.expectSubtask('Browser Agent', step.name);
  await workforce.close();
  await session.say('Yes, it is');
  await session.expectToSee('The order: Seven cups.');

  await session.begin();
  // The last choice may hold for the new session.
  const addWorker = page.getByRole('button', { name: 'Add', exact: true });
  const single = page.getByRole('button', { name: 'Single Agent' });
  await expect(addWorker.or(single)).toBeVisible();
  if (await single.isVisible()) await session.workWithTeam();
  await addWorker.click();
  const editor = page.getByRole('dialog', { name: 'Add Your Agent' });
  await editor.getByLabel('Name Your Agent').fill('Historian');
  await editor.getByLabel('Description').fill('Knows the past of tea');
  await editor.getByRole('button', { name: 'Uninstall' }).click();
  await editor.getByRole('button', { name: 'Install', exact: true }).click();
  await page.getByLabel('EXA_API_KEY').fill('new key');
  await page.keyboard.press('Enter');
  const search = editor.getByRole('checkbox', { name: 'EXA Search' });
  await expect(search).toBeChecked();
  await expect(search).toBeEnabled();
  await editor.getByRole('switch').click();
  await editor.getByRole('combobox', { name: 'Model Platform' }).click();
  await page.getByRole('option', { name: 'Local model' }).click();
  await editor.getByRole('button', { name: 'Save changes' }).click();
  await expect(page.getByRole('button', { name: 'Historian' })).toBeVisible();

  const tasks = [{ id: '1', content: 'Find the oldest tea', agent: 'Historian' }];
  models.play('team', {
    coordinator: [
      call('make_plan', { title: 'Oldest tea', tasks }),
      (sent) => say(`Found: ${sent.find(/Sencha is the oldest/)}.`),
    ],
  });
  await session.say('Which tea is the oldest?');
  await session.expectPlan('Find the oldest tea');
  await session.startPlan();
  await session.expectToSee('Found: Sencha is the oldest.');
  const [asked] = models.requestsTo('own');
  expect(asked).toMatchObject({ model: 'small' });
  expect(JSON.stringify(asked?.messages)).toContain('Knows the past of tea');
  expect(asked?.tools?.map((tool) => tool.function.name)).toContain('exa_search');
});

/** Keeps something with the user's account. */
async function store(page: Page, address: string, record: object): Promise<void> {
  const status = await page.evaluate(
    async ([target = '', body]) => {
      const { token } = JSON.parse(localStorage.getItem('auth-storage') ?? '').state;
      const headers = { Authorization: `Bearer ${token}` };
      return (await fetch(target, { method: 'POST', headers, body })).status;
    },
    [address, JSON.stringify(record)],
  );
  expect(status).toBe(200);
}
