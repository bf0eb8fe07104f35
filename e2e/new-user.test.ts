/*
 * Takes a new account from sign-up through the first choices into the workspace, then restarts,
 * crashes and logs out to see what stays. The later steps lean on the account, the look and the
 * text that the earlier ones left, so their order matters. The last test occupies the cloud's port
 * before the application starts, and counts who connects.
 */
import { createServer } from 'node:net';
import { listenOnLoopback } from '#loopback/listen.ts';
import { expect, test } from './desktop-application.ts';
import { FirstRun } from './first-run.ts';
import { SignIn } from './sign-in.ts';

test('a new user signs up, chooses, and is known at the next start', async ({ quelix }) => {
  await quelix.start();
  // No warning stands above the page.
  expect(await quelix.page.evaluate(() => outerHeight - innerHeight)).toBe(0);
  const signIn = new SignIn(quelix.page);
  const firstRun = new FirstRun(quelix.page);

  // Five characters, where at least eight are needed. The correction changes the password alone,
  // so the address must still be filled in.
  await signIn.signUp('ann@example.test', 'short');
  await signIn.expectComplaint('Password must be at least 8 characters');
  await signIn.correctPassword('long enough');

  await firstRun.expectStep('Choose your language');
  await firstRun.goOn();
  await firstRun.expectStep('Choose your look');
  await firstRun.chooseNext();
  await expect(quelix.page.locator('html')).toHaveAttribute('data-theme', 'dark');
  await firstRun.goOn();
  await firstRun.expectStep('Choose your workspace background');
  // Going back shows whether the look was kept as a choice, and not just applied to the page.
  await firstRun.goBack();
  await firstRun.expectChosen('Dark');
  await firstRun.goOn();
  await firstRun.expectStep('Choose your workspace background');
  await firstRun.goOn();
  await firstRun.expectOver();

  await quelix.page.getByRole('textbox').fill('What I was about to say');

  // Nothing runs, so nobody is asked.
  expect(await quelix.close(), quelix.output).toBe(0);

  await quelix.start();
  await new FirstRun(quelix.page).expectOver();
  await expect(quelix.page.locator('html')).toHaveAttribute('data-theme', 'dark');
  await expect(quelix.page.getByRole('textbox')).toHaveText('What I was about to say');

  // Kept a moment after each change, because a page that crashes can't do it.
  await quelix.page.getByRole('textbox').fill('What I mean');
  // Waits until the text is in storage, as a crash before that would lose it.
  await expect
    .poll(() => quelix.page.evaluate(() => JSON.stringify(localStorage)))
    .toContain('What I mean');
  await quelix.crashPage();
  await expect(quelix.page.getByRole('textbox')).toHaveText('What I mean');

  await quelix.page.getByRole('button', { name: 'Account' }).click();
  await quelix.page.getByRole('menuitem', { name: 'Log out' }).click();
  await new SignIn(quelix.page).logIn('ann@example.test', 'long enough');
  await new FirstRun(quelix.page).expectOver();
});

test("a program that was faster to take the cloud's port learns nothing", async ({ quelix }) => {
  let visits = 0;
  // A bare TCP server counts connections, so even one that sends nothing would show. It has to
  // listen before the start, or the port could already be taken.
  const stranger = createServer(() => visits++);
  await listenOnLoopback(stranger, quelix.cloudPort);
  await quelix.start();
  await new SignIn(quelix.page).signUp('ann@example.test', 'long enough');
  await new FirstRun(quelix.page).expectStep('Choose your language');
  expect(visits).toBe(0);
  stranger.close();
});
