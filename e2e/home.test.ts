/*
 * Checks that what a user does on the home page holds elsewhere too: in a second tab, after a
 * reload, and with a cloud that is away or refuses. There are two ways to begin. comeBack fills
 * the cloud with known Spaces, sessions and tasks, for the tests that rename and delete, while
 * finishTask runs a command and so leaves a finished task to open or share. Both sign the user in
 * themselves, so a test calls one of them first.
 */
import { FirstRun } from './first-run.ts';
import { Home } from './home.ts';
import { AT_WORK, Session, scriptNextRun, sentTo } from './session.ts';
import { type Addresses, expect, test, type WebApplication } from './web-application.ts';

const EMAIL = 'ann@example.test';
/**
 * The seeded Spaces, sessions and tasks all bear this instant, so none of them is newer than
 * another.
 */
const DAY = '2026-01-01T00:00:00.000Z';

/** Ann comes back to three Spaces. In "Garden" are two sessions, "Tea" with two tasks. */
async function comeBack(quelix: WebApplication, { cloud, page }: Addresses): Promise<Home> {
  await quelix.enter();
  // The seeded records must belong to the user who has just signed in, and the page's own sign-in
  // record tells which number that is.
  const user_id: number = await quelix.page.evaluate(
    () => JSON.parse(localStorage.getItem('auth-storage') ?? '').state.user_id,
  );
  const shared = { user_id, status: 'active', description: null, metadata: {} };
  const dates = { created_at: DAY, updated_at: DAY };
  // Spaces and sessions have their names as ids, so the path of a request still says "Tea" after a
  // rename. The tasks are numbered from 1: "Buy tea" is 1 and "Drink tea" 2, both in "Tea", and
  // "Cut roses" is 3, in "Roses".
  const seed = {
    users: [{ id: user_id, user_id, username: 'ann', email: EMAIL, password: '' }],
    spaces: ['Garden', 'House', 'Boat'].map((name) => ({
      ...{ ...shared, ...dates, id: name, name, source_type: 'blank', schema_version: 2 },
      ...{ root_path: null, root_fingerprint: null },
    })),
    projects: ['Tea', 'Roses'].map((name) => ({
      ...{ ...shared, ...dates, id: name, name, space_id: 'Garden' },
      ...{ mode: null, workdir_mode: null },
    })),
    histories: ['Buy tea', 'Drink tea', 'Cut roses'].map((question, index) => ({
      ...{ ...dates, id: index + 1, owner: user_id, user_id, space_id: 'Garden', question },
      ...{ project_id: index < 2 ? 'Tea' : 'Roses', task_id: question, run_id: question },
      ...{ project_name: null, summary: null, status: 2, tokens: 1 },
    })),
  };
  // The request below is sent by the test and not by the page, so the page's origin has to be put
  // in by hand.
  const headers = { Origin: new URL(page).origin };
  await fetch(`${cloud}/__control/reset`, {
    method: 'POST',
    headers,
    body: JSON.stringify({ seed }),
  });
  // The page loaded before the seed was in place and has to ask the cloud again.
  await quelix.page.reload();
  const home = new Home(quelix.page);
  await home.open();
  await home.expectSpaces('Garden', 'House', 'Boat');
  return home;
}

test('what the user renames or deletes at home changes everywhere, also in other tabs', async ({
  quelix,
  addresses,
}) => {
  const { page } = quelix;
  const home = await comeBack(quelix, addresses);
  await home.openWorkspace('Garden');
  await quelix.expectInSpace('Garden');

  const tab = await page.context().newPage();
  await tab.goto(page.url());
  await new FirstRun(tab).expectOver();
  // A locator searches anew at each use, so this one follows the other tab's list without that tab
  // being reloaded.
  const sessions = tab.getByRole('complementary').getByRole('listitem');
  await expect(sessions).toContainText(['Tea', 'Roses']);

  // A page behind another one draws once a second.
  await page.bringToFront();
  await home.open();
  await home.openSpace('Garden');
  await home.rename('Tea', 'Green tea');
  await expect(home.row('Green tea')).toBeVisible();
  await expect(sessions).toContainText(['Green tea', 'Roses']);
  await home.delete('Roses');
  await expect(home.row('Roses')).toBeHidden();
  // Given a list, toContainText accepts further items beside those named. The count is what shows
  // that "Roses" has gone.
  await expect(sessions).toHaveCount(1);

  await home.showTab('Tasks');
  await home.delete('Buy tea');
  await expect(home.row('Buy tea')).toBeHidden();
  // After a reload the page can't rely on what it remembered, so the deletions must have reached
  // further than its memory.
  await page.reload();
  await expect(home.row('Drink tea')).toBeVisible();
  await expect(home.row('Buy tea')).toBeHidden();
  // Nobody deleted this task itself: it went with its session "Roses".
  await expect(home.row('Cut roses')).toBeHidden();

  await page.getByRole('button', { name: 'Back' }).click();
  await home.rename('Garden', 'Park');
  await expect(tab.getByRole('button', { name: 'Current Space: Park' })).toBeVisible();
  await home.delete('House');
  await home.expectSpaces('Park', 'Boat');
  // The space in front and the capitals must not keep "Park" from being found.
  await home.search(' PAR');
  await home.expectSpaces('Park');
  await home.openSpace('Park');
  await page.getByRole('button', { name: 'Back' }).click();
  // The search still applies after a visit to the Space, or "Boat" would be back in the list.
  await home.expectSpaces('Park');

  await home.openWorkspace('Park');
  await quelix.createSpace();
  await new Session(page).say('Paint the fence');
  await tab.bringToFront();
  const otherHome = new Home(tab);
  await otherHome.open();
  // This tab hasn't been reloaded since it was opened, yet it must know the new Space, the new
  // name "Park" and that "House" is gone.
  await otherHome.expectSpaces('Untitled Space', 'Park', 'Boat');
});

