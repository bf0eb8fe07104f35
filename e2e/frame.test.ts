/*
 * Drives the web application in a browser from sign-up to log-out and checks what the user gets to
 * see, above all after a reopen, with a failing cloud or in a second tab. The tests act through
 * the quelix fixture and the page objects Home, Session, SignIn and FirstRun. A test that degrades
 * the cloud does so before the action concerned. Likewise scriptNextRun lays down the steps of an
 * agent run before the user says anything, and sentTo afterwards tells what the backend was sent.
 */
import { FirstRun } from './first-run.ts';
import { Home } from './home.ts';
import { Session, scriptNextRun, sentTo } from './session.ts';
import { SignIn } from './sign-in.ts';
import { expect, test } from './web-application.ts';

test('a new user comes in by keyboard alone, and finds everything again', async ({ quelix }) => {
  const { keyboard } = quelix.page;
  await quelix.open();
  await quelix.reach('Sign up');
  await keyboard.press('Enter');
  await quelix.reach('Email');
  await keyboard.type('ann@example.test');
  await quelix.reach('Password');
  await keyboard.type('long enough');
  await keyboard.press('Enter');
  await quelix.passFirstRun();

  await quelix.reach('Current Space: Untitled Space');
  await keyboard.press('Enter');
  await quelix.reach('More actions for Untitled Space');
  await keyboard.press('Enter');
  // The first Enter opened the menu, and this one takes the entry that has the focus. The name can
  // then be typed at once.
  await keyboard.press('Enter');
  // ControlOrMeta is Command on macOS and Control elsewhere. With the old name selected, typing
  // replaces it instead of adding "Plans" to it.
  await keyboard.press('ControlOrMeta+A');
  await keyboard.type('Plans');
  await keyboard.press('Enter');
  await quelix.expectInSpace('Plans');
  await quelix.reach('Home');
  await keyboard.press('Enter');
  await expect(quelix.page.getByRole('heading', { name: 'Spaces' })).toBeVisible();

  await keyboard.press('ControlOrMeta+/');
  await expect(quelix.page.getByRole('dialog', { name: 'Keyboard Shortcuts' })).toBeVisible();
  await keyboard.press('Escape');

  await quelix.reopen();
  // A user who has been let in must not be asked the first-run questions again.
  await new FirstRun(quelix.page).expectOver();
  await quelix.expectInSpace('Plans');
});

test('a slow cloud takes longer and loses nothing', async ({ quelix }) => {
  await quelix.open();
  await quelix.cloudIs('slow');
  await quelix.signUp('ann@example.test');
  // This label passes with the request, so seeing it also shows that the sign-up really had to
  // wait.
  await expect(quelix.page.getByRole('button', { name: 'Signing up...' })).toBeVisible();
  await quelix.passFirstRun();
  await quelix.expectInSpace('Untitled Space');
  await quelix.renameSpace('Plans');
  await quelix.reopen();
  await quelix.expectInSpace('Plans');

  // Whoever doesn't want to wait stays where they are.
  const created = quelix.page.waitForResponse(
    (response) => /spaces$/.test(response.url()) && response.request().method() === 'POST',
  );
  // The wait for the POST is set up above, before this call, because waitForResponse sees just the
  // responses that come after it was called.
  await quelix.createSpace();
  await quelix.page.keyboard.press('Escape');
  await expect(quelix.page.getByRole('dialog')).toBeHidden();
  // The late answer must have arrived before the next check means something. Checked sooner,
  // "Plans" would be found even if the answer then moved the user to the new Space.
  await created;
  await quelix.expectInSpace('Plans');
  await quelix.createSpace();
  await quelix.expectInSpace('Untitled Space');
});

