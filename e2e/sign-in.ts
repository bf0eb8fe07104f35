/*
 * Fills in the pages for signing up and logging in. Both ways wait for their heading and then
 * share `submit`, which leaves the password and Enter to `correctPassword`. None of them waits for
 * the outcome, so that is up to the test.
 */
import { expect, type Page } from '@playwright/test';

/** The pages that a user sees before there is a session. */
export class SignIn {
  constructor(private readonly page: Page) {}

  async signUp(email: string, password: string): Promise<void> {
    await this.page.getByRole('link', { name: 'Sign up' }).click();
    // `submit` finds its fields by the same labels on both pages, so typing too early could fill
    // in the page being left.
    await expect(this.page.getByRole('heading', { name: 'Sign up' })).toBeVisible();
    await this.submit(email, password);
  }

  async logIn(email: string, password: string): Promise<void> {
    await expect(this.page.getByRole('heading', { name: 'Login' })).toBeVisible();
    await this.submit(email, password);
  }

  /** Goes on with what stands in the other fields. */
  async correctPassword(password: string): Promise<void> {
    await this.page.getByLabel('Password').fill(password);
    await this.page.keyboard.press('Enter');
  }

  async expectComplaint(text: string): Promise<void> {
    await expect(this.page.getByText(text)).toBeVisible();
  }

  private async submit(email: string, password: string): Promise<void> {
    await this.page.getByLabel('Email').fill(email);
    await this.correctPassword(password);
  }
}
