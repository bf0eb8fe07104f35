/*
 * Drives the settings through a Playwright page, finding controls by role and accessible name.
 * Opening the screen or a section waits for its heading; choosing a tab, filling a field and
 * pressing a button return once the action is done, so a test has to check their effect itself.
 */
import { expect, type Page } from '@playwright/test';

/** The settings, as the user finds them. */
export class SettingsScreen {
  constructor(private readonly page: Page) {}

  async open(): Promise<void> {
    await this.page.getByRole('button', { name: 'Account' }).click();
    await this.page.getByRole('menuitem', { name: 'Settings' }).click();
    await expect(this.page.getByRole('heading', { name: 'Settings' })).toBeVisible();
  }

  async openSection(name: string): Promise<void> {
    await this.page.getByRole('button', { name, exact: true }).click();
    await expect(this.page.getByRole('heading', { name, exact: true })).toBeVisible();
  }

  /** Back to the workspace. */
  async leave(): Promise<void> {
    await this.page.getByRole('button', { name: 'Untitled Space' }).click();
  }

  async chooseTab(name: string): Promise<void> {
    await this.page.getByRole('tab', { name }).click();
  }

  async fill(field: string, text: string): Promise<void> {
    await this.page.getByRole('textbox', { name: field }).fill(text);
  }

  /**
   * Exact, because a name otherwise matches as part of a longer one, whatever its case.
   */
  async press(button: string): Promise<void> {
    await this.page.getByRole('button', { name: button, exact: true }).click();
  }

  async expectNotice(text: string): Promise<void> {
    await expect(this.page.getByText(text).first()).toBeVisible();
  }
}
