/*
 * Follows a workspace profile from editing to publishing, then its installation by a second user
 * on the same computer, down to what the model is sent. `publishKitchen` returns the handle that
 * the installation starts from, while `chooseFolder` and `connect` take the steps that lie outside
 * the installation's own pages. The remaining tests look at how edits outlast closing, leaving, a
 * reload and refused saves, and at which section the navigation marks.
 */
import { mkdir, readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { kitchenFiles } from '../standalone/agent-backend/trial-tasks/kitchen/files.ts';
import {
  type ModelServer,
  startModelServer,
} from '../standalone/agent-backend/trial-tasks/model/model-server.ts';
import { call, say } from '../standalone/agent-backend/trial-tasks/model/recording.ts';
import { expect, test as inWindow } from './desktop-application.ts';
import { FirstRun } from './first-run.ts';
import { ModelSettings } from './model-settings.ts';
import { Session } from './session.ts';
import { SignIn } from './sign-in.ts';
import { BundleInstallation, SpaceProfile } from './space-profile.ts';
import { test } from './web-application.ts';

/**
 * Eleven characters with the space, which is the length that the oven reports once it has been
 * given the key.
 */
const KEY = 'open sesame';

let models: ModelServer;
test.beforeAll(async () => {
  models = await startModelServer();
});
test.afterAll(() => models.close());

inWindow('what one user publishes, another installs and works by', async ({ quelix }) => {
  const recipes = join(quelix.home, 'recipes');
  // The folder must be there before the host's dialog can choose it.
  await mkdir(recipes);
  await quelix.start();
  await quelix.enter();
  const { page } = quelix;
  const handle = await publishKitchen(page);
  await page.getByRole('button', { name: 'Account', exact: true }).click();
  await page.getByRole('menuitem', { name: 'Log out' }).click();

  await new SignIn(page).signUp('bob@example.test', 'long enough');
  await new FirstRun(page).expectOver();
  const installation = new BundleInstallation(page);
  await installation.open();
  await installation.review(handle);
  // The instructions can be read before anything is confirmed. The same sentence is looked for
  // later in what the model is sent.
  await installation.read('instructions/worker.md');
  await installation.expectToSee('Always wear an apron.');
  await installation.press('Confirm and create Workspace');
  await installation.press('Approve installation');
  await installation.save('OVEN_KEY', KEY);
  await installation.press('Choose folder');
  await chooseFolder(page, recipes);
  await installation.press('Approve oven MCP destination');
  await installation.press('Connect');
  await connect(page, 'World clock');

  // Connecting has led away to the settings. The installation is opened again and goes on with the
  // new connection, without another review or the approvals already given.
  await page.getByRole('button', { name: /Untitled Space/ }).click();
  await installation.open();
  await installation.press('Use connection');
  await installation.press('Approve');
  await installation.expectToSee('All declared local bindings are currently available.');
  await installation.press('Install Workspace files and configuration');
  await installation.expectToSee('Runtime ready');
  await installation.press('Open Workspace');
  await expect(page.getByRole('button', { name: 'Current Space: Kitchen' })).toBeVisible();

  // The tool's name begins with `oven`, the server id given in `publishKitchen`. The first reply
  // calls the tool, and the second puts its result behind the apron sentence.
  const endpoint = models.play('cook', [
    call('oven__unlock'),
    ({ result }) => say(`I wear an apron. ${result}`),
  ]);
  const settings = new ModelSettings(page);
  await settings.open('Models');
  await settings.chooseLocalModel(endpoint);
  await page.goBack();
  const session = new Session(page);
  await session.begin();
  await session.say('Bake bread');
  await session.expectToSee(/The oven has a key of 11 letters, •••, and 200 degrees/);
  // The apron in the answer is part of the script, so only the messages sent to the model show
  // that the installed instruction and skill are in use.
  const told = JSON.stringify(models.requestsTo('cook').at(-1)?.messages);
  expect(told).toContain('Always wear an apron.');
  expect(told).toContain('Bakes bread');

  const profile = new SpaceProfile(page);
  await profile.open();
  await profile.reviewInstallation();
  // A key can be replaced after the installation, and the workspace keeps its name.
  await installation.save('OVEN_KEY', 'another key');
  await installation.close();
  await profile.expectName('Kitchen');
  await quelix.quit();
  // Searched after quitting, when the application no longer writes. The first key must not be left
  // in any file under the home folder in plain form.
  expect(await filesWith(quelix.home, KEY)).toEqual([]);
});

async function publishKitchen(page: Page): Promise<string> {
  const profile = new SpaceProfile(page);
  await profile.open();
  await profile.rename('Kitchen');
  await profile.add('instruction', null, {
    Role: 'worker',
    'Instruction asset': 'bundle://instructions/worker.md',
  });
  await profile.add('agent', null, { 'Agent id': 'cook' });
  await profile.add('context', 'Local folder', { 'Slot name': 'recipes' });
  await profile.add('context', 'Bundled file', {
    'Logical reference': 'bundle://context/shelves.md',
  });
  await profile.add('skill', 'Bundle skill', {
    'Skill reference': 'bundle://skills/bread/SKILL.md',
    'Assign to agents': 'cook',
  });
  await profile.add('connector', 'Custom connector', { Connector: 'world_clock' });
  await profile.add('MCP server', 'Bundle definition', {
    'MCP server id': 'oven',
    Definition: 'bundle://mcp/oven.json',
    'Secret slots': 'OVEN_KEY',
    'Assign to agents': 'cook',
  });
  return profile.publish(await kitchenFiles(), 'public');
}

/** In the dialog of the host, which no page can reach. */
async function chooseFolder(page: Page, folder: string): Promise<void> {
  const dialog = page.locator('html > div');
  await expect(dialog).toBeAttached();
  // It may take a moment before it takes keys.
  await expect(async () => {
    // An earlier try may have closed the dialog after its two seconds were over. Without this
    // look, the keys would then go to the page.
    if ((await dialog.count()) === 0) return;
    // Selects what an earlier try has typed, so that the path replaces it and isn't added to it.
    await page.keyboard.press('Control+A');
    await page.keyboard.type(folder);
    await page.keyboard.press('Enter');
    await expect(dialog).not.toBeAttached({ timeout: 2000 });
  }).toPass();
}

async function connect(page: Page, service: string): Promise<void> {
  // A hidden page can still be in the document with a `main` of its own, so only the visible one
  // counts.
  const settings = page.getByRole('main').filter({ visible: true });
  await expect(settings.getByRole('heading', { name: 'Connectors', exact: true })).toBeVisible();
  await settings.getByRole('button', { name: 'Add connector' }).first().click();
  await settings.getByRole('button', { name: service }).first().click();
  await settings.getByRole('button', { name: 'Install', exact: true }).click();
  await expect(page.getByText(`${service} installed`).first()).toBeVisible();
}

/**
 * Gives the paths of the files below the folder that contain the text as plain bytes. An encoded
 * or encrypted copy would not be found.
 */
async function filesWith(folder: string, text: string): Promise<string[]> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true });
  const places = entries.filter((one) => one.isFile()).map((one) => join(one.parentPath, one.name));
  const found = await Promise.all(
    places.map(async (place) => {
      // Latin-1 turns each byte into one character, so binary files can be searched too. A file
      // that can't be read, such as one that has just vanished, counts as having no match.
      const content = await readFile(place, 'latin1').catch(() => '');
      return content.includes(text) ? [place] : [];
    }),
  );
  return found.flat();
}