for (const cloud of ['refusing', 'away'] as const) {
  test(`when the cloud is ${cloud}, words say so and the next try succeeds`, async ({ quelix }) => {
    const { page } = quelix;
    await quelix.open();
    await quelix.cloudIs(cloud);
    await quelix.signUp('ann@example.test');
    await new SignIn(page).expectComplaint('Sign up failed, please try again');

    await quelix.cloudIsWell();
    // The failure is narrowed to the Spaces, so that the sign-up goes through this time and the
    // loading after it fails.
    await quelix.cloudIs(cloud, '/api/v1/spaces');
    // Sends the sign-up again without filling anything in, so the form must have kept both its
    // text and the focus.
    await page.keyboard.press('Enter');
    await quelix.passFirstRun();
    await expect(page.getByText("Your Spaces couldn't be loaded.")).toBeVisible();
    await quelix.cloudIsWell();
    await page.getByRole('button', { name: 'Retry' }).click();
    await quelix.renameSpace('Plans');

    await quelix.cloudIs(cloud);
    await quelix.createSpace();
    await expect(page.getByText('Failed to create Space')).toBeVisible();
    // The cloud is well again only further down. "Plans" therefore has to appear here without its
    // help, and the failed creation must have left no trace.
    await quelix.reopen();
    await quelix.expectInSpace('Plans');

    await quelix.cloudIsWell();
    await quelix.createSpace();
    await quelix.expectInSpace('Untitled Space');
  });
}

test('an account whose answer got lost can be used', async ({ quelix }) => {
  const signIn = new SignIn(quelix.page);
  await quelix.open();
  // The account is made but the browser doesn't learn of it: the first try ends in a general
  // failure, and the second is told that the address is taken.
  await quelix.cloudIs('cut off');
  await quelix.signUp('ann@example.test');
  await signIn.expectComplaint('Sign up failed, please try again');
  await quelix.cloudIsWell();
  await quelix.page.keyboard.press('Enter');
  await signIn.expectComplaint('An account with this e-mail address already exists');
  await quelix.page.getByRole('link', { name: 'Login' }).click();
  await signIn.correctPassword('long enough');
  // The first run is still to come, as the sign-up never got that far in the browser.
  await quelix.passFirstRun();
});

test('the next user of the computer sees nothing of the last one', async ({ quelix }) => {
  await quelix.enter();
  await quelix.renameSpace('Plans of Ann');

  // The answer to Ann's page comes when Bob has signed in.
  await quelix.cloudIs('slow', '/api/v1/spaces');
  // Ann's page asks for her Spaces as it loads, and the delay set above holds the answer back
  // until after her log-out.
  await quelix.reopen();
  const late = quelix.page.waitForResponse(/spaces$/);
  const notice = quelix.page.getByText('Added 1 file');
  await new Session(quelix.page).attach('plans.txt');
  // It stays as long as the pointer is there.
  await notice.hover();
  // Keys instead of clicks, here and in the menu: a click would move the pointer off the notice,
  // which could then vanish by itself and prove nothing about the log-out.
  await quelix.page.getByRole('button', { name: 'Account' }).press('Enter');
  await quelix.page.getByRole('menuitem', { name: 'Log out' }).press('Enter');
  await expect(notice).toBeHidden();
  await quelix.signUp('bob@example.test');
  await late;
  await quelix.expectInSpace('Untitled Space');
  await quelix.page.getByRole('button', { name: 'Home' }).click();
  await expect(quelix.page.getByText(/ Bob!/)).toBeVisible();
  // The word boundaries let "Ann" count only as a whole word, so a text such as "Planning" doesn't
  // disturb the check.
  await expect(quelix.page.getByText(/\bAnn\b/)).toHaveCount(0);
  // What isn't on the screen may still lie in the browser's storage, so its names and values are
  // searched as one string, in capitals or not.
  const kept = await quelix.page.evaluate(() => JSON.stringify(localStorage));
  expect(kept).not.toMatch(/plans of ann|ann@/i);
});

