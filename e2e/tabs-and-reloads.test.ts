/*
 * Checks that messages, plans and decisions survive reloads, second tabs, lost answers and slow or
 * refusing services, without counting twice. Many tests hand the backend a script with
 * `scriptNextRun`, act through `Session`, and then look at the page or, with `sentTo`, at the
 * requests that arrived. A script has to be in place before the message that starts its run. Where
 * it says `waitFor`, the run stands still until the user's action comes in, so a later answer on
 * the page proves that the action got through.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import type { Page } from '@playwright/test';
import type { Ask } from '../api/run-stream.ts';
import type { Script } from '../standalone/agent-backend/work/scripted-work.ts';
import { WeakConnection } from './mirror/weak-connection.ts';
import { AT_WORK, Session, scriptNextRun, sentTo } from './session.ts';
import { expect, test } from './web-application.ts';

/** An agent alone that works until it is told to stop. */
const WORK_UNTIL_STOPPED: Script['steps'] = [
  { step: 'confirmed', data: { question: 'First' } },
  ...AT_WORK,
  { waitFor: 'skip' },
  { step: 'end', data: { message: 'The first answer.' } },
];

/** A team that plans to read, and waits until it may start. */
const PLAN: Script['steps'] = [
  { step: 'confirmed', data: { question: 'Plan it' } },
  {
    step: 'to_sub_tasks',
    data: { sub_tasks: [{ id: '1', content: 'Read' }], summary_task: 'Tea|A report' },
  },
  { waitFor: 'start' },
];

test.beforeEach(async ({ quelix }) => {
  await quelix.enter();
});

async function sentQuestions(backend: string): Promise<unknown[]> {
  // Takes `/chat` and `/chat/` with one more segment, so both forms of sending a question count. A
  // deeper path such as `/chat/a/b` doesn't match.
  const messages = await sentTo(backend, /^POST \/chat(\/[^/]+)?$/);
  return messages.map(({ body }) => body.question);
}

/**
 * Counts at once, without waiting, so the text should have been expected before. Exact, to leave
 * out longer texts that contain it.
 */
const countOf = (page: Page, text: string) => page.getByText(text, { exact: true }).count();

test('a message that waits is sent once, wherever the user is and however many tabs are open', async ({
  quelix,
  addresses,
}) => {
  await scriptNextRun(addresses.backend, WORK_UNTIL_STOPPED);
  const session = new Session(quelix.page);
  await session.begin();
  await session.say('First');
  await session.expectAtWork();

  // A page of the same context shares cookies and storage with the first, as a second tab of one
  // browser does.
  const other = await quelix.page.context().newPage();
  await other.goto(quelix.page.url());
  const otherSession = new Session(other);
  // A new tab may not know yet which session was open.
  await otherSession.reopen('First');
  await otherSession.expectAtWork();
  await otherSession.say('Second');
  await session.expectToSee('Second');
  // Scripted while the first run still waits for `skip`: stopping that run lets the waiting
  // message go, and its own run must be ready by then.
  await scriptNextRun(addresses.backend, [
    { step: 'confirmed', data: { question: 'Second' } },
    { step: 'end', data: { message: 'The second answer.' } },
  ]);
  // The first tab leaves the session, so the message has to be sent although it is open in the
  // other tab only.
  await quelix.page.getByRole('button', { name: 'Workspace', exact: true }).click();
  await otherSession.stop();
  await otherSession.expectToSee('The second answer.');
  // Had both tabs sent the waiting message, `Second` would be here twice.
  expect(await sentQuestions(addresses.backend)).toEqual(['First', 'Second']);
  await session.reopen('First');
  await session.expectToSee('The second answer.');
  for (const page of [quelix.page, other]) {
    expect(await countOf(page, 'The first answer.')).toBe(1);
    expect(await countOf(page, 'The second answer.')).toBe(1);
  }
});

test('on a slow cloud, what is typed while a session begins or loads stands in its composer', async ({
  quelix,
}) => {
  const session = new Session(quelix.page);
  await session.begin();
  await quelix.cloudIs('slow');
  await session.say('Water the plants');
  // Nothing is clicked before typing, so the focus must have stayed in the composer while the
  // session is being created.
  await quelix.page.keyboard.type('Feed the ');
  // As from the clipboard or an input method.
  await quelix.page.keyboard.insertText('cat');
  await session.expectDraft('Feed the cat');

  await quelix.page.reload();
  // Again without a click: the composer has to take the focus by itself and put the new letters
  // behind the restored draft.
  await quelix.page.keyboard.type(', twice');
  await session.expectDraft('Feed the cat, twice');
});

