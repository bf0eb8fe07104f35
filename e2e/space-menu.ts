import { expect, type Page } from '@playwright/test';

export async function turnOnVersions(page: Page): Promise<void> {
  const turnOn = { name: 'Turn on version history' };
  await openSpaceMenu(page);
  await page.getByRole('button', turnOn).click();
  await page.getByRole('alertdialog').getByRole('button', turnOn).click();
  await expect(page.getByText('Version history is on.')).toBeVisible();
  // When it goes, it takes the focus back to where it came from.
  await expect(page.getByRole('alertdialog')).toBeHidden();
  // The question has closed it.
  await expect(page.getByRole('dialog', { name: 'Select a Space' })).toBeHidden();
}

export async function openSpaceMenu(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Current Space' }).click();
}
