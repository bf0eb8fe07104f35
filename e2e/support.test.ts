import { readFile } from 'node:fs/promises';
import { expect, test } from './desktop-application.ts';
import { Session } from './session.ts';

test("the journals of the user's tasks can be saved", { tag: '@shared-window' }, async ({
  running: quelix,
}) => {
  await quelix.enterAfterOthers();
  const { page } = quelix;
  await new Session(page).runCommand('hostname');

  await page.getByRole('button', { name: 'Account' }).click();
  await page.getByRole('menuitem', { name: 'Support' }).click();
  await page.getByRole('button', { name: 'Download Zarno log' }).click();
  const saved = page.getByText(/^Log saved to /);
  await expect(async () => {
    // The host draws its dialogs out of reach. This one already has a name for the file.
    if ((await page.locator('html > div').count()) > 0) await page.keyboard.press('Enter');
    await expect(saved).toBeVisible({ timeout: 2000 });
  }).toPass();
  const archive = await readFile((await saved.innerText()).replace('Log saved to ', ''));
  expect(archive.includes('journal.jsonl')).toBe(true);
  // The cloud got this task's journal when it ended.
  expect(quelix.output).not.toContain('Failed to upload log: The server answered');
});
