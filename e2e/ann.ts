import type { Page } from '@playwright/test';

/**
 * Signs up Ann, and lets the browser know her as somebody who made her first choices long ago. `page` must not
 * show the application: it writes its own records when it goes.
 */
export async function rememberAnn(page: Page, cloud: string): Promise<void> {
  const answer = await fetch(`${cloud}/api/v1/user/sign-up`, {
    method: 'POST',
    body: JSON.stringify({ email: 'ann@example.test', password: 'long enough' }),
  });
  const chosen = { initState: 'done', isFirstLaunch: false, onboardingCompleted: true };
  const record = JSON.stringify({ state: { ...(await answer.json()), ...chosen } });
  await page.evaluate((text) => localStorage.setItem('auth-storage', text), record);
}
