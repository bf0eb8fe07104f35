/*
 * Checks how a session that is open in the web application can be followed and steered from
 * outside by its link. A script tells the backend what the next run does, and its waitFor steps
 * hold the run until a command has arrived, so that text on the screen proves that the command had
 * its effect. Two tests drive a second page that plays a phone; the third sends commands straight
 * to the cloud address with the token from the link. Scripts have to be in place before the
 * message that begins their run.
 */
import { randomUUID } from 'node:crypto';
import type { Page } from '@playwright/test';
import { LINK_TOKEN_HEADER } from '../api/remote-control.ts';
import { Session, scriptNextRun, sentTo, WORKER } from './session.ts';
import { test as base, expect } from './web-application.ts';

const ASK = {
  agent: 'single_agent',
  interaction_id: 'kind',
  interaction_type: 'question',
  question: 'Green or black tea?',
  run_id: '',
  version: 1,
};

/** Somebody else's device, which knows nothing but the link. */
class Phone {
  constructor(readonly page: Page) {}

  /**
   * The same text may stand on the page more than once, for instance as a title and as a message.
   * Without last() such a locator would be ambiguous and fail.
   */
  async expectToSee(text: string): Promise<void> {
    await expect(this.page.getByText(text).last()).toBeVisible();
  }

  async say(text: string): Promise<void> {
    await this.page.getByRole('textbox').fill(text);
    await this.page.getByRole('button', { name: 'Send' }).tap();
  }

  async choose(action: string): Promise<void> {
    await this.page.getByRole('button', { name: 'More actions' }).tap();
    await this.page.getByRole('menuitem', { name: action }).tap();
  }

  async confirm(action: string): Promise<void> {
    await this.page.getByRole('alertdialog').getByRole('button', { name: action }).tap();
  }
}

