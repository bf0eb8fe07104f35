/*
 * Drives the settings of a Space, up to publishing them as a bundle, and the dialog that installs
 * such a bundle. Both ways start from the Space menu. The handle that `publish` returns is what
 * `review` of `BundleInstallation` fills in, so a test can publish a profile and then install it.
 * Changing the name or the approval mode doesn't wait for it to be saved; `expectSaved` does.
 */
import { expect, type Page } from '@playwright/test';
import { openSpaceMenu } from './space-menu.ts';

/** The settings of one Space, as its user deals with them. */
export class SpaceProfile {
  constructor(private readonly page: Page) {}

  async open(): Promise<void> {
    await openSpaceMenu(this.page);
    await this.page.getByRole('button', { name: 'Space settings' }).click();
    // Either state will do, as this only waits for the settings to be there. The default would
    // insist on `Saved`.
    await this.expectSaved(/Local draft|Saved/);
  }

  async rename(name: string): Promise<void> {
    await this.nameField.fill(name);
  }

  async expectName(name: string): Promise<void> {
    await expect(this.nameField).toHaveValue(name);
  }

  async chooseApprovalMode(name: string): Promise<void> {
    await this.page.getByRole('combobox', { name: 'Approval mode' }).click();
    await this.page.getByRole('option', { name }).click();
  }

  private get nameField() {
    return this.page.getByRole('textbox', { name: 'Profile name' }).first();
  }

  async expectSaved(state: string | RegExp = 'Saved'): Promise<void> {
    await expect(this.page.getByRole('status').filter({ hasText: state }).first()).toBeVisible();
  }

  /** `sort` is chosen first, where there are several. */
  async add(kind: string, sort: string | null, fields: Record<string, string>): Promise<void> {
    await this.page.getByRole('button', { name: `Add ${kind}`, exact: true }).click();
    // The dialog's name lacks a leading `variable` that the button has. For the kind `variable`
    // just "Add" remains, which is enough because this name, unlike the button's, may match in
    // part.
    const panel = this.page.getByRole('dialog', { name: `Add ${kind.replace(/^variable/, '')}` });
    if (sort) await panel.getByRole('button', { name: sort }).click();
    for (const [name, text] of Object.entries(fields)) {
      await panel.getByRole('textbox', { name, exact: true }).fill(text);
    }
    await panel.getByRole('button', { name: 'Save' }).click();
    // Until it has gone, a next call could find this dialog instead of its own.
    await expect(panel).toBeHidden();
  }

  async reviewInstallation(): Promise<void> {
    await this.page.getByRole('button', { name: 'Review', exact: true }).click();
  }

  /** Returns the handle for others. */
  async publish(files: Record<string, string>, sharing: 'private' | 'public'): Promise<string> {
    // A change made just before may still be on its way, so sharing waits until it is saved.
    await this.expectSaved();
    await this.page.getByRole('button', { name: 'Share Space profile' }).click();
    const dialog = this.page.getByRole('dialog', { name: 'Save Workspace Bundle' });
    for (const [path, text] of Object.entries(files)) {
      // The whole path labels the field, but the file carries its last part only: `a/b.md` is
      // uploaded as `b.md`.
      const name = path.split('/').at(-1) ?? '';
      const file = { name, mimeType: 'text/plain', buffer: Buffer.from(text) };
      await dialog.getByLabel(path).setInputFiles(file);
    }
    const choice = this.page.getByRole('radio', { name: sharing });
    // `has` is looked up inside each label, so `choice` has to start from the page. Started from
    // the dialog, it would look for a dialog within the label.
    await dialog.locator('label').filter({ has: choice }).click();
    await dialog.getByRole('switch', { name: 'Confirm secret-free review' }).click();
    await dialog.getByRole('button', { name: 'Publish version' }).click();
    const handle = dialog.getByRole('textbox', { name: 'Published Workspace Bundle handle' });
    // Waits for the field to appear, and so for the publishing to end. It must be read before Done
    // closes the dialog.
    const published = await handle.inputValue();
    await dialog.getByRole('button', { name: 'Done' }).click();
    await expect(dialog).toBeHidden();
    return published;
  }
}

/** The dialog that installs the profile of somebody else. */
export class BundleInstallation {
  constructor(private readonly page: Page) {}

  /** Goes on where it was closed. */
  async open(): Promise<void> {
    await openSpaceMenu(this.page);
    await this.page.getByRole('button', { name: 'Create new space' }).click();
    await this.page.getByRole('button', { name: 'Import from Workspace Bundle' }).click();
    await this.page.getByRole('button', { name: 'Add Workspace Bundle name' }).click();
  }

  async close(): Promise<void> {
    await this.dialog.getByRole('button', { name: 'Close' }).click();
    await expect(this.dialog).toBeHidden();
  }

  async review(handle: string): Promise<void> {
    await this.dialog.getByRole('textbox', { name: 'Workspace Bundle share handle' }).fill(handle);
    await this.press('Review');
  }

  /** Unfolds a file of the bundle. */
  async read(file: string): Promise<void> {
    await this.dialog.getByText('Inspect manifest and verified assets').click();
    await this.dialog.getByText(file, { exact: true }).click();
  }

  async press(name: string | RegExp): Promise<void> {
    await this.dialog.getByRole('button', { name }).click();
  }

  async save(name: string, value: string): Promise<void> {
    const field = this.dialog.getByLabel(`Local value for ${name}`);
    await field.fill(value);
    await field.press('Enter');
    // The emptied field is the sign that the value was taken, so the next one can follow.
    await expect(field).toHaveValue('');
  }

  async expectToSee(text: string | RegExp): Promise<void> {
    await expect(this.dialog.getByText(text).first()).toBeVisible();
  }

  private get dialog() {
    return this.page.getByRole('dialog', { name: 'Import Workspace Bundle' });
  }
}