inWindow('what was typed last is saved before the window closes', async ({ quelix }) => {
  await quelix.start();
  await quelix.enter();
  await new SpaceProfile(quelix.page).open();
  await new SpaceProfile(quelix.page).rename('Kitchen');
  // Closes right after typing, with no wait for a save, so the closing itself has to see to it.
  await quelix.close();
  await quelix.start();
  await new SpaceProfile(quelix.page).open();
  await new SpaceProfile(quelix.page).expectName('Kitchen');
});

test('edits outlast the way back, a reload, and a backend that refuses them', async ({
  quelix,
  addresses,
}) => {
  await quelix.enter();
  await quelix.renameSpace('Garden');
  const profile = new SpaceProfile(quelix.page);
  await profile.open();
  await profile.rename('Roses');
  // Leaves at once, without `expectSaved`, so the new name has to survive even if its save isn't
  // done yet.
  await quelix.page.goBack();
  await profile.open();
  await profile.expectName('Roses');

  // Two saves are refused: the one after typing "Tulips", and the one that leaving by Home sets
  // off. The third, from Retry, gets through.
  await fetch(`${addresses.backend}/__control/faults`, {
    method: 'POST',
    body: JSON.stringify({
      method: 'PUT',
      path: '/spaces/*/workspace-configuration',
      status: 507,
      body: { detail: 'The disk is full' },
      times: 2,
    }),
  });
  await profile.rename('Tulips');
  await expect(quelix.page.getByRole('alert')).toContainText('The disk is full');
  // Starts to listen before the click, or the answer could come and go unnoticed. The first
  // refusal is already over, as its alert is showing.
  const refused = quelix.page.waitForResponse((response) => response.status() === 507);
  await quelix.page.getByRole('button', { name: 'Home' }).first().click();
  await refused;
  await profile.expectName('Tulips');
  await quelix.page.getByRole('button', { name: 'Retry' }).click();
  await profile.expectSaved();
  await quelix.page.reload();
  await profile.expectName('Tulips');
});

test('the section that the user has chosen stays marked, also if it is too near the end to get to the top', async ({
  quelix,
}) => {
  await quelix.enter();
  await new SpaceProfile(quelix.page).open();
  const sections = quelix.page.getByRole('navigation', { name: 'Space settings navigation' });
  // Not awaited here, because the scrolling only begins with the click below. It listens in the
  // capture phase, since a `scrollend` from an element inside the page doesn't bubble up to the
  // document.
  const settled = quelix.page.evaluate(
    () => new Promise((resolve) => document.addEventListener('scrollend', resolve, true)),
  );
  await sections.getByRole('button', { name: 'Connectors' }).click();
  await settled;
  await expect(sections.locator('[aria-current]')).toContainText('Connectors');
  // The wheel acts on what lies under the mouse, so that goes over the page first. The distance is
  // meant to reach the top from anywhere, where the user's own scrolling moves the mark to the
  // first section.
  await quelix.page.mouse.move(640, 400);
  await quelix.page.mouse.wheel(0, -9000);
  await expect(sections.locator('[aria-current]')).toContainText('Identity');
});
