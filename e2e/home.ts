/*
 * Turns what a user does on the home page into calls for the tests. The locators are built from
 * roles and visible names, mostly within the page's main region, while menus and dialogs are
 * looked up on the whole page. A caller opens the home page first; openWorkspace does so itself.
 */
import { expect, type Page } from '@playwright/test';

/** The home page, as the user deals with it. */
export class Home {
  constructor(private readonly page: Page) {}

  async open(): Promise<void> {
    // More than one button can match "Home", and Playwright refuses to click when several do.
    await this.page.getByRole('button', { name: 'Home' }).first().click();
    await expect(this.page.getByRole('heading', { name: 'Spaces', exact: true })).toBeVisible();
  }

  async openWorkspace(space: string): Promise<void> {
    await this.open();
    await this.cards
      .filter({ hasText: space })
      .getByRole('button', { name: 'Open workspace' })
      .click();
  }

  async openSpace(name: string): Promise<void> {
    await this.cards.getByRole('button', { name, exact: true }).click();
    await expect(this.page.getByRole('heading', { name, exact: true })).toBeVisible();
  }

  async search(text: string): Promise<void> {
    await this.main.getByRole('textbox', { name: 'Search spaces...' }).fill(text);
  }

  async expectSpaces(...names: string[]): Promise<void> {
    await expect(this.cards).toContainText(names);
    // The line above accepts further cards between the named ones: "Garden" and "Boat" would pass
    // with "House" in the middle. The count rules that out.
    await expect(this.cards).toHaveCount(names.length);
  }

  async showTab(name: 'Sessions' | 'Tasks' | 'Context'): Promise<void> {
    await this.main.getByRole('tab', { name }).click();
  }

  /** By the name in its first column. */
  row(name: string) {
    // hasText ignores case and finds parts of a text, so "Tea" also matches the row "Green tea".
    return this.main.getByRole('row').filter({ hasText: name });
  }

  async openRow(name: string): Promise<void> {
    await this.row(name).getByRole('button', { name, exact: true }).click();
  }

  /** Of a card or a row. */
  async choose(action: string, name: string): Promise<void> {
    // The name may stand in several places, and the last one is taken. The right click opens the
    // menu of that card or row.
    await this.main.getByText(name, { exact: true }).last().click({ button: 'right' });
    await this.page.getByRole('menuitem', { name: action }).click();
  }

  async rename(name: string, newName: string): Promise<void> {
    await this.choose('Rename', name);
    await this.page.getByRole('alertdialog').getByRole('textbox').fill(newName);
    // Doesn't wait for the result, so the caller has to check for the new name.
    await this.page.keyboard.press('Enter');
  }

  /** Behind the question nothing of the page can be found. */
  async delete(name: string): Promise<void> {
    await this.choose('Delete', name);
    await this.page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
    await expect(this.page.getByRole('alertdialog')).toBeHidden();
  }

  private get main() {
    return this.page.getByRole('main');
  }

  private get cards() {
    return this.main.getByRole('list', { name: 'Spaces' }).getByRole('listitem');
  }
}
