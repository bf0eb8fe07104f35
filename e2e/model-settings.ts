/*
 * Drives the settings pages by roles and labels, in the words that a user sees. `open` comes first
 * and picks a section, and `choosePanel` and `fill` then work on whatever is showing. `save`
 * presses the button without waiting, so a caller checks the outcome with `expectDefault` or
 * `expectToSee`. `chooseLocalModel` runs this course for Ollama, and needs the models section to
 * be open already.
 */
import { expect, type Page } from '@playwright/test';
import { SettingsScreen } from './settings-screen.ts';

/** The settings of models and sub-agents, as the user deals with them. */
export class ModelSettings {
  constructor(private readonly page: Page) {}

  async open(section: 'Models' | 'Sub Agents'): Promise<void> {
    const screen = new SettingsScreen(this.page);
    await screen.open();
    await screen.openSection(section);
  }

  async expectOpen(section: string): Promise<void> {
    await expect(this.page.getByRole('heading', { name: section, level: 1 })).toBeVisible();
  }

  /**
   * The wait for the heading keeps a following `fill` from typing into the panel before, whose
   * fields can have the same labels.
   */
  async choosePanel(name: string): Promise<void> {
    await this.page.getByRole('navigation').getByRole('button', { name }).click();
    await expect(this.page.getByRole('heading', { name, level: 3 })).toBeVisible();
  }

  async fill(fields: Record<string, string>): Promise<void> {
    for (const [name, text] of Object.entries(fields)) {
      await this.page.getByLabel(name, { exact: true }).fill(text);
    }
  }

  async expectToBeAt(field: string): Promise<void> {
    await expect(this.page.getByLabel(field, { exact: true })).toBeFocused();
  }

  private async chooseModel(name: string): Promise<void> {
    const option = this.page.getByRole('option', { name });
    // The list closes when another window takes the focus.
    await expect(async () => {
      // A retry may find the list still open, and then goes straight to the option. The short
      // timeouts end a stuck click, so that `toPass` can look at the list again.
      if (!(await option.isVisible())) {
        await this.page.getByRole('combobox', { name: 'Model Type' }).click({ timeout: 2000 });
      }
      await option.click({ timeout: 2000 });
    }).toPass();
  }

  /** One of this computer's, which a test plays. */
  async chooseLocalModel(endpoint: string): Promise<void> {
    await this.choosePanel('Ollama');
    await this.fill({ 'Model Endpoint URL': endpoint });
    await this.chooseModel('recorded');
    await this.save();
    await this.expectDefault('Local model / Ollama (recorded)');
  }

  async save(): Promise<void> {
    await this.page.getByRole('button', { name: 'Save', exact: true }).click();
  }

  async expectToSee(text: string | RegExp): Promise<void> {
    await expect(this.page.getByText(text).first()).toBeVisible();
  }

  async expectDefault(name: string): Promise<void> {
    await expect(this.page.getByRole('button', { name })).toBeVisible();
  }

  /** Back to the workspace. */
  async leave(): Promise<void> {
    await new SettingsScreen(this.page).leave();
  }
}
