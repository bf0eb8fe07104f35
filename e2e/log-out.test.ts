/*
 * Checks what a log-out does to work in progress: agents are interrupted, the user is asked first,
 * and the work can be taken up after the next login. Three helpers make up that path, to be called
 * in this order: beginLongCommand, logOutAllTheSame, returnToWork. They take a page, so they serve
 * both the browser tabs and the desktop window. Other tests replace the backend's answers by
 * routes, or ask the backend directly.
 */
import type { Page } from '@playwright/test';
import { test as inWindow } from './desktop-application.ts';
import { FirstRun } from './first-run.ts';
import { Session, sentTo } from './session.ts';
import { SettingsScreen } from './settings-screen.ts';
import { SignIn } from './sign-in.ts';
import { expect, test } from './web-application.ts';

async function beginLongCommand(page: Page): Promise<void> {
  const session = new Session(page);
  await session.begin();
  // Five minutes of sleep make sure that the command is still running when the user logs out.
  await session.say('Run `sleep 300`');
  await session.expectAtWork();
}

async function logOutAllTheSame(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Account' }).click();
  await page.getByRole('menuitem', { name: 'Log out' }).click();
  const question = page.getByRole('alertdialog', { name: 'Log out' });
  // Expects the question to appear, so this helper doesn't fit a log-out that goes through
  // unasked.
  await expect(question).toContainText('pauses any running tasks');
  await question.getByRole('button', { name: 'Log out' }).click();
}

async function returnToWork(page: Page): Promise<void> {
  await new SignIn(page).logIn('ann@example.test', 'long enough');
  await new FirstRun(page).expectOver();
  const session = new Session(page);
  await session.reopen('sleep 300');
  await session.takeUpAgain();
  // The command was cut short, so the session must say that its effect is uncertain.
  await session.expectToSee(/Interrupted: it may or may not have taken effect/);
}

test('agents stop at a log-out, whichever tab it is in, and go on when the user returns', async ({
  quelix,
  addresses: { backend },
}) => {
  await quelix.enter();
  await beginLongCommand(quelix.page);
  // Said while the command is running, so it has to wait its turn.
  await new Session(quelix.page).say('And then?');
  const tab = await quelix.page.context().newPage();
  await tab.goto(quelix.page.url());
  await new FirstRun(tab).expectOver();
  await logOutAllTheSame(tab);

  await expect(quelix.page.getByRole('heading', { name: 'Login' })).toBeVisible();
  // Two tabs are open and both end up at the login, but the backend is told once.
  expect(await sentTo(backend, /^POST \/runs\/interrupt$/)).toHaveLength(1);
  await returnToWork(tab);
  // What waited came after it.
  const asked = await sentTo(backend, /^POST \/chat(\/[^/]+)?$/);
  const questions = asked.map(({ body }) => body.question);
  // The second request is the interrupted question taken up again. "And then?" must not come
  // before it.
  expect(questions.slice(0, 2)).toEqual(['Run `sleep 300`', 'Run `sleep 300`']);
});

test('a backend that does not answer may have agents at work, and keeps nobody', async ({
  quelix,
  addresses,
}) => {
  await quelix.enter();
  // A handler that does nothing leaves the requests hanging. The application can't learn whether
  // agents are at work, so it has to ask, and must then let the user go without an answer.
  await quelix.page.route(`${addresses.backend}/**`, () => {});
  await logOutAllTheSame(quelix.page);
  await expect(quelix.page.getByRole('heading', { name: 'Login' })).toBeVisible();
});

test('a backend that is not there has none', async ({ quelix, addresses }) => {
  await quelix.enter();
  // A refused connection is a clear answer, unlike silence.
  await quelix.page.route(`${addresses.backend}/**`, (route) => route.abort('connectionrefused'));
  await quelix.logOut();
});

test('the window in which a user signed in to sites closes', async ({ quelix }) => {
  await quelix.enter();
  const settings = new SettingsScreen(quelix.page);
  await settings.open();
  // Set up before the section opens and sends the request. Its address and headers are then used
  // again to put the same question to the backend.
  const asking = quelix.page.waitForRequest(/\/browser\/status$/);
  await settings.openSection('Cookies');
  const asked = await asking;
  // Asks from the test itself, so it still works when the page is back at the login.
  const isOpen = async () => {
    const answer = await fetch(asked.url(), { headers: asked.headers() });
    return (await answer.json()).is_open;
  };
  await settings.press('Open Browser');
  await settings.expectNotice('Browser opened successfully for login');
  expect(await isOpen()).toBe(true);
  await quelix.logOut();
  // Closing may take a moment after the log-out, hence the repeated asking.
  await expect.poll(isOpen).toBe(false);
});

inWindow(
  'the window asks before a log-out stops agents, too',
  { tag: '@shared-window' },
  async ({ running: quelix }) => {
    await quelix.enterAfterOthers();
    await beginLongCommand(quelix.page);
    await logOutAllTheSame(quelix.page);
    await returnToWork(quelix.page);
  },
);