/** By which others can follow the session that is open. */
async function createLink(page: Page): Promise<string> {
  await page.getByRole('button', { name: 'Dispatch' }).click();
  await page.getByRole('button', { name: 'Start', exact: true }).click();
  // The link is read from the text of the notice, which is found by the path within it. Reading
  // waits until the notice is there.
  const notice = page.getByText(/\/remote-control\//);
  return (await notice.first().textContent()) ?? '';
}

/**
 * A page from browser.newPage has a context of its own, so the phone shares no cookies or storage
 * with the user's page. hasTouch is needed because tap() fails without it.
 */
const test = base.extend<{ phone: Phone }>({
  phone: async ({ browser }, use) => {
    const screen = { viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true };
    const page = await browser.newPage(screen);
    await use(new Phone(page));
    await page.close();
  },
});

test('a phone follows a session by its link, answers, stops and goes on, until the link is revoked', async ({
  quelix,
  addresses,
  phone,
}) => {
  await quelix.enter();
  // The run stands still twice: 'Green' from the phone lets it pass human-reply, and 'Stop task'
  // lets it pass skip. The text after each wait therefore can't appear before the phone's command
  // has worked.
  await scriptNextRun(addresses.backend, [
    { step: 'confirmed', data: { question: 'Write about tea' } },
    { step: 'create_agent', data: { ...WORKER, tools: [] } },
    { step: 'activate_agent', data: { ...WORKER, message: 'I look for books on tea.' } },
    { step: 'ask', data: ASK },
    { waitFor: 'human-reply' },
    { step: 'activate_agent', data: { ...WORKER, message: 'I read about green tea.' } },
    { waitFor: 'skip' },
    { step: 'end', data: { message: 'There is half a report.' } },
  ]);
  const session = new Session(quelix.page);
  await session.begin();
  await session.say('Write about tea');
  await session.expectToSee('Green or black tea?');

  await phone.page.goto(await createLink(quelix.page));
  await phone.expectToSee('Write about tea');
  await phone.expectToSee('I look for books on tea.');
  await phone.say('Green');
  await phone.expectToSee('I read about green tea.');
  await phone.choose('Stop task');
  await phone.confirm('Stop task');
  await phone.expectToSee('Stop task command sent');
  // The notice covers nothing that is in use.
  await phone.page.getByRole('textbox').click({ trial: true, timeout: 2000 });
  await phone.expectToSee('There is half a report.');

  // The first script has ended, so the next message begins a new run, which needs its steps
  // beforehand.
  await scriptNextRun(addresses.backend, [
    { step: 'confirmed', data: { question: 'Go on' } },
    { step: 'end', data: { message: 'The report is whole.' } },
  ]);
  await phone.say('Go on');
  await phone.expectToSee('The report is whole.');

  await quelix.page.getByRole('button', { name: 'Revoke link' }).click();
  await phone.expectToSee('This link was revoked or has expired.');
  // Revoking must also take away what the phone has already shown, not just refuse new commands.
  await expect(phone.page.getByText('The report is whole.')).toBeHidden();
});

test('what a phone was about to answer begins no task when the question was answered elsewhere', async ({
  quelix,
  addresses,
  phone,
}) => {
  await quelix.enter();
  await scriptNextRun(addresses.backend, [
    { step: 'create_agent', data: { ...WORKER, tools: [] } },
    { step: 'ask', data: ASK },
    { waitFor: 'human-reply' },
    { step: 'activate_agent', data: { ...WORKER, message: 'I read about green tea.' } },
    { waitFor: 'skip' },
  ]);
  const session = new Session(quelix.page);
  await session.begin();
  await session.say('Write about tea');
  await session.expectToSee('Green or black tea?');
  await phone.page.goto(await createLink(quelix.page));
  await phone.expectToSee('Green or black tea?');
  // Typed but not sent: the phone holds 'Black' while the question is still open, and the user
  // then answers 'Green' first.
  await phone.page.getByRole('textbox').fill('Black');
  await session.reopen('Write about tea');
  await session.say('Green');
  await phone.expectToSee('I read about green tea.');
  await phone.page.getByRole('button', { name: 'Send' }).tap();
  await phone.expectToSee('This question was answered elsewhere');
  // The text stays in the field, so the owner of the phone doesn't lose what was refused.
  await expect(phone.page.getByRole('textbox')).toHaveValue('Black');
});

test('tasks that another service adds wait for the current one, unless it withdraws them', async ({
  quelix,
  addresses,
}) => {
  await quelix.enter();
  const answer = (message: string) => [{ step: 'end' as const, data: { message } }];
  const beginning = [{ waitFor: 'skip' as const }, ...answer('There is a report.')];
  // Three runs are scripted in the order in which they will be used. The first waits for a skip,
  // which keeps it busy while tasks are added; the other two serve the tasks that are left in the
  // end.
  for (const steps of [beginning, answer('It is short.'), answer('It has pictures.')]) {
    await scriptNextRun(addresses.backend, steps);
  }
  const session = new Session(quelix.page);
  await session.begin();
  await session.say('Write about tea');
  // For a link that ends in /abc-1#t=xyz this gives the id abc-1 and the token xyz. A browser
  // keeps what follows # to itself, so the token has to be sent on purpose, which send() does in a
  // header.
  const [, id, token = ''] = /([\w-]+)#t=(\S+)/.exec(await createLink(quelix.page)) ?? [];
  await quelix.page.getByRole('button', { name: 'Write about tea' }).click();

  async function send(type: string, payload: object): Promise<void> {
    // A fresh id for each call keeps two commands from looking like one that was repeated.
    const body = { type, payload, source_channel: 'remote_web', client_request_id: randomUUID() };
    const path = `/api/v1/remote-control/sessions/${id}/commands`;
    const sent = await fetch(addresses.cloud + path, {
      method: 'POST',
      headers: { [LINK_TOKEN_HEADER]: token },
      body: JSON.stringify(body),
    });
    expect(sent.status).toBe(200);
  }
  await send('add_task', { content: 'Add pictures' });
  await session.expectToSee('Add pictures');
  // The sender picks the task_id itself, so that it can name the same task when it withdraws it.
  await send('add_task', { content: 'Print it', task_id: 'print' });
  await session.expectToSee('Print it');
  await send('remove_task', { task_id: 'print' });
  await expect(quelix.page.getByText('Print it')).toBeHidden();
  await send('supplement', { question: 'Keep it short' });
  await session.expectToSee('Keep it short');

  // Skipping ends the first run and lets the waiting ones follow, one by one. The text awaited
  // next belongs to the third script, so by then both have run.
  await send('skip_task', {});
  await session.expectToSee('It has pictures.');
  const sent = await sentTo(addresses.backend, /^POST \/chat\/[^/]+$/);
  // The supplement came last but goes first, ahead of 'Add pictures', and the withdrawn 'Print it'
  // was never sent. The first task isn't in the list because it went to /chat, without a further
  // part in its path.
  expect(sent.map(({ body }) => body.question)).toEqual(['Keep it short', 'Add pictures']);
});