test('each Space shows its own sessions, however it is opened', async ({ quelix, addresses }) => {
  const { page } = quelix;
  await quelix.enter();
  await quelix.renameSpace('Plans');
  const session = new Session(page);
  // The script ends in a wait, which keeps the run at work while the test goes from Space to
  // Space.
  await scriptNextRun(addresses.backend, [
    { step: 'confirmed', data: { question: 'Count the trees' } },
    {
      step: 'to_sub_tasks',
      data: { sub_tasks: [{ id: '1', content: 'Look' }], summary_task: '|' },
    },
    { waitFor: 'skip' },
  ]);
  await session.begin();
  await session.workWithTeam();
  await session.say('Count the trees');
  await session.startPlan();
  await session.expectAtWork();

  await quelix.createSpace();
  await quelix.expectInSpace('Untitled Space');
  // The Space made just before was left untouched. Since the end of the test finds "Ideas" alone,
  // asking twice must not leave an empty "Untitled Space" behind.
  await quelix.createSpace();
  await quelix.renameSpace('Ideas');
  await quelix.openFromHome('Plans');
  await session.reopen('Count the trees');
  await quelix.openFromHome('Ideas');
  await expect(page.getByText('Count the trees')).toBeHidden();

  await quelix.openFromHome('Plans');
  await quelix.deleteSpace('Plans');
  await quelix.expectInSpace('Ideas');
  const stops = await sentTo(addresses.backend, /^PUT .*take-control$/);
  // Comparing the whole list demands exactly one stop: none would leave the agents of the deleted
  // Space at work, and a second one would fail here too.
  expect(stops.map(({ body }) => body)).toEqual([{ action: 'stop' }]);
  const home = new Home(page);
  await home.open();
  await home.expectSpaces('Ideas');
});

test('the keyboard never loses its place, nor a word', async ({ quelix, addresses }) => {
  const { page } = quelix;
  await quelix.enter();
  // What both questions of the script have in common. They differ in interaction_id and in their
  // type: one is answered in words, the other by approval.
  const ask = { agent: 'developer', run_id: '', version: 1 };
  await scriptNextRun(addresses.backend, [
    { step: 'confirmed', data: { question: 'Buy tea' } },
    {
      step: 'to_sub_tasks',
      data: { sub_tasks: [{ id: '1', content: 'Look' }], summary_task: '|' },
    },
    { waitFor: 'start' },
    {
      step: 'ask',
      data: { ...ask, interaction_id: 'a', interaction_type: 'question', question: 'Which kind?' },
      // Meanwhile the user has begun to write.
      afterMs: 4000,
    },
    { waitFor: 'human-reply' },
    {
      step: 'ask',
      data: { ...ask, interaction_id: 'b', interaction_type: 'approval', question: 'May I pay?' },
      afterMs: 1500,
    },
    { waitFor: 'human-reply' },
    { waitFor: 'skip' },
    { step: 'end', data: { message: 'It is **bought**.' } },
  ]);
  const composer = page.getByRole('textbox', { name: 'Ask a follow-up' });
  const session = new Session(page);
  await session.begin();
  await session.workWithTeam();
  await session.say('Buy tea');
  await page.getByRole('button', { name: 'Start now' }).press('Enter');
  // The button just pressed belongs to the plan that has now started, so the focus has to move on
  // to the composer for the typing below to arrive.
  await expect(composer).toBeFocused();

  await page.keyboard.type('And milk');
  await expect(page.getByText('Input required: Which kind?')).toHaveAttribute(
    'aria-live',
    'assertive',
  );
  // Begun before the question came, it isn't the answer. It waits until the task has ended.
  await page.keyboard.press('Enter');
  // This button exists for a queued message, so pressing it proves that "And milk" was held back
  // and not taken as the reply. "Green" is then the reply that the script waits for.
  await page.getByRole('button', { name: 'Remove queued message' }).press('Enter');
  await expect(composer).toHaveText('');
  await session.say('Green');

  // The approval arrives between the two halves of "Thank you". If it took the focus, the second
  // half would be lost.
  await page.keyboard.type('Thank');
  await session.expectToSee('May I pay?');
  await page.keyboard.type(' you');
  // This Enter must neither approve the payment nor take the text away: the approval is still
  // there to be given, and afterwards the composer holds "Thank you".
  await page.keyboard.press('Enter');
  await page.getByRole('button', { name: 'Approve once' }).press('Enter');
  await expect(composer).toHaveText('Thank you');
  await expect(composer).toBeFocused();

  const account = page.getByRole('button', { name: 'Account' });
  await account.press('Enter');
  await page.getByRole('menuitem', { name: 'Keyboard Shortcuts' }).press('Enter');
  await expect(page.getByRole('dialog')).toBeVisible();
  await page.keyboard.press('Escape');
  // A closed dialog gives the focus back to the button whose menu led to it.
  await expect(account).toBeFocused();
  await page.getByRole('button', { name: 'Home' }).press('Enter');
  await expect(page.getByRole('heading', { name: 'Spaces' })).toBeFocused();
  const back = page
    .getByRole('banner')
    .getByRole('button', { name: 'Untitled Space', exact: true });
  await back.press('Enter');
  await expect(composer).toBeFocused();

  // Ends the script's last wait, after which the closing message comes. Its Markdown asterisks
  // must not be read out, and being no question it is announced politely.
  await session.stop();
  await expect(page.getByText('Agent: It is bought.')).toHaveAttribute('aria-live', 'polite');
});

