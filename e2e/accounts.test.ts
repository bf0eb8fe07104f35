/*
 * Two accounts take turns in one browser, and each must find its own Spaces and sessions again
 * after signing in.
 */
import { Home } from './home.ts';
import { Session } from './session.ts';
import { SignIn } from './sign-in.ts';
import { expect, test } from './web-application.ts';

test('whoever signs in again finds all Spaces and sessions, however slow the cloud is', async ({
  quelix,
}) => {
  const { page } = quelix;
  const signIn = new SignIn(page);
  const session = new Session(page);
  const home = new Home(page);
  await quelix.open();
  await quelix.signUp('ann@example.test');
  await quelix.passFirstRun();
  await session.say('Buy tea');
  for (const task of ['Cut roses', 'Paint the boat']) {
    await quelix.createSpace();
    await session.say(task);
  }
  await quelix.logOut();
  await quelix.signUp('bob@example.test');
  await session.say('Read the news');
  await quelix.logOut();

  // The promise runs its function at once, so `answer` already resolves it when the cloud is told
  // to wait for it.
  let answer = () => {};
  const begin = new Promise<void>((resolve) => {
    answer = resolve;
  });
  await quelix.cloudIs('slow', '/api/v1/spaces', begin);
  await signIn.logIn('ann@example.test', 'long enough');
  await home.open();
  // This has to be seen before `answer` is called, since the loading state ends with the reply.
  await expect(page.getByRole('status', { name: 'Loading Spaces' })).toBeVisible();
  answer();
  await home.expectSpaces('Untitled Space', 'Untitled Space', 'Untitled Space');
  await quelix.cloudIsWell();
  await page.reload();
  await home.expectSpaces('1 session', '1 session', '1 session');
  await quelix.logOut();
  await signIn.logIn('bob@example.test', 'long enough');
  await session.say('Read the weather');
  await session.reopen('Read the news');
  await home.open();
  // Bob never created another Space, so his old and new sessions share one.
  await home.expectSpaces('2 sessions');
});
