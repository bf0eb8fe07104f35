/*
 * Plays a user's choices against a failing connection and checks that the page is honest about
 * them. Each test opens a choice from CHOICES, lets suffer spoil the requests that save it, makes
 * the choice and asks seemsToHold what the page claims. After a reload with a working connection,
 * the claim must prove true, and what is shown must not change later. A few combinations run by
 * default, and an environment variable adds the rest, along with pairs of choices made in two
 * tabs.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import type { BrowserContext, Page, Route } from '@playwright/test';
import { SpaceProfile } from '../space-profile.ts';
import { expect, test } from '../web-application.ts';
import { CHOICES, type Choice, modelMenu } from './table.ts';

/** Longer than a page tries to get a change through. */
const TRYING_MS = 8000;

/** Once a control is there, it shows its value at once. A busy machine needs a moment. */
const DRAWING_MS = 2000;

/** What happens to the request that saves a choice. */
const MISHAPS = {
  'is refused once': {
    times: 1,
    // The page calls another origin. Without this header it couldn't read the status and would see
    // a network error in place of a refusal.
    handle: (route) =>
      route.fulfill({ status: 503, headers: { 'Access-Control-Allow-Origin': '*' } }),
  },
  'gets no answer': {
    async handle(route) {
      // The change does reach the server, and just the answer is lost. The page can't know whether
      // it was saved.
      await route.fetch();
      await route.abort('connectionreset');
    },
  },
  'is cut off by a reload': {
    // Holds the request back without an answer, until the reload has done away with the page that
    // sent it.
    handle: () => sleep(TRYING_MS),
    isReloaded: true,
  },
} satisfies Record<string, Mishap>;

interface Mishap {
  times?: number;
  handle(route: Route): Promise<void>;
  isReloaded?: boolean;
}

/** Those that hurt most. `npm run choices` plays all. */
const ALWAYS: [keyof typeof CHOICES, keyof typeof MISHAPS][] = [
  ["a session's model", 'is refused once'],
  ['an automation', 'is cut off by a reload'],
];
const ALL = Object.keys(CHOICES).flatMap((choice) =>
  Object.keys(MISHAPS).map((mishap) => [choice, mishap] as (typeof ALWAYS)[number]),
);

test.beforeEach(({ quelix }) => quelix.enter());

for (const [name, mishap] of process.env.QUELIX_ALL_CHOICES ? ALL : ALWAYS) {
  test(`the user sees what they chose, or why not, if ${name} ${mishap}`, async ({
    quelix,
    addresses,
  }) => {
    const choice: Choice = CHOICES[name];
    const { page } = quelix;
    await choice.open(page, addresses);
    // Comes after open, so that the preparations go through undisturbed.
    await suffer(page.context(), choice, MISHAPS[mishap]);
    await choice.choose(page);
    const isHeld = await seemsToHold(page, choice, MISHAPS[mishap]);
    let isWarned = false;
    // A page that is left with unsaved changes may ask first. The warning is remembered, and
    // accepted so that the reload goes on.
    page.on('dialog', (dialog) => {
      isWarned = true;
      void dialog.accept();
    });
    // Nothing that the old page has sent may get through now.
    await page.reload();
    // Has to follow the reload: lifted earlier, the routes would let a late retry of the old page
    // through. Handlers that still wait fail without harm.
    await page.context().unrouteAll({ behavior: 'ignoreErrors' });
    await choice.reopen?.(page);
    await choice.control(page).waitFor();
    const chosen = choice.chosen(page);
    // A choice that seemed to hold, without a warning, must be there. One that didn't hold must be
    // absent only if the server refused it: after a lost answer it may have been saved all the
    // same. In the other cases either result will do, as long as it stays.
    const isCertain = isHeld ? !isWarned : mishap === 'is refused once';
    if (isCertain) await expect(chosen).toBeVisible({ visible: isHeld, timeout: DRAWING_MS });
    else await sleep(DRAWING_MS);
    // Whoever looks now must not see it change later.
    const isThere = await chosen.isVisible();
    await sleep(TRYING_MS);
    expect(await chosen.isVisible()).toBe(isThere);
  });
}

/** What is chosen in one tab, and what in another that was opened before. */
const PAIRS: [keyof typeof CHOICES, keyof typeof CHOICES][] = [
  ["a session's model", "a session's effort"],
  ['Auto Memory', 'the use of memory'],
  ["a Space's name for its profile", "a Space's approval mode there"],
];

