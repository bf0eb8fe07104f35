/*
 * Looks at what the panel beside the chat does with files and shells: showing them, saving them,
 * and closing and opening again. `openWrittenFile` writes a file with a shell command and opens it
 * from the session, and `Preview` works the tabs from there. What is typed into a terminal shows
 * in the same panel as its output, so the commands are worded in such a way that only the output
 * matches. `followAnswer` runs both in the desktop window and on a web page.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { type DesktopApplication, expect, test } from './desktop-application.ts';
import { Session, scriptNextRun } from './session.ts';
import { openSpaceMenu, turnOnVersions } from './space-menu.ts';
import { test as onPage } from './web-application.ts';

/** In a new session, opens the preview of a file that an agent has written there. */
async function openWrittenFile(
  quelix: DesktopApplication,
  name: string,
  text: string,
): Promise<Page> {
  await quelix.enterAfterOthers();
  const { page } = quelix;
  const session = new Session(page);
  await session.begin();
  // The text stands between single quotes, so it must not contain one. `echo` adds a newline at
  // its end.
  await session.runCommand(`echo '${text}' > ${name}`);
  await page.getByRole('button', { name: `${name} Generated` }).click();
  return page;
}

test('a user works on with what an agent wrote, and keeps a version of it', {
  tag: '@shared-window',
}, async ({ running: quelix }) => {
  const page = await openWrittenFile(quelix, 'tea.txt', 'green');
  const preview = new Preview(page);
  await preview.expectToShow('green');
  await preview.open('Terminal');
  // Sets a variable that lives only in this shell, which later shows whether the same shell is
  // still there.
  await preview.typeInTerminal('cup=china; echo black >> tea.txt; cat tea.txt');
  await preview.expectToShow(/green\s*black/);
  await preview.goTo('tea.txt');
  await preview.expectToShow('black');
  await preview.goTo('Terminal');
  await preview.expectToShow(/green\s*black/);

  // The shell goes on without its page.
  await page.reload();
  await preview.expectToShow(/green\s*black/);
  // The typed line reads "$cup cup". Only the shell that was given the variable turns it into
  // "china cup".
  await preview.typeInTerminal('echo "$cup cup"');
  await preview.expectToShow('china cup');

  // The shell hears nothing of the widths that a moving panel has.
  await page.emulateMedia({ reducedMotion: 'no-preference' });
  // A shell gets WINCH when its terminal changes size. With motion allowed the panel slides, and
  // passing on a width on the way would print "china broke".
  await preview.typeInTerminal(`trap 'echo "$cup broke"' WINCH`);
  await preview.closeAndOpen();
  await preview.openWhileItCloses();
  await preview.typeInTerminal('echo "$cup whole"');
  // This output is awaited first, so that the next check doesn't pass merely because nothing has
  // arrived yet.
  await preview.expectToShow('china whole');
  await preview.expectNotToShow('china broke');
  // Set back for the tests that share this window.
  await page.emulateMedia({ reducedMotion: 'reduce' });

  await turnOnVersions(page);
  await openSpaceMenu(page);
  await page.getByRole('button', { name: 'Save changes (1)' }).click();
  await page.getByRole('button', { name: 'Version history', exact: true }).click();
  const history = page.getByRole('dialog', { name: 'Version history' });
  await expect(history.getByText(/^Save progress ·/)).toBeVisible();
});

test('a report saves one file for each click in it', { tag: '@shared-window' }, async ({
  running: quelix,
}) => {
  // Tries to download every 50 milliseconds and shows the number of tries, so a test can tell that
  // the report is still trying. It uses double quotes only, because `openWrittenFile` puts single
  // quotes around it.
  const script = `let tries = 0; setInterval(() => {
    Object.assign(document.createElement("a"), { href: "data:,x", download: "x.txt" }).click();
    document.querySelector("p").textContent = ++tries }, 50)`;
  const report = `<!doctype html><p></p><script>${script}</script>`;
  const page = await openWrittenFile(quelix, 'tea.html', report);

  const tries = page.frameLocator('iframe[title="tea.html"]').frameLocator('iframe').locator('p');
  // The host's dialog hangs directly below `html`, outside the body in which the application
  // draws.
  const hostDialog = page.locator('html > div');
  const expectNoQuestion = async () => {
    const before = Number(await tries.textContent());
    // Twenty more tries take about a second. Without this wait, the check for no dialog could pass
    // before the report had tried at all.
    await expect.poll(async () => Number(await tries.textContent())).toBeGreaterThan(before + 20);
    await expect(hostDialog).toHaveCount(0);
  };
  await expectNoQuestion();
  // One click allows one save: a single dialog opens although the tries go on, and after Escape no
  // other follows.
  await tries.click();
  await expect(hostDialog).toHaveCount(1);
  await page.keyboard.press('Escape');
  await expectNoQuestion();

  await tries.click();
  await expect(hostDialog).toHaveCount(1);
  // The dialog belongs to the report that asked for it, and has to go when its frame does.
  await page.locator('iframe[title="tea.html"]').evaluate((frame) => frame.remove());
  await expect(hostDialog).toHaveCount(0);

  // The application itself saves whatever it makes.
  await page.evaluate(() => {
    Object.assign(document.createElement('a'), { href: 'data:,x', download: 'x.txt' }).click();
  });
  await expect(hostDialog).toHaveCount(1);
  await page.keyboard.press('Escape');
});