test('a session keeps the name that it gets while the cloud is away', async ({
  quelix,
  addresses,
}) => {
  const home = await comeBack(quelix, addresses);
  await home.openSpace('Garden');
  await quelix.cloudIs('away', '/api/v1/chat/project');
  await home.rename('Tea', 'Coffee');
  await expect(home.row('Coffee')).toBeVisible();
  // The cloud is still away for these requests, so the new name has to survive on the browser's
  // side.
  await quelix.reopen();
  const reopened = new Home(quelix.page);
  await reopened.open();
  await reopened.openSpace('Garden');
  await expect(reopened.row('Coffee')).toBeVisible();
  await quelix.cloudIsWell();
  // Collects the query of each renaming the cloud was sent. The user does nothing more after
  // cloudIsWell, so the poll waits for the application to send the name by itself.
  const names = async () =>
    (await sentTo(addresses.cloud, /^PUT .*\/project\/Tea\/name$/)).map(({ query }) => query);
  // It is sent again when an answer is lost.
  await expect.poll(names).toContainEqual({ new_name: 'Coffee' });
});

test('what the cloud refuses stays as it was, and words say so', async ({ quelix, addresses }) => {
  const { page } = quelix;
  const home = await comeBack(quelix, addresses);
  await home.openSpace('Garden');
  await expect(home.row('Tea')).toContainText('2');

  // The session goes, but the task that the cloud keeps stays in view.
  await quelix.cloudIs('refusing', '/api/v1/chat/history/1');
  // The refused path is that of "Buy tea", number 1. "Drink tea" can be removed, so the row's
  // count falls from 2 to 1 instead of the row disappearing.
  await home.delete('Tea');
  await expect(page.getByText(/some of its history could not be removed/)).toBeVisible();
  await expect(home.row('Tea')).toContainText('1');
  await quelix.cloudIsWell();
  await home.delete('Tea');
  await expect(home.row('Tea')).toBeHidden();
});

/** In the Space "Plans". */
async function finishTask(quelix: WebApplication): Promise<Session> {
  // The command has to be finished before the Space is renamed, so what the callers find in
  // "Plans" is a task that was begun under the Space's former name.
  const session = new Session(quelix.page);
  await quelix.enter();
  await session.begin();
  await session.runCommand('hostname');
  await quelix.renameSpace('Plans');
  return session;
}

test('a session opens from home as it was, whatever this page knew of it', async ({ quelix }) => {
  const session = await finishTask(quelix);
  // Empties the page's memory, so that the session has to be put together from what was stored.
  await quelix.page.reload();

  const home = new Home(quelix.page);
  await home.open();
  await home.openSpace('Plans');
  await home.showTab('Tasks');
  await home.openRow('Run `hostname`');
  await session.expectToSee(/No model was used/);
});

test('a shared task is played to whoever has its link, while their own agents work', async ({
  quelix,
  addresses,
}) => {
  const { page } = quelix;
  const session = await finishTask(quelix);

  const home = new Home(page);
  await home.open();
  await home.openSpace('Plans');
  await home.showTab('Tasks');
  // Reading the clipboard below needs this permission, which the browser would otherwise ask the
  // user for.
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  await home.choose('Share', 'Run `hostname`');
  await expect(page.getByText('The share link has been copied.')).toBeVisible();
  const link = new URL(await page.evaluate(() => navigator.clipboard.readText()));

  await quelix.logOut();
  await quelix.signUp('bob@example.test');
  await expect(page.getByRole('button', { name: 'Account' })).toBeVisible();
  // The wait for a skip keeps Bob's run going while he watches the shared task.
  await scriptNextRun(addresses.backend, [
    { step: 'confirmed', data: { question: 'Water the roses' } },
    ...AT_WORK,
    { waitFor: 'skip' },
    { step: 'end', data: { message: 'The roses are still dry.' } },
  ]);
  await session.begin();
  await session.say('Water the roses');
  await session.expectAtWork();
  // The origin is left out, so the link is opened at the address where the application under test
  // runs.
  await quelix.open(link.pathname + link.search);
  await session.expectToSee(/No model was used/);
  await session.reopen('Water the roses');
  await session.stop();
  // The closing message arrives only if the run was still there to be stopped, so watching the
  // shared task hasn't ended it.
  await session.expectToSee('The roses are still dry.');
});