// Both choices of a pair are saved at the same kind of address. A tab that sent its whole old
// state along would undo what the other had chosen.
for (const [one, other] of process.env.QUELIX_ALL_CHOICES ? PAIRS : []) {
  test(`${one} and ${other} can be chosen in two tabs`, async ({ quelix, addresses }) => {
    const { page } = quelix;
    await CHOICES[one].open(page, addresses);
    const tab = await page.context().newPage();
    await tab.goto(page.url());
    await CHOICES[one].choose(page);
    await CHOICES[other].choose(tab);
    await sleep(2000);
    for (const shown of [page, tab]) {
      await shown.reload();
      await expect(CHOICES[one].chosen(shown)).toBeVisible();
      await expect(CHOICES[other].chosen(shown)).toBeVisible();
    }
  });
}

async function suffer(context: BrowserContext, { savedAt }: Choice, mishap: Mishap) {
  const { times = Number.POSITIVE_INFINITY } = mishap;
  let count = 0;
  // Reading and preflight requests pass. Changes are counted, so with times 1 the first one
  // suffers and the retry gets through, while without times all of them suffer.
  await context.route(savedAt, async (route) => {
    const isChange = !['GET', 'OPTIONS'].includes(route.request().method());
    if (isChange) count += 1;
    if (!isChange || count > times) return route.continue();
    // The page may be gone.
    await mishap.handle(route).catch(() => {});
  });
}

/** Whether the page shows the choice: until it is reloaded, or once it has given up or got through. */
async function seemsToHold(page: Page, choice: Choice, { isReloaded }: Mishap): Promise<boolean> {
  if (isReloaded) {
    // No answer will come here, so there is no outcome to wait for, just the page's first
    // reaction.
    await sleep(1000);
    return choice.chosen(page).isVisible();
  }
  const notice = page.locator('[data-sonner-toast][data-type=error], [role=alert]');
  const why = choice.unsaved?.(page).or(notice) ?? notice;
  // Begins to watch before the long wait below, as a notice may be gone by its end. Both outcomes
  // become a boolean, so a timeout doesn't reject while nobody awaits it.
  const isTold = why
    .first()
    .waitFor({ timeout: TRYING_MS })
    .then(
      () => true,
      () => false,
    );
  await sleep(TRYING_MS);
  // Shown is not enough: a field keeps what was typed even if the page says that it is unsaved.
  // Choices without such a sign count by what is shown.
  const isHeld =
    (await choice.chosen(page).isVisible()) && !(await choice.unsaved?.(page).isVisible());
  if (!isHeld) expect(await isTold, 'the user reads why it is not saved').toBe(true);
  return isHeld;
}

test('composers show the approval mode that was chosen in the Space settings or another tab', async ({
  quelix,
}) => {
  const { page } = quelix;
  const other = await page.context().newPage();
  await other.goto(page.url());
  const composers = [page, other];
  const expectMode = async (mode: string) => {
    for (const composer of composers) {
      await expect(composer.getByRole('button', { name: `Approval mode: ${mode}` })).toBeVisible();
    }
  };
  await expectMode('Ask me first');
  const profile = new SpaceProfile(page);
  await profile.open();
  await profile.chooseApprovalMode('Full access');
  // Leaving the profile before it is saved could lose the change.
  await profile.expectSaved();
  await page.getByRole('button', { name: 'Open workspace' }).click();
  await expectMode('Full access');
  await other.getByRole('button', { name: 'Approval mode' }).click();
  await other.getByRole('menuitemradio', { name: 'Read only' }).click();
  await expectMode('Read only');
});

test('the composer of another tab names a new default model', async ({ quelix }) => {
  test.skip(!process.env.QUELIX_ALL_CHOICES, 'One of those that only npm run choices plays');
  const { page } = quelix;
  const tab = await page.context().newPage();
  await tab.goto(page.url());
  // The other tab has to be drawn before the model is added, or it would merely load the new
  // state.
  await modelMenu(tab).waitFor();
  await CHOICES['a new model'].open(page);
  await CHOICES['a new model'].choose(page);
  await expect(modelMenu(tab).filter({ hasText: 'oolong' })).toBeVisible();
});
