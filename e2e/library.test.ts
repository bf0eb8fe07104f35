/*
 * Checks the Skills and Memory sections of the settings, where users keep things they would hate
 * to lose. The tests begin signed in with the settings open, and go to their section themselves.
 * They cover adding, replacing and deleting a skill, two windows that change one note, and the
 * place of the keyboard focus. The helper edit serves the test with two windows, once for a change
 * that succeeds and once for one that is refused.
 */
import type { Page } from '@playwright/test';
import { pack } from '#documents/testing.ts';
import { SettingsScreen } from './settings-screen.ts';
import { expect, test } from './web-application.ts';

test.beforeEach(async ({ quelix }) => {
  await quelix.enter();
  await new SettingsScreen(quelix.page).open();
});

/**
 * Makes a skill file whose header gives the name "Tea" whatever the description, so two of them
 * collide by name and can still be told apart in the list.
 */
const tea = (description: string) =>
  Buffer.from(`---\nname: Tea\ndescription: ${description}\n---\nBoil [water](water.md).`);

test('a skill can be added, switched, looked at and deleted, and is never lost unasked', async ({
  quelix,
}) => {
  const { page } = quelix;
  await new SettingsScreen(page).openSection('Skills');
  const add = async (name: string, buffer: Buffer) => {
    await page.getByRole('button', { name: 'Add skill' }).first().click();
    const file = { name, mimeType: 'application/octet-stream', buffer };
    // Hands the file straight to the input, so no file chooser of the operating system has to be
    // dealt with.
    await page.locator('input[type=file]').setInputFiles(file);
  };
  await add('tea.md', tea('Makes tea'));
  // Found by its description, since the name would also fit the skill that tries to replace it.
  const row = page.getByRole('row').filter({ hasText: 'Makes tea' });
  const enabled = page.getByRole('switch', { name: 'Enable Tea' });
  await enabled.press('Space');
  await expect(row).toContainText('Disabled');
  await expect(enabled).toBeFocused();
  await page.reload();
  await expect(row).toContainText('Disabled');

  // The archive and its folder are called coffee, but the skill inside says "Tea". The question
  // below shows that this inner name decides.
  await add('coffee.zip', await pack({ 'coffee/SKILL.md': tea('Makes coffee') }));
  const question = page.getByRole('alertdialog', { name: 'Replace "Tea" skill?' });
  await question.getByRole('button', { name: 'Cancel' }).click();
  // "Makes tea" is still listed, so cancelling kept the old skill.
  await expect(row).toBeVisible();

  await page.getByRole('link', { name: 'Tea' }).click();
  // The link in the text is shown as its plain word, and the next line checks that the file's
  // header isn't shown as content.
  await expect(page.getByText('Boil water.')).toBeVisible();
  await expect(page.getByText('description:')).toBeHidden();
  await page.getByRole('button', { name: 'Actions for Tea' }).click();
  await page.getByRole('menuitem', { name: 'Delete Skill' }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
  await expect(row).toBeHidden();
  // One of those that come with Quelix.
  await expect(page.getByRole('link', { name: 'meeting-notes' })).toBeVisible();
});

test('two windows that change the same note lose nothing', async ({ quelix }) => {
  const { page } = quelix;
  await new SettingsScreen(page).openSection('Memory');
  await page.getByRole('textbox', { name: 'New Memory' }).fill('Tea at four');
  await page.getByRole('button', { name: 'Add', exact: true }).click();
  await expect(page.getByRole('listitem')).toContainText('Tea at four');

  const other = await page.context().newPage();
  await other.goto(page.url());
  await expect(other.getByRole('listitem')).toContainText('Tea at four');
  await edit(page, 'Tea at five');
  await expect(page.getByRole('listitem')).toContainText('Tea at five');
  // This window began from "Tea at four", which the first has replaced meanwhile. Saving must be
  // refused, or "Tea at five" would be lost without a word.
  await edit(other, 'Coffee at four');
  await expect(other.getByRole('alert')).toContainText('changed in another window');
  // The refused text stays in the field, so its writer loses nothing either. Escape then gives it
  // up and shows the saved note.
  await expect(other.getByRole('textbox', { name: 'Edit Memory' })).toHaveValue('Coffee at four');
  await other.getByRole('textbox', { name: 'Edit Memory' }).press('Escape');
  await expect(other.getByRole('listitem')).toContainText('Tea at five');

  await other.getByRole('button', { name: 'More Memory actions' }).click();
  await other.getByRole('menuitem', { name: 'Archive Memory' }).click();
  await expect(other.getByText('No Personal Memory yet')).toBeVisible();
  await other.getByRole('button', { name: 'View archived' }).click();
  await other.getByRole('button', { name: 'More Memory actions' }).click();
  await other.getByRole('menuitem', { name: 'Restore Memory' }).click();
  // Archived and restored in the other window, the note must be back in this one too.
  await page.reload();
  await expect(page.getByRole('listitem')).toContainText('Tea at five');
});

test('whoever uses the keyboard keeps their place among the notes', async ({ quelix }) => {
  const { page } = quelix;
  await new SettingsScreen(page).openSection('Memory');
  const field = page.getByRole('textbox', { name: 'New Memory' });
  for (const note of ['Tea at four', 'Cake at five']) {
    await field.fill(note);
    await page.getByRole('button', { name: 'Add', exact: true }).press('Enter');
    await expect(page.getByRole('listitem').filter({ hasText: note })).toBeVisible();
    await expect(field).toBeFocused();
  }
  // The locator is resolved anew at each use. Once the first note is archived, it means the button
  // of the note that is left, which is where the focus should land.
  const editFirst = page.getByRole('button', { name: 'Edit', exact: true }).first();
  await editFirst.press('Enter');
  await page.keyboard.press('Escape');
  await expect(editFirst).toBeFocused();
  await page.getByRole('button', { name: 'More Memory actions' }).first().press('Enter');
  await page.getByRole('menuitem', { name: 'Archive Memory' }).press('Enter');
  await expect(page.getByRole('listitem')).toHaveCount(1);
  await expect(editFirst).toBeFocused();
});

/**
 * Doesn't wait for the outcome, because a save may also be refused. The caller checks which of the
 * two happened.
 */
async function edit(page: Page, text: string): Promise<void> {
  await page.getByRole('button', { name: 'Edit', exact: true }).click();
  await page.getByRole('textbox', { name: 'Edit Memory' }).fill(text);
  await page.getByRole('button', { name: 'Save', exact: true }).click();
}
