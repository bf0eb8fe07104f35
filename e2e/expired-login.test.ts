/*
 * Checks what becomes of a user's work when the cloud refuses their login in the middle of a task.
 * Before each test a run is started whose script stops at `skip`, so it is still at work when the
 * login expires. The refusal is played by a route in the browser context; the cloud itself goes on
 * as before. One test logs the same user in again and expects everything back, the other signs up
 * somebody else and expects to find nothing.
 */
import type { BrowserContext, Route } from '@playwright/test';
import { FirstRun } from './first-run.ts';
import { AT_WORK, Session, scriptNextRun } from './session.ts';
import { SignIn } from './sign-in.ts';
import { expect, test } from './web-application.ts';

/** The cloud no longer accepts the tokens that it has given out so far. */
async function expireLogin(context: BrowserContext, cloud: string): Promise<void> {
  // The first token seen after the call counts as the expired one. If that is `Bearer a`, requests
  // with it get 401, while `Bearer b` from a new login passes. Requests without a token pass as
  // well, or nobody could log in.
  let expired: string | undefined;
  const refuse = async (route: Route) => {
    const { authorization } = route.request().headers();
    expired ??= authorization;
    if (!authorization || authorization !== expired) return route.fallback();
    // The page has another origin than the cloud. Without this header the browser would hide the
    // answer, and the application would see a network error instead of a 401.
    const headers = { 'Access-Control-Allow-Origin': '*' };
    return route.fulfill({ status: 401, json: { detail: 'Sign in first' }, headers });
  };
  // Set on the context and not on one page, so that it holds for all tabs.
  await context.route((url) => url.href.startsWith(cloud), refuse);
}

test.beforeEach(async ({ quelix, addresses }) => {
  await quelix.enter();
  await scriptNextRun(addresses.backend, [
    { step: 'confirmed', data: { question: 'First' } },
    ...AT_WORK,
    { waitFor: 'skip' },
    { step: 'end', data: { message: 'The first answer.' } },
  ]);
  const session = new Session(quelix.page);
  await session.begin();
  await session.say('First');
  await session.expectAtWork();
});

test('whoever logs in again goes on where they were, in every tab', async ({
  quelix,
  addresses,
  context,
}) => {
  const { page } = quelix;
  const session = new Session(page);
  const other = await context.newPage();
  await other.goto(`${addresses.page}/home?section=settings`);
  await expect(other.getByRole('button', { name: 'Log out' })).toBeVisible();
  // The new tab is in front now, and the typing below is meant for the first one.
  await page.bringToFront();
  // The first run is still at work, so this message has to wait for its end.
  await session.say('Second');
  await session.attach('tea.txt');
  await page.keyboard.insertText('And then');

  await expireLogin(context, addresses.cloud);
  await page.getByRole('button', { name: 'Account' }).click();
  await page.getByRole('menuitem', { name: 'Refer friends' }).click();
  const notice = 'Your login has expired';
  for (const tab of [page, other]) await expect(tab.getByText(notice)).toBeVisible();
  await new SignIn(page).correctPassword('long enough');

  await expect(other.getByRole('button', { name: 'Log out' })).toBeVisible();
  await expect(page.getByRole('textbox')).toHaveText('And then');
  await session.expectToSee('tea.txt');
  // Must come before `stop`: once the first run ends, the waiting message starts the next one,
  // which needs its script by then.
  await scriptNextRun(addresses.backend, [
    { step: 'confirmed', data: { question: 'Second' } },
    { step: 'end', data: { message: 'The second answer.' } },
  ]);
  await session.stop();
  await session.expectToSee('The first answer.');
  await session.expectToSee('The second answer.');
});

test('another user finds nothing of the one whose login has expired, and ends their tasks', async ({
  quelix,
  addresses,
  context,
}) => {
  const { page } = quelix;
  await page.keyboard.insertText('And then');
  await new Session(page).attach('tea.txt');
  await expireLogin(context, addresses.cloud);
  await page.getByRole('button', { name: 'Home' }).click();
  await expect(page.getByText('Your login has expired')).toBeVisible();
  await quelix.signUp('ben@example.test');
  await new FirstRun(page).expectOver();
  expect(await page.getByText('Added 1 file').count()).toBe(0);
  await expect(page.getByRole('textbox')).toHaveText('');
  await expect(page.getByText('First', { exact: true })).toBeHidden();

  await quelix.logOut();
  // The new login brings a new token, which the route lets through although it still refuses the
  // old one.
  await new SignIn(page).logIn('ann@example.test', 'long enough');
  const session = new Session(page);
  await session.reopen('First');
  await session.takeUpAgain();
});
