/*
 * A tiny plugin is written to disk, imported through the application's menus and the host's folder
 * dialog, and then confirmed until it is the current Space.
 */
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from './desktop-application.ts';

test('a plugin becomes a Space of its own, after a look at it', { tag: '@shared-window' }, async ({
  running: quelix,
}) => {
  const plugin = join(quelix.home, 'kitchen');
  // This also creates the plugin's own folder, which the next file needs.
  await mkdir(join(plugin, 'skills/tea'), { recursive: true });
  await writeFile(join(plugin, 'plugin.json'), '{"name": "Kitchen"}');
  await writeFile(
    join(plugin, 'skills/tea/SKILL.md'),
    '---\nname: Tea\ndescription: Makes tea\n---\nBoil water',
  );
  await quelix.enterAfterOthers();
  const { page } = quelix;

  await page.getByRole('button', { name: 'Current Space' }).click();
  await page.getByRole('button', { name: 'Create new space' }).click();
  await page.getByRole('button', { name: 'Import from Workspace Bundle' }).click();
  await page.getByRole('button', { name: 'Import Agent Plugin as Bundle' }).click();
  await page.getByRole('button', { name: 'Select directory or archive' }).click();
  // The host draws its dialogs out of reach: first it asks for the kind, then for the folder.
  const hostDialog = page.locator('html > div');
  // Enter pressed before the dialog is attached wouldn't reach it.
  await expect(hostDialog).toBeAttached();
  await page.keyboard.press('Enter');
  // What is typed before the second one is there goes nowhere.
  await expect(async () => {
    // A retry may come after the dialog has closed, and then nothing must be typed. Selecting all
    // first replaces what an earlier try left behind.
    if ((await hostDialog.count()) > 0) {
      await page.keyboard.press('ControlOrMeta+A');
      await page.keyboard.type(plugin);
      await page.keyboard.press('Enter');
    }
    // The description from `SKILL.md` shows that the folder was read. The short timeout leaves
    // time for further tries.
    await expect(page.getByText('Makes tea')).toBeVisible({ timeout: 2000 });
  }).toPass();

  await page.getByRole('checkbox', { name: 'Confirm Agent Plugin review' }).click();
  await page.getByRole('button', { name: 'Convert to local draft' }).click();
  await page.getByRole('button', { name: 'Review Workspace draft' }).click();
  // The Space takes its name from `plugin.json`, not from the folder "kitchen".
  await expect(page.getByRole('button', { name: 'Current Space: Kitchen' })).toBeVisible();
});
