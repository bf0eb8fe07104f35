import type { Page } from '@playwright/test';

/**
 * Signs Ann up and stores her session in the browser, as if she had already been through the
 * first-run steps. `page` must not show the application, which would overwrite the session with its
 * own state.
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