test('whoever signs out in one tab is signed out in all', async ({ quelix }) => {
  await quelix.enter();
  // A page of the same context shares storage with the first, as two tabs of one browser do, so it
  // needs no sign-in of its own.
  const tab = await quelix.page.context().newPage();
  await tab.goto(quelix.page.url());
  await new FirstRun(tab).expectOver();
  await quelix.logOut();
  // This tab is neither reloaded nor touched, so it has to notice the log-out by itself.
  await expect(tab.getByRole('heading', { name: 'Login' })).toBeVisible();
  await quelix.reopen();
  await expect(quelix.page.getByRole('heading', { name: 'Login' })).toBeVisible();
});

test('damaged records never keep the application from starting', async ({ quelix }) => {
  await quelix.enter();
  await quelix.renameSpace('Plans');

  // The application doesn't write every record anew at once, and each damage needs a whole one.
  const whole = new Map<string, string>();
  // Gives back the text that a record had when it was first met, so that the second damage doesn't
  // start from what the first one left. A halved record, for one, could no longer be parsed by
  // withEachField.
  const wholeRecord = (text: string, name: string) => {
    const record = whole.get(name) ?? text;
    whole.set(name, record);
    return record;
  };
  // The first damage leaves text that is no longer JSON, the second leaves valid JSON with values
  // of the wrong kind.
  const damages = [
    (text: string) => text.slice(0, text.length / 2),
    (text: string) => withEachField(text, 7),
  ];
  for (const damage of damages) {
    // auth-storage is spared in this round, so the user must stay signed in and find the Space
    // without a login.
    await quelix.changeRecords((text, name) =>
      name === 'auth-storage' ? text : damage(wholeRecord(text, name)),
    );
    await quelix.reopen();
    await new FirstRun(quelix.page).expectOver();
    await quelix.expectInSpace('Plans');
  }
  for (const damage of damages) {
    // Now auth-storage is damaged as well. Starting then means arriving at the login, and "Plans"
    // has to come back after it.
    await quelix.changeRecords((text, name) => damage(wholeRecord(text, name)));
    await quelix.reopen();
    await new SignIn(quelix.page).logIn('ann@example.test', 'long enough');
    await quelix.passFirstRun();
    await quelix.expectInSpace('Plans');
  }
});

/**
 * Keeps the names of the fields and the version but gives each field the same value. With 7,
 * {"state":{"a":1,"b":"x"},"version":2} becomes {"state":{"a":7,"b":7},"version":2}. A text that
 * doesn't begin with exactly {"state" is returned unchanged.
 */
function withEachField(text: string, value: unknown): string {
  if (!text.startsWith('{"state"')) return text;
  const { state, version } = JSON.parse(text);
  const fields = Object.keys(state).map((name) => [name, value]);
  return JSON.stringify({ state: Object.fromEntries(fields), version });
}