test('a report can make no calls, not even in a frame of its own', {
  tag: '@shared-window',
}, async ({ running: quelix }) => {
  // Writes "undefined" where the page has no such constructor. It has no quotes of either kind, so
  // it fits into the `srcdoc` attribute as well as into the shell command.
  const say = '<script>document.write(typeof RTCPeerConnection)</script>';
  const report = `<!doctype html><body>${say}<iframe srcdoc="${say}"></iframe>`;
  const page = await openWrittenFile(quelix, 'calls.html', report);
  const shown = page.frameLocator('iframe[title="calls.html"]').frameLocator('iframe');
  await expect(shown.getByText('undefined')).toBeVisible();
  await expect(shown.frameLocator('iframe').getByText('undefined')).toBeVisible();
});

/**
 * One empty page, with no single quote in it, so that it passes through the shell as it is.
 */
const PDF = `%PDF-1.4
1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj
2 0 obj <</Type/Pages/Kids[3 0 R]/Count 1>> endobj
3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]>> endobj
trailer <</Root 1 0 R>>`;

test('a PDF file is saved elsewhere from its preview', { tag: '@shared-window' }, async ({
  running: quelix,
}) => {
  const page = await openWrittenFile(quelix, 'tea.pdf', PDF);

  // A function, because the frame of the viewer turns up some time after the preview has opened
  // and has to be looked for again.
  const viewer = () => page.frames().find((frame) => frame.url().startsWith('chrome-extension:'));
  await expect.poll(viewer).toBeDefined();
  await viewer()?.locator('#save').click();
  await expect(page.locator('html > div')).toHaveCount(1);
  await expect(async () => {
    // The dialog ignores it until it shows a folder.
    await page.keyboard.press('Enter');
    // Reading throws while there is no file, which makes `toPass` press Enter again. The newline
    // at the end comes from `echo`.
    expect(await readFile(join(quelix.home, 'tea.pdf'), 'utf8')).toBe(`${PDF}\n`);
  }).toPass();
});

test('an answer leads to the files beside it', { tag: '@shared-window' }, async ({
  running: quelix,
}) => {
  await quelix.enterAfterOthers();
  await followAnswer(quelix.page, await quelix.backend());
});

onPage('an answer leads to the files beside it, on a web page', async ({ quelix, addresses }) => {
  await quelix.enter();
  await followAnswer(quelix.page, addresses.backend);
});

async function followAnswer(page: Page, backend: string): Promise<void> {
  const session = new Session(page);
  const drawing = '<svg xmlns="http://www.w3.org/2000/svg" width="30" height="20"/>';
  await session.begin();
  // The picture is named from two places: as `leaf.svg` in the file beside it, and as
  // `tea/leaf.svg` in the message. Both paths have to lead to the same drawing.
  await session.runCommand(
    `mkdir tea; echo '${drawing}' > tea/leaf.svg; echo '![A leaf](leaf.svg)' > tea/kinds.md`,
  );
  const message =
    'Read [all about it](tea/kinds.md).\n\n![The leaf](tea/leaf.svg)\n\n![A cup](cup.png)';
  // Has to come before the question, since it is the next run that follows this script.
  await scriptNextRun(backend, [
    { step: 'confirmed', data: { question: 'What is there?' } },
    { step: 'end', data: { message } },
  ]);
  await session.say('What is there?');
  const expectDrawn = (name: string) =>
    expect(page.getByRole('img', { name })).toHaveJSProperty('naturalWidth', 30);
  await expectDrawn('The leaf');
  await expect(page.getByRole('img', { name: 'A cup' })).toBeVisible();
  await page.getByRole('link', { name: 'all about it' }).click();
  await expectDrawn('A leaf');
}

/** The tabs beside the chat. */
class Preview {
  constructor(private readonly page: Page) {}

  async open(kind: 'Browser' | 'Files' | 'Terminal'): Promise<void> {
    await this.page.getByRole('button', { name: 'New tab' }).click();
    await this.content.getByRole('button', { name: kind }).click();
  }

  async goTo(title: string): Promise<void> {
    await this.page.getByRole('tab', { name: title }).click();
  }

  async closeAndOpen(): Promise<void> {
    await this.page.getByRole('button', { name: 'Close preview' }).click();
    await expect(this.content).toHaveCount(0);
    await this.page.getByRole('button', { name: 'Open preview' }).click();
  }

  /**
   * Doesn't wait for the panel to go, unlike `closeAndOpen`, so the second click comes while it
   * may still be moving.
   */
  async openWhileItCloses(): Promise<void> {
    await this.page.getByRole('button', { name: 'Close preview' }).click();
    await this.page.getByRole('button', { name: 'Open preview' }).click();
  }

  async typeInTerminal(command: string): Promise<void> {
    // A prompt at the very end means that the shell is ready. Keys typed earlier could go to a
    // command that is still running.
    await this.expectToShow(/[$#]\s*$/);
    await this.content.getByRole('textbox', { name: 'Terminal input' }).focus();
    await this.page.keyboard.type(`${command}\n`);
  }

  async expectToShow(text: string | RegExp): Promise<void> {
    await expect(this.content).toContainText(text);
  }

  async expectNotToShow(text: string): Promise<void> {
    await expect(this.content).not.toContainText(text);
  }

  /**
   * Hidden panels have no part in a search by role, so this is the panel of the chosen tab.
   */
  private get content() {
    return this.page.getByRole('tabpanel');
  }
}
