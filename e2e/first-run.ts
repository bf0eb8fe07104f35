import { expect, type Page } from '@playwright/test';

/** What the application asks a new user before it lets them in. */
export class FirstRun {
  constructor(private readonly page: Page) {}

  /** Takes what is offered. */
  async pass(): Promise<void> {
    for (const step of ['your language', 'your look', 'your workspace background']) {
      await this.expectStep(`Choose ${step}`);
      await this.goOn();
    }
    await this.expectOver();
  }

  async expectStep(title: string): Promise<void> {
    await expect(this.page.getByRole('group', { name: title })).toBeVisible();
  }

  async expectOver(): Promise<void> {
    await expect(this.page.getByRole('complementary', { name: 'Workspace' })).toBeVisible();
    await expect(this.page.getByText('Welcome to Quelix')).toBeHidden();
  }

  async expectChosen(choice: string): Promise<void> {
    await expect(this.page.getByRole('radio', { name: choice, exact: true })).toBeChecked();
  }

  /** By keyboard: each step begins in its choices. */
  async chooseNext(): Promise<void> {
    await this.page.keyboard.press('ArrowRight');
  }

  async goOn(): Promise<void> {
    await this.page.keyboard.press('Enter');
  }

  async goBack(): Promise<void> {
    await this.page.getByRole('button', { name: 'Back' }).click();
  }
}
