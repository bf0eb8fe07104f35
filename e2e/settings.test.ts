/*
 * Checks in a browser that settings take effect without a reload and outlast one, and that a
 * switch goes back when the cloud refuses the change. Each test enters through the `quelix`
 * fixture and opens the settings with `SettingsScreen`, then reads the result from the page, such
 * as the computed background colour or the direction of the document.
 */
import { SettingsScreen } from './settings-screen.ts';
import { expect, test } from './web-application.ts';

test('the look changes at once, and is there from the first frame of the next start', async ({
  quelix,
}) => {
  await quelix.enter();
  const screen = new SettingsScreen(quelix.page);
  const background = () =>
    quelix.page.evaluate(() => getComputedStyle(document.documentElement).backgroundColor);

  await screen.open();
  await screen.chooseTab('Dark');
  await screen.chooseTab('Whale');
  await expect.poll(background).toBe('rgb(17, 17, 17)');

  await screen.fill('Background', '12345');
  await screen.expectNotice('Hex format: six digits');
  // Five digits are one too few, so the colour from before has to stay.
  expect(await background()).toBe('rgb(17, 17, 17)');
  await screen.fill('Background', '102030');
  // In hexadecimal, 10, 20 and 30 are 16, 32 and 48.
  await expect.poll(background).toBe('rgb(16, 32, 48)');

  await screen.press('Pick Background color');
  await quelix.page.keyboard.type('#203040');
  await quelix.page.keyboard.press('Enter');
  await expect.poll(background).toBe('rgb(32, 48, 64)');

  // Before any of the application's own code.
  await quelix.page.route('**/assets/*.js', (route) => route.abort());
  await quelix.page.reload({ waitUntil: 'domcontentloaded' });
  // Read once, without polling: a colour that came later would be too late here.
  expect(await background()).toBe('rgb(32, 48, 64)');
  await quelix.page.unroute('**/assets/*.js');
  await quelix.page.reload();

  await screen.press('Reset');
  await expect.poll(background).toBe('rgb(17, 17, 17)');
});

test('a refused choice is taken back', async ({ quelix }) => {
  await quelix.enter();
  const screen = new SettingsScreen(quelix.page);
  await screen.open();
  const choice = quelix.page.getByRole('switch', { name: 'Help Improve Quelix' });
  await choice.click();
  await expect(choice).toBeChecked();
  await quelix.page.reload();
  await expect(choice).toBeChecked();

  await quelix.cloudIs('refusing', '/api/v1/user/privacy');
  await choice.click();
  await screen.expectNotice('Failed to save');
  // The click had switched it off, so being checked again means that the change was undone.
  await expect(choice).toBeChecked();
});

test('another language is there at once, mirrored where it is read from the right, and stays', async ({
  quelix,
}) => {
  await quelix.enter();
  const { page } = quelix;
  await new SettingsScreen(page).open();
  // A reload would drop this attribute, so finding it later shows that the language changed in
  // place.
  await page.evaluate(() => document.body.setAttribute('data-not-reloaded', ''));

  await page.getByRole('combobox', { name: 'Language' }).click();
  await page.getByRole('option', { name: 'العربية' }).click();
  await expect(page.getByRole('heading', { name: 'الإعدادات' })).toBeVisible();
  await expect(page.locator('html[lang=ar][dir=rtl] body[data-not-reloaded]')).toBeVisible();
  const sidebar = page.getByRole('button', { name: 'النماذج' });
  await expect.poll(async () => (await sidebar.boundingBox())?.x).toBeGreaterThan(500);

  await page.reload();
  await expect(page.getByRole('heading', { name: 'الإعدادات' })).toBeVisible();
});
