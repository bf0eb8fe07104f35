/*
 * Checks that open composers follow the approval mode of their Space without a reload. One tab
 * changes it in the Space settings, then the other in its composer, and after each change both
 * have to show the new mode.
 */
import { SpaceProfile } from './space-profile.ts';
import { expect, test } from './web-application.ts';

test.beforeEach(({ quelix }) => quelix.enter());

test('composers show the approval mode that was chosen in the Space settings or another tab', async ({
  quelix,
}) => {
  const { page } = quelix;
  const other = await page.context().newPage();
  // Opened before anything is chosen, so it has to learn of the change while it is open.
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
  await page.getByRole('button', { name: 'Open workspace' }).click();
  await expectMode('Full access');
  await other.getByRole('button', { name: 'Approval mode' }).click();
  await other.getByRole('menuitemradio', { name: 'Read only' }).click();
  await expectMode('Read only');
});
