/*
 * Follows a user through the review of files that two runs of an agent have changed. The first run
 * makes two files, the second changes, deletes and adds some while the review is open, and
 * comments on lines and on a whole file then go to the chat. The class at the end drives the
 * review tab; its methods build on each other, so a run has to be followed or opened before files
 * are shown, and a file shown before it is commented on.
 */
import type { Page } from '@playwright/test';
import { expect, test } from './desktop-application.ts';
import { Session, sentTo } from './session.ts';

test('a user reviews what a run changed, and sends comments once', {
  tag: '@shared-window',
}, async ({ running: quelix }) => {
  await quelix.enterAfterOthers();
  const { page } = quelix;
  const session = new Session(page);
  await session.begin();
  await session.runCommand('seq 1 60 > numbers.txt; echo tea > old.txt');
  await session.say(
    'Run `sed -i s/^30$/thirty/ numbers.txt; rm old.txt; mkdir new; echo a | tee new/a.md new/b.md`',
  );
  const review = new Review(page);
  await review.follow();
  // Until the new task has changed a file, there is more to read about the last one.
  await review.expectToShow('1/2');
  // The first run made numbers.txt and old.txt, so numbers.txt was 1/2. Now a.md and b.md come
  // before it in the list, which makes the same file 3/4.
  await session.approve();
  // It is still at the same file.
  await review.expectToShow('3/4');

  await review.open('Edited 4 files');
  await review.expectFiles('a.md Added', 'b.md Added', 'numbers.txt Modified', 'old.txt Deleted');
  await review.show('numbers.txt');
  await review.expectToShow('thirty');
  await expect(page.getByRole('textbox', { name: 'After: numbers.txt' })).toBeAttached();
  await review.commentOnLines('29', '31', 'Why a word?');
  await review.show('a.md');
  await review.commentOnFile('Longer, please');
  await review.copyComments();

  // The comments must outlast a reload, as they are sent only afterwards.
  await page.reload();
  await review.send();
  // Whoever isn't sure whether it worked does it again.
  await review.send();
  await page.locator('[role=textbox][contenteditable=true]').press('Enter');
  await expect(page.getByText('All sent')).toBeVisible();
  // Enter has sent the draft as the newest request to the chat, so the last one holds the
  // comments.
  const messages = await sentTo(await quelix.backend(), /^POST \/chat/);
  const { question, review_handoff_ids: handoffs } = messages.at(-1)?.body ?? {};
  expect(handoffs).not.toEqual([]);
  // A global match returns each find in order, so a comment that was added twice would make the
  // list longer and fail. The lines come with their range, the comment and the changed text.
  expect(String(question).match(/numbers.txt:29-31|thirty|Why a word|Longer, please/g)).toEqual([
    'numbers.txt:29-31',
    'Why a word',
    'thirty',
    'Longer, please',
  ]);
});

/** The tab that shows the changes of a run. */
class Review {
  constructor(private readonly page: Page) {}

  /** Of whichever run is the newest. */
  async follow(): Promise<void> {
    await this.page.getByRole('button', { name: 'Open preview' }).click();
    await this.content.getByRole('button', { name: /^Review/ }).click();
  }

  /** From the files of a run, below its answer. */
  async open(title: string): Promise<void> {
    const card = this.page.locator('section', {
      has: this.page.getByRole('heading', { name: title }),
    });
    await card.getByRole('button', { name: 'Review' }).click();
    await this.page.getByRole('button', { name: 'Show file tree' }).click();
  }

  async expectFiles(...names: string[]): Promise<void> {
    for (const name of names) await expect(this.file(name)).toBeVisible();
    // Four names ask for '4 of 4 files', so a file that nobody expected is noticed too.
    await expect(this.content).toContainText(`${names.length} of ${names.length} files`);
  }

  async show(name: string): Promise<void> {
    await this.file(name).click();
    await expect(this.content.getByRole('region', { name })).toBeVisible();
  }

  async expectToShow(text: string): Promise<void> {
    await expect(this.content).toContainText(text);
  }

  /** By the margin beside them. */
  async commentOnLines(first: string, last: string, text: string): Promise<void> {
    // Lines move once the unchanged ones are folded.
    await this.expectToShow('hidden lines');
    // The right side of the diff, with the new text. Numbers are matched exactly, or '3' would
    // also find 30 and 31.
    const numbers = this.content.locator('.editor.modified .line-numbers');
    const [from, to] = [first, last].map((line) => numbers.getByText(line, { exact: true }));
    const start = await from?.boundingBox();
    const end = await to?.boundingBox();
    // A line that is folded or not drawn has no box, and the drag below would have nowhere to go.
    if (!start || !end) throw new Error('These lines are not in view');
    // Eight pixels right of the number lies the margin that takes the drag. It is pressed at the
    // first line and released at the last; the steps between make the mouse really travel, as a
    // single jump might not count as a drag.
    const x = start.x + start.width + 8;
    await this.page.mouse.move(x, start.y + 8);
    await this.page.mouse.down();
    await this.page.mouse.move(x, end.y + 8, { steps: 4 });
    await this.page.mouse.up();
    await this.write(text);
  }

  async commentOnFile(text: string): Promise<void> {
    await this.content
      .getByRole('button', { name: 'Add comment · Add a file review note' })
      .click();
    await this.write(text);
  }

  private async write(text: string): Promise<void> {
    await this.content.getByPlaceholder('Describe what should change…').fill(text);
    // Exact, because the button that commentOnFile presses also begins with 'Add comment'.
    await this.content.getByRole('button', { name: 'Add comment', exact: true }).click();
    // Waits until the comment is listed, so that the caller may leave the file. The locator has to
    // find a single item: a second comment in view would make it ambiguous.
    await expect(this.content.getByRole('listitem')).toContainText(text);
  }

  async copyComments(): Promise<void> {
    await this.content.getByRole('button', { name: 'More actions' }).click();
    await this.page.getByRole('menuitem', { name: 'Copy review comments' }).click();
    await expect(this.page.getByRole('menuitem', { name: 'Copied' })).toBeVisible();
    // Closes the menu, which would otherwise lie over what is pressed next.
    await this.page.keyboard.press('Escape');
  }

  async send(): Promise<void> {
    await this.content.getByRole('button', { name: 'More actions' }).click();
    // The number in the label is part of the check: one comment on lines and one on a file make 2.
    await this.page.getByRole('menuitem', { name: 'Add 2 comments to chat' }).click();
  }

  private file(name: string) {
    // Names match in part, so 'a.md' finds the entry that expectFiles looks up as 'a.md Added'.
    return this.page.getByRole('treeitem', { name });
  }

  private get content() {
    return this.page.getByRole('tabpanel');
  }
}