test('a paused task is paused after a reload, and can go on or be stopped', async ({
  quelix,
  addresses,
}) => {
  await scriptNextRun(addresses.backend, WORK_UNTIL_STOPPED);
  const session = new Session(quelix.page);
  await session.begin();
  await session.say('cat a.txt | grep foo');
  await session.expectAtWork();
  await session.pause();
  await quelix.page.reload();
  const reloaded = new Session(quelix.page);
  await reloaded.expectToSee('cat a.txt | grep foo');
  await reloaded.expectToSee('Paused after');
  await reloaded.resume();
  await reloaded.expectAtWork();
  // Paused once more, so that stopping is tried on a paused task and not on a running one.
  await reloaded.pause();
  await reloaded.stop();
  await reloaded.expectToSee('The first answer.');
});

test('what the user does counts, and counts once, although its answer is lost', async ({
  quelix,
  addresses,
}) => {
  await scriptNextRun(addresses.backend, WORK_UNTIL_STOPPED);
  const session = new Session(quelix.page);
  await session.begin();
  // Without this answer the page can't know whether its project was created, and may ask again.
  await quelix.loseAnswers(/\/projects$/, 1);
  await session.say('cat a.txt | grep foo');
  await session.expectAtWork();
  const created = await sentTo(addresses.cloud, /^POST .*\/projects$/);
  // Repeated requests must carry the same id. Two with one id leave a set of one; a new id for the
  // second try would make it two.
  expect(new Set(created.map(({ body }) => body.id)).size).toBe(1);

  await quelix.loseAnswers(/\/(take-control|skip-task)$/);
  await session.pause();
  // It can be clicked once the last answer was lost too.
  await session.resume();
  await session.expectAtWork();
  await session.stop();
  await session.expectToSee('Task stopped successfully');
  await session.expectToSee('The first answer.');
  await expect(quelix.page.getByText(/Failed/)).toHaveCount(0);
  // The answer to stopping was lost as well, yet the backend must have been asked just once.
  expect(await sentTo(addresses.backend, /skip-task$/)).toHaveLength(1);
});

test('an edited plan outlasts a reload, saved or not, and is started once for all tabs', async ({
  quelix,
  addresses,
}) => {
  await scriptNextRun(addresses.backend, [
    ...PLAN,
    { step: 'end', data: { message: 'All is read.' } },
  ]);
  const session = new Session(quelix.page);
  await session.begin();
  await session.workWithTeam();
  await session.say('Plan it');
  await session.expectPlan('Read');
  const step = quelix.page.getByRole('textbox', { name: 'Task step 1' });
  // Filled in without saving, so the first reload tests an unsaved edit. `changeStep` below saves,
  // and the second reload tests that.
  await step.fill('Read soon');
  await expect(quelix.page.getByRole('button', { name: 'Save' })).toBeVisible();
  await quelix.page.reload();
  await expect(step).toHaveValue('Read soon');
  await session.changeStep(1, 'Read slowly');
  // Waits until the plan can be started again after saving; an earlier reload could cut the saving
  // off.
  await expect(quelix.page.getByRole('button', { name: 'Start now' })).toBeVisible();
  await quelix.page.reload();
  await session.expectPlan('Read slowly');

  const other = await quelix.page.context().newPage();
  await other.goto(quelix.page.url());
  const otherSession = new Session(other);
  await otherSession.expectPlan('Read slowly');
  // Started in one tab only. The other has to show the result too, without a start of its own.
  await otherSession.startPlan();
  await otherSession.expectToSee('All is read.');
  await session.expectToSee('All is read.');
  expect(await sentTo(addresses.backend, /\/start$/)).toHaveLength(1);
  const edits = await sentTo(addresses.backend, /^PUT \/task\//);
  // Only the last edit is compared, however many were sent before it. The list must hold exactly
  // this one step, but the step and the body may have further properties.
  expect(edits.at(-1)?.body).toMatchObject({ task: [{ content: 'Read slowly' }] });
});

test('what waits behind a withdrawn plan waits for the new request, in all tabs and after a reload', async ({
  quelix,
  addresses,
}) => {
  await scriptNextRun(addresses.backend, PLAN);
  const session = new Session(quelix.page);
  await session.begin();
  await session.workWithTeam();
  await session.say('Plan it');
  await session.expectPlan('Read');
  // The plan hasn't started yet, so this message has to wait behind it.
  await session.say('Send it');
  const other = await quelix.page.context().newPage();
  await other.goto(quelix.page.url());
  await new Session(other).expectPlanToWait('Read');
  // The page is gone before the backend answers, which still has the plan.
  await fetch(`${addresses.backend}/__control/faults`, {
    method: 'POST',
    body: JSON.stringify({ method: 'DELETE', path: '/chat/*', status: 500, delayMs: 10_000 }),
  });
  // The answer to the withdrawal is held back for ten seconds and is a failure then, so the reload
  // comes while the backend still has the plan.
  await session.withdrawPlan('Plan it');
  await quelix.page.reload();
  await session.expectToSee('Send it');
  await scriptNextRun(addresses.backend, [
    { step: 'confirmed', data: { question: 'Plan it well' } },
    { step: 'end', data: { message: 'Here is the plan.' } },
  ]);
  // The text goes behind the restored request: `Plan it` and ` well` are sent together as `Plan it
  // well`.
  await session.say(' well');
  await session.expectToSee('Here is the plan.');
  // The backend refuses the new request until the page has ended the plan.
  const asked = async () => [...new Set(await sentQuestions(addresses.backend))];
  await expect.poll(asked).toEqual(['Plan it', 'Plan it well', 'Send it']);
});

test.describe('with a slow backend', () => {
  // Set by the fixture below and shared with the test, which slows down the same connection that
  // the page uses.
  let connection: WeakConnection;
  test.use({
    settings: async ({ addresses }, use) => {
      // The page gets the address of this connection as its backend. The test scripts its runs at
      // the backend's own address, so those requests don't pass through here.
      connection = new WeakConnection(addresses.backend);
      await connection.begin();
      await use({ localBackendEndpoint: connection.address });
      // What follows `use` runs after the test, so the connection stays up for as long as the test
      // needs it.
      connection.end();
    },
  });

  test('what the user decides and stops reaches the agents although the page is reloaded at once', async ({
    quelix,
    addresses,
  }) => {
    const approval = {
      agent: 'w',
      run_id: '',
      version: 1,
      interaction_id: 'pay',
      interaction_type: 'approval',
      question: 'May I pay?',
    } satisfies Ask;
    await scriptNextRun(addresses.backend, [
      { step: 'confirmed', data: { question: 'Send me tea' } },
      ...AT_WORK,
      { step: 'ask', data: approval },
      { waitFor: 'human-reply' },
      { step: 'notice', data: { process_task_id: '', notice: 'Tea is paid.' } },
      { waitFor: 'skip' },
      { step: 'end', data: { message: 'Tea is on its way.' } },
    ]);
    const session = new Session(quelix.page);
    // Slows the connection anew before each action. The short sleep lets the page send its
    // request, and the reload then comes while that request is still held up.
    const reloadAfter = async (act: () => Promise<void>) => {
      connection.slowDown(1000);
      await act();
      await sleep(100);
      await quelix.page.reload();
    };
    await session.begin();
    await session.say('Send me tea');
    await session.expectToSee('May I pay?');
    await reloadAfter(() => session.approve());
    // The script gets to this notice only after `human-reply`, so seeing it proves that the
    // approval arrived despite the reload.
    await session.expectToSee('Tea is paid.');
    await reloadAfter(() => session.stop());
    // In the same way, this answer stands behind `skip` and proves that stopping arrived.
    await session.expectToSee('Tea is on its way.');
  });
});

test("an agent's form keeps what was filled in, over a refusal and a reload", async ({
  quelix,
  addresses,
}) => {
  const form = {
    agent: 'w',
    run_id: '',
    version: 1,
    interaction_id: 'address',
    interaction_type: 'form',
    question: 'Where do you live?',
    fields: [
      { id: 'city', label: 'City' },
      { id: 'code', label: 'Door code', type: 'secret' },
    ],
  } satisfies Ask;
  await scriptNextRun(addresses.backend, [
    { step: 'confirmed', data: { question: 'Send me tea' } },
    ...AT_WORK,
    { step: 'ask', data: form },
    { waitFor: 'human-reply' },
    { step: 'end', data: { message: 'Tea is on its way.' } },
  ]);
  const session = new Session(quelix.page);
  await session.begin();
  await session.say('Send me tea');
  const city = quelix.page.getByLabel('City');
  await city.fill('York');
  // With the form already in use, its question must not stand on the page a second time.
  await expect(quelix.page.getByText(form.question, { exact: true })).toHaveCount(1);
  await quelix.page.getByLabel('Door code').fill('1234');
  // Set up after the fields are filled and before Enter, so that it meets the first try to send
  // the form. The second try, after the reload, is expected to go through.
  await fetch(`${addresses.backend}/__control/faults`, {
    method: 'POST',
    body: JSON.stringify({ path: '/runs/*/decisions', status: 500, body: { detail: 'Not now' } }),
  });
  await city.press('Enter');
  await expect(quelix.page.getByRole('alert').getByText('Not now')).toBeVisible();
  await expect(city).toBeFocused();
  await quelix.page.reload();
  await expect(city).toHaveValue('York');
  // The door code is of type `secret` and, unlike the city, is not restored. The form is then sent
  // with it left empty.
  await expect(quelix.page.getByLabel('Door code')).toHaveValue('');
  await city.press('Enter');
  await session.expectToSee('Tea is on its way.');
});

test('a reload finds the session while the cloud is away, and the sidebar once it is back', async ({
  quelix,
}) => {
  const session = new Session(quelix.page);
  await session.begin();
  await session.runCommand('hostname');
  await quelix.cloudIs('refusing');
  await quelix.page.reload();
  // The cloud refuses everything now, so what was said and done has to come from elsewhere.
  await session.expectToSee(/No model was used/);
  await quelix.cloudIsWell();
  // There is no further reload: the open page itself has to notice that the cloud is back and fill
  // the sidebar.
  await expect(
    quelix.page.getByRole('listitem').getByRole('button', { name: /Completed$/ }),
  ).toBeVisible();
});

test('whoever is about to begin another session still is after a reload', async ({ quelix }) => {
  const session = new Session(quelix.page);
  await session.begin();
  await session.runCommand('hostname');
  await session.begin();
  // Choosing the team gives the new session a mark, the button `Browser Agent`, by which it is
  // recognised after the reload.
  await session.workWithTeam();
  await quelix.page.reload();
  await expect(quelix.page.getByRole('button', { name: 'Browser Agent' })).toBeVisible();
});

test('an open page goes on after an update has replaced its code', async ({ quelix }) => {
  await quelix.page.getByRole('textbox').fill('What I was about to say');
  // Only the first script fetched from now on is missing, like a file that an update removed.
  // Later ones load, so the page can recover by reloading.
  await quelix.page.route('**/assets/*.js', (route) => route.fulfill({ status: 404 }), {
    times: 1,
  });
  // Listening has to begin before the click, or the load could be over before it is waited for.
  // Hence the promise is kept here and awaited afterwards.
  const reloaded = quelix.page.waitForEvent('load');
  await quelix.page.getByRole('button', { name: 'Home' }).click();
  await reloaded;
  await quelix.open();
  await expect(quelix.page.getByRole('textbox')).toHaveText('What I was about to say');
});

test('a user without the model that was chosen last can choose another', async ({ quelix }) => {
  // As after it was deleted.
  await quelix.changeRecords((text) => text.replace('"modelType":"cloud"', '"modelType":"custom"'));
  // Opened again so that the page starts from the changed records.
  await quelix.open();
  await quelix.page.getByRole('button', { name: 'Select a model' }).click();
  await quelix.page.getByRole('button', { name: 'Select Default Model', exact: true }).click();
  await quelix.page.getByRole('menuitem', { name: 'Quelix Cloud' }).click();
  const withoutModel = 'Not configured Standalone (no model)';
  await quelix.page.getByRole('menuitemradio', { name: withoutModel }).click();
  await quelix.page.goBack();
  // `fill` waits until the field can be edited, so it is the check itself: it would time out if
  // writing were still blocked.
  await quelix.page.getByRole('textbox').fill('Now I can write');
});
