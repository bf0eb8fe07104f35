/*
 * Operates the drawn layer in a browser with keys and mouse, then checks what the host was told
 * and what the page noticed. One browser and one bundled script serve all tests, while `open`
 * replaces the page that the helpers reach through `opened`. Dialogs are started without awaiting
 * them, since their promise settles only after the test has operated them. What the host is told
 * arrives with a delay, so those checks are repeated until they pass.
 */
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Browser, KeyInput } from 'puppeteer-core';
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import type { MenuLayout } from './contract.ts';
import { listFolder } from './folders.ts';
import { fileOperations } from './host-side.ts';
import { bundleLayer, type LayerPage, openLayerPage, startBrowser } from './layer-in-browser.ts';
import type { SurfaceInput } from './views/surface-contract.ts';

/**
 * The items differ in how their keys are treated. "New" leaves its keys to the page where the page
 * can hear them, "Copy" leaves them to Chromium, and the hidden items have keys but no label.
 */
const menu: MenuLayout = {
  menus: [
    {
      label: 'File',
      items: [
        { id: 'new', label: 'New', keys: 'Mod+N', bindsKeys: false },
        { id: 'settings', label: 'Settings', keys: 'Mod+,' },
      ],
    },
    { label: 'Edit', items: [{ id: 'copy', label: 'Copy', keys: 'Mod+C', edit: 'copy' }] },
    { label: 'Help', items: [{ id: 'about', label: 'About' }] },
  ],
  hiddenItems: [
    { id: 'home', label: '', keys: 'Mod+Shift+H' },
    { id: 'quit', label: '', keys: 'Mod+Q' },
  ],
  contextMenu: [
    { id: 'cut', label: 'Cut', edit: 'cut' },
    { id: 'copy', label: 'Copy', edit: 'copy' },
    { id: 'paste', label: 'Paste', edit: 'paste' },
  ],
};

/** Like the page's own dialogs, it closes on a press outside, traps the focus and listens to keys. */
const PAGE = `<!doctype html><meta charset=utf-8><body>
  <div id=panel><input id=field value="two words"><button id=button>Page</button></div>
  <div class=xterm><textarea id=terminal></textarea></div>
  <div id=own style="width:50px;height:20px">own menu</div>
  <iframe srcdoc="<p id=there>Frame</p><input value='in frame'>"></iframe>
  <script>
    panelOpen = true; keys = [];
    seen = () => keys.map((event) => event.key + (event.defaultPrevented ? ' stopped' : ''));
    for (const type of ['pointerdown', 'focusin'])
      document.addEventListener(type, (event) => {
        if (!panel.contains(event.target)) panelOpen = false;
      }, true);
    panel.addEventListener('focusout', (event) => {
      if (event.relatedTarget && !panel.contains(event.relatedTarget)) event.target.focus();
    });
    addEventListener('keydown', (event) => keys.push(event), true);
    own.addEventListener('contextmenu', (event) => event.preventDefault());
  </script>`;

let browser: Browser;
let script: string;
/**
 * The page of the latest `open`. The helpers below act on it, so they need an `open` first.
 */
let opened: LayerPage;

beforeAll(async () => {
  [browser, script] = await Promise.all([startBrowser(), bundleLayer()]);
});
// The browser is undefined when starting it has failed, and that failure should stay the one that
// is reported.
afterAll(() => browser?.close());

async function open(files: Record<string, string> = { '/': PAGE }) {
  // Closing the previous page keeps the number of pages constant, which the test of links relies
  // on when it counts them.
  await opened?.page.close();
  opened = await openLayerPage(browser, script, files, { menu });
  return opened;
}

/**
 * Holds down all keys but the last, presses that one, then releases the others in reverse:
 * Control, Shift and "h" make Ctrl+Shift+H.
 */
async function press(...keys: KeyInput[]) {
  const { keyboard } = opened.page;
  const last = keys.pop();
  for (const key of keys) await keyboard.down(key);
  if (last) await keyboard.press(last);
  for (const key of keys.reverse()) await keyboard.up(key);
}

/**
 * Runs among the page's own scripts, so `panelOpen`, `seen` and elements by their id are at hand,
 * but not the variables of the layer's script.
 */
const inPage = (expression: string) => opened.page.evaluate(expression);

/** Finds what the layer draws by its accessible name. */
const drawn = (name: string) => opened.page.locator(`::-p-aria(${name})`);

/** Waits for text that isn't a control. */
async function readable(text: string) {
  // Plain text has a node of its own in the accessibility tree, named by its content. The name has
  // to equal the text, so a part of a longer text isn't enough.
  const session = await opened.page.createCDPSession();
  await vi.waitFor(async () => {
    const { nodes } = await session.send('Accessibility.getFullAXTree');
    expect(nodes.map(({ name }) => name?.value)).toContain(text);
  });
  await session.detach();
}

/** The message comes from another process. */
const lastTold = (told: unknown[]) => vi.waitFor(() => expect(opened.told.at(-1)).toEqual(told));
/** A dialog reacts to keys only once it has taken the focus from the page. */
const dialogShown = () =>
  opened.page.waitForFunction('document.activeElement.matches("html > div")');

describe('questions', () => {
  // The answer is the index of a button: Enter gives the first, 0, and Escape the last, 2.
  const question = { title: 'Sure?', message: 'Really?', buttons: ['Yes', 'Maybe', 'No'] };

  beforeEach(() => open());

  test.each<{ keys: KeyInput[]; answer: number }>([
    { keys: ['Enter'], answer: 0 },
    { keys: ['Escape'], answer: 2 },
    // The first choice is drawn last.
    { keys: ['Tab', 'Tab', 'Enter'], answer: 1 },
  ])('$keys answers $answer, unseen by the page', async ({ keys, answer }) => {
    // Gives the page a focused field inside its panel, so that the test can see whether the focus
    // returns there.
    await opened.page.click('#field');
    const answered = opened.layer.ask(question);
    // Without this wait, the first key could still go to the page's field.
    await dialogShown();
    for (const key of keys) await press(key);

    expect(await answered).toBe(answer);
    // `seen` adds an entry for each key that the page heard, so exactly two values mean that it
    // heard none. `panelOpen` would be false if the page had noticed a press or a focus outside
    // its panel.
    expect(await inPage('[document.activeElement.id, panelOpen, ...seen()]')).toEqual([
      'field',
      true,
    ]);
  });

  test('a rich text editor gets its caret back', async () => {
    // In an editable element the position of the caret has to come back, not just the focus.
    await inPage('own.contentEditable = true');
    await opened.page.click('#own');
    await press('Home');
    await press('ArrowRight');
    const answered = opened.layer.chooseFolder({ title: 'Open', action: 'Open' });
    await dialogShown();
    // Moves the caret into an input of the dialog, so the page's selection has to be restored
    // afterwards.
    await drawn('Path').click();
    await drawn('Cancel').click();
    expect(await answered).toBeNull();
    await opened.page.keyboard.type('-');
    // Home and ArrowRight put the caret behind the "o" of "own menu", and that is where the dash
    // must land.
    expect(await inPage('own.textContent')).toBe('o-wn menu');
  });

  test('a press on a button answers without closing what the page has open', async () => {
    await opened.page.click('#field');
    const answered = opened.layer.ask(question);
    // The locator waits for the button itself. The button lies outside the page's panel, so the
    // page would close the panel if it heard this press.
    await drawn('Yes').click();

    expect(await answered).toBe(0);
    expect(await inPage('panelOpen')).toBe(true);
  });

  test('a question disappears when it has settled by itself', async () => {
    const settled = new AbortController();
    const answered = opened.layer.ask(question, settled.signal);
    // The question has to be on the page before the signal fires, or this wouldn't test that it
    // goes away.
    await dialogShown();
    settled.abort();
    // Being dismissed counts like Escape: the last button is the answer.
    expect(await answered).toBe(2);
  });
});

describe('folder dialogs', () => {
  // Shared by the tests of this group. Folders and files that one of them makes are still there
  // for the next.
  let home: string;

  beforeAll(async () => {
    home = await mkdtemp(join(tmpdir(), 'quelix-drawn-'));
    // The name looks like markup and has to appear as text.
    await mkdir(join(home, 'Projects', '<img src=x>Tea'), { recursive: true });
    await mkdir(join(home, 'Pictures'));
    await writeFile(join(home, 'report.pdf'), '');
    // The host's file operations run in this process, where `homedir` follows HOME on Linux and
    // macOS. "~" and dialogs without a starting folder therefore lead to the temporary folder.
    vi.stubEnv('HOME', home);
  });
  afterAll(async () => {
    vi.unstubAllEnvs();
    await rm(home, { recursive: true });
  });
  beforeEach(() => open());

  const chooseFolder = (startIn?: string) =>
    opened.layer.chooseFolder({ title: 'Open a folder', action: 'Open', startIn });
  // Starts in the home folder, where report.pdf exists, so the suggested name is already taken.
  const save = () =>
    opened.layer.chooseSavePath({ title: 'Save', action: 'Save', fileName: 'report.pdf' });

  test('a folder is found by typing, opened and chosen from the keyboard', async () => {
    const chosen = chooseFolder(home);
    // The list has to be filled before typed letters can select something in it.
    await drawn('Projects').wait();
    await opened.page.keyboard.type('pr');
    await press('Enter');
    await readable('<img src=x>Tea');
    // Selects the inner folder, so that the final choice shows that going back has changed the
    // selection.
    await press('ArrowDown');
    // In the list, Backspace opens the parent and passes on the path of the folder that was left,
    // which becomes the selected entry.
    await press('Backspace');
    // Pictures lies beside Projects and not inside it, so seeing it means that the parent is
    // shown.
    await drawn('Pictures').wait();
    // Back in the parent, the folder that was left is selected.
    await drawn('Open').click();
    expect(await chosen).toBe(join(home, 'Projects'));
  });

  test('a new folder is made and chosen, also when its name was not confirmed', async () => {
    const chosen = chooseFolder(home);
    await drawn('Projects').wait();
    await drawn('New folder').click();
    // The suggested name is selected when the input appears, so typing replaces it.
    await opened.page.keyboard.type('Projects');
    await press('Enter');
    await readable('“Projects” already exists.');
    // After the failure the input keeps its text and the focus, so the "2" makes it "Projects2".
    await opened.page.keyboard.type('2');
    // Enter isn't pressed this time: the button has to make the folder before choosing it.
    await drawn('Open').click();
    expect(await chosen).toBe(join(home, 'Projects2'));
  });

  test('a folder that cannot be shown is explained, and Escape chooses nothing', async () => {
    const chosen = chooseFolder(join(home, 'gone'));
    // The dialog falls back to the home folder and keeps the reason on show, so the message and
    // the entries of the home folder are both expected.
    await readable(`“${join(home, 'gone')}” doesn’t exist.`);
    await drawn('Projects').wait();
    await press('Escape');
    expect(await chosen).toBeNull();
  });

  test('files are chosen by double click, by keyboard and by a typed path', async () => {
    // Not listed, since its name starts with a dot. Only the typed path at the end of the test
    // leads to it.
    await writeFile(join(home, '.hidden.pdf'), '');
    await writeFile(join(home, 'notes.txt'), '');
    const chooseFiles = () =>
      opened.layer.chooseFiles({
        title: 'Attach',
        action: 'Attach',
        startIn: home,
        extensions: ['pdf', 'txt'],
        multiple: true,
      });
    const clicked = chooseFiles();
    await drawn('report.pdf').click({ count: 2 });
    expect(await clicked).toEqual([join(home, 'report.pdf')]);

    const several = chooseFiles();
    await drawn('notes.txt').wait();
    // "no" selects notes.txt, and Shift with ArrowDown extends the selection to report.pdf, the
    // next in order. Enter then chooses both.
    await opened.page.keyboard.type('no');
    await press('Shift', 'ArrowDown');
    await press('Enter');
    expect(await several).toEqual([join(home, 'notes.txt'), join(home, 'report.pdf')]);

    const typed = chooseFiles();
    await drawn('notes.txt').wait();
    // "~" moves the focus from the list to the path, where the rest is typed. Asked for by its
    // path, the hidden file is added to the listing, and since that path names a file, a single
    // Enter chooses it.
    await opened.page.keyboard.type('~/.hidden.pdf');
    await press('Enter');
    expect(await typed).toEqual([join(home, '.hidden.pdf')]);
  });

  test('a path typed right away, before any folder is shown, is chosen', async () => {
    // Becomes the function that lets the first listing finish, so that the test decides when the
    // folder appears.
    let showHome = () => {};
    const isShown = new Promise<void>((resolve) => {
      showHome = resolve;
    });
    // Only the first call is held back, later ones list at once. The page's host copies the file
    // operations when it is opened, so the replacement must be in place before the `open` below,
    // although `beforeEach` has opened a page already.
    vi.spyOn(fileOperations, 'listFolder').mockImplementationOnce(async (...asked) => {
      await isShown;
      return listFolder(...asked);
    });
    await open();
    const chosen = chooseFolder();
    await drawn('Open').wait();
    const path = join(home, 'Pictures');
    // The path starts with a slash, which moves the focus to the path input while no folder is
    // shown yet.
    await opened.page.keyboard.type(path.slice(0, 5));
    showHome();
    // The late listing now fills the dialog. It must leave the begun path alone, or the characters
    // typed next would be added to the wrong text.
    await drawn('Projects').wait();
    await opened.page.keyboard.type(path.slice(5));
    // Opens the folder but doesn't choose it, because the path doesn't name a file. The focus goes
    // to the list, which is empty, so the second Enter chooses the folder itself.
    await press('Enter');
    await readable('No folders in here');
    await press('Enter');
    expect(await chosen).toBe(join(home, 'Pictures'));
  });

  test('an existing file is only returned after a confirmation', async () => {
    const chosen = save();
    await drawn('Projects').wait();
    // The name is taken, so this brings up the question instead of an answer.
    await press('Enter');
    await drawn('Replace').wait();
    // Enter on the question must not replace the file. It leads back to the dialog, where another
    // name can be entered.
    await press('Enter');
    await drawn('Name').fill('new.pdf');
    await press('Enter');
    // No file has this name, so the path is returned without a question.
    expect(await chosen).toBe(join(home, 'new.pdf'));

    // The dialog only returns a path and writes nothing, so report.pdf is still there to be
    // replaced.
    const replaced = save();
    await drawn('Projects').wait();
    await press('Enter');
    await drawn('Replace').click();
    expect(await replaced).toBe(join(home, 'report.pdf'));
  });
});

describe('menus', () => {
  beforeEach(() => open());

  const rightClick = (selector: string) => opened.page.click(selector, { button: 'right' });

  test('the context menu acts on the selection, which it leaves alone', async () => {
    // A double click selects one of the two words. After Cut a single word is left, whichever was
    // hit.
    await opened.page.click('#field', { count: 2 });
    await rightClick('#field');
    await drawn('Cut').click();
    await opened.page.waitForFunction('field.value.trim().split(" ").length === 1');
    expect(await inPage('[document.activeElement.id, panelOpen]')).toEqual(['field', true]);

    // A press beside the menu only closes it.
    await rightClick('#field');
    // The button lies inside the panel, so the page's check for presses outside wouldn't notice a
    // click on it. This handler would.
    await inPage('button.onclick = () => { panelOpen = false }');
    await opened.page.click('#button');
    expect(await inPage('[document.activeElement.id, panelOpen]')).toEqual(['field', true]);

    // Only one enabled command starts with the next letter.
    await rightClick('#field');
    await press('c');
    await press('ArrowDown');
    await press('Enter');
    await lastTold(['runEditCommand', 'paste']);
  });

  test("a page's own menu is the only one", async () => {
    await rightClick('#own');
    // An open menu of the layer would keep Enter from the page, so the page hearing it means that
    // there is none.
    await press('Enter');
    expect(await inPage('seen()')).toEqual(['Enter']);
  });

  test('frames have the context menu too', async () => {
    // The first frame is the page itself, the second the one with the input.
    const frame = opened.page.frames()[1];
    const input = await frame?.waitForSelector('input');
    // Three clicks select the whole value, so Cut has to leave the input empty.
    await input?.click({ count: 3 });
    await input?.click({ button: 'right' });
    // Looked up in the frame, because that is where its menu is drawn.
    await frame?.locator('::-p-aria(Cut)').click();
    await frame?.waitForFunction('document.querySelector("input").value === ""');
  });

  test('Alt shows the menu bar, which works with arrows, letters and the mouse', async () => {
    await opened.page.click('#field', { count: 2 });
    // Alt pressed and released alone shows the bar. ArrowRight goes from File to Edit, the first
    // Enter opens that menu and the second runs Copy.
    await press('Alt');
    await press('ArrowRight');
    await press('Enter');
    await press('Enter');
    await lastTold(['runEditCommand', 'copy']);
    // Nothing but Copy was told, so passing over File chose nothing there.
    expect(opened.told).toHaveLength(1);
    expect(await inPage('String(getSelection()).trim()')).not.toBe('');

    await press('F10');
    // With the bar active, a letter leads to the menu that starts with it, here Help.
    await press('h');
    await press('ArrowDown');
    await press('Enter');
    await lastTold(['chooseMenuItem', 'about']);

    await press('Alt');
    await drawn('Edit').click();
    // While one menu is open, pointing at another is enough to switch, without a click.
    await drawn('File').hover();
    await drawn('Settings').click();
    await lastTold(['chooseMenuItem', 'settings']);
  });

  test('the bar opens from inside a frame, which then has the focus again', async () => {
    const frame = opened.page.frames()[1];
    await (await frame?.waitForSelector('input'))?.click();
    // The frame's layer asks the host, which shows the bar in the top frame. That is why the next
    // line looks for the focus there.
    await press('Alt');
    await dialogShown();
    await press('Escape');
    // The text reaches the frame's input only if Escape has given the focus back to it.
    await opened.page.keyboard.type('typed ');
    await frame?.waitForFunction('document.querySelector("input").value.includes("typed ")');
  });
});

describe('keys', () => {
  test('shortcuts of the menu work everywhere; others go to the page, never to the browser', async () => {
    await open();
    await opened.page.click('#field');
    // Works although the user is writing in a field, as does the next shortcut inside a frame.
    await press('Control', 'Comma');
    await (await opened.page.frames()[1]?.waitForSelector('input'))?.click();
    await press('Control', 'Shift', 'h');
    // A cross-origin frame reports from a process of its own.
    await vi.waitFor(() =>
      expect(opened.told).toEqual([
        ['chooseMenuItem', 'settings'],
        ['chooseMenuItem', 'home'],
      ]),
    );

    // The page doesn't hear what is pressed in a frame.
    await press('Control', 'n');
    // Clicking the paragraph takes the focus out of the frame's input. "New" leaves its keys alone
    // while the user writes, so only the second Ctrl+N is told.
    await (await opened.page.frames()[1]?.waitForSelector('#there'))?.click();
    await press('Control', 'n');
    await vi.waitFor(() => expect(opened.told.slice(2)).toEqual([['chooseMenuItem', 'new']]));

    await opened.page.click('#field');
    // Forgets the keys from the first part of the test.
    await inPage('keys = []');
    for (const key of ['n', 'w', 't', 'r', 'f'] as const) await press('Control', key);
    await press('F5');
    // `seen` is asked after the keys have been handled. It reads `defaultPrevented` from the
    // stored events, so it also shows what the layer prevented after the page had heard them.
    // Presses of Control itself are left out.
    const keys = (await inPage('seen().filter((key) => !key.startsWith("Control"))')) as string[];
    // "f" isn't stopped, because finding text stays available.
    expect(keys).toEqual(['n stopped', 'w stopped', 't stopped', 'r stopped', 'f', 'F5 stopped']);
  });

  test('a terminal gets the letters pressed with Ctrl', async () => {
    await open();
    await opened.page.click('#terminal');
    // A program in the terminal may need Ctrl+Q, so nothing is told. The comma isn't a letter, and
    // its shortcut works there too.
    await press('Control', 'q');
    await press('Control', 'Comma');
    await lastTold(['chooseMenuItem', 'settings']);
    await opened.page.click('#field');
    await press('Control', 'q');
    await lastTold(['chooseMenuItem', 'quit']);
    // Two entries, settings and quit, mean that the first Ctrl+Q was not told.
    expect(opened.told).toHaveLength(2);
  });
});

describe('links', () => {
  const OUTSIDE = 'https://example.com/';
  // One link for each way in which a press can go: plain, with the page's own context menu, with
  // the event stopped, handled by the page, within the page, and in frames with and without a
  // sandbox.
  const files = {
    '/': `<!doctype html>
      <a id=outside href="${OUTSIDE}">outside</a>
      <a id=menu href="${OUTSIDE}menu" oncontextmenu="event.preventDefault()">has a menu of the page</a>
      <a id=quiet href="${OUTSIDE}quiet" onclick="event.stopPropagation()">stops the event</a>
      <a id=handled href="${OUTSIDE}handled" onclick="event.preventDefault()">handled</a>
      <a id=section href="#section">section</a>
      <iframe srcdoc='<a id=section href="#there">section</a><a id=outside href="${OUTSIDE}frame">outside</a><p id=there>'></iframe>
      <iframe sandbox srcdoc='<a id=outside href="${OUTSIDE}sandboxed" target=_blank>outside</a>'></iframe>`,
  };

  test("the page's own links show no address, and still lead there", async () => {
    const { page } = await open(files);
    const address = () => inPage('section.getAttribute("href")');
    await page.hover('#section');
    // While the pointer is over the link its `href` is gone, so the browser has no address to
    // show.
    expect(await address()).toBeNull();
    await page.mouse.down();
    await page.mouse.up();
    await page.waitForFunction('location.hash === "#section"');
    // Takes the pointer off the link, so that only the focus can hide the address in the next
    // step.
    await page.mouse.move(0, 300);
    // Clearing the hash makes the second jump noticeable. Leaving and entering the link again
    // makes sure that it receives a new focus.
    await inPage('location.hash = ""; section.blur(); section.focus()');
    expect(await address()).toBeNull();
    await press('Enter');
    await page.waitForFunction('location.hash === "#section"');
  });

  test('links to elsewhere are opened outside, however they are pressed', async () => {
    const { page, told } = await open(files);
    await page.click('#outside');
    await page.click('#outside', { button: 'middle' });
    await page.click('#menu', { button: 'right' });
    await page.focus('#outside');
    await press('Enter');
    await page.click('#quiet');
    // The page has handled this one itself, so it must not be opened outside either.
    await page.click('#handled');
    await page.click('#section');
    for (const frame of page.frames().slice(1)) {
      // The sandboxed frame has no such link, so nothing is clicked there.
      await (await frame.$('#section'))?.click();
      await (await frame.waitForSelector('#outside'))?.click();
    }
    // The three empty strings are the click, the middle click and Enter on the first link. The
    // right click, the handled link and those within a document add nothing.
    await vi.waitFor(() =>
      expect(told.map(([, address]) => address?.replace(OUTSIDE, ''))).toEqual([
        ...['', '', '', 'quiet'],
        ...['frame', 'sandboxed'],
      ]),
    );
    expect(page.url()).toMatch(/\/#section$/);
    // The blank page that the browser starts with and the one under test: no link has opened
    // another, not even by the middle button.
    expect(await browser.pages()).toHaveLength(2);
  });
});

test('composed text is committed to the page that a surface shows', async () => {
  const inputs: SurfaceInput[] = [];
  // Opens its own page, since `open` has no way to pass `onSurfaceInput`.
  const { layer, page } = await openLayerPage(
    browser,
    script,
    { '/': PAGE },
    {
      menu,
      // The click below is reported as mouse input, which would get in the way of comparing the
      // first and last entries.
      onSurfaceInput: (_id, input) => {
        if (!('mouse' in input)) inputs.push(input);
      },
    },
  );
  await layer.callSurface('open', 1, { x: 0, y: 0, width: 200, height: 200, level: 1 });
  // Presses the middle of the surface, which gives it the focus for the text that follows.
  await page.mouse.click(100, 100);
  const session = await page.createCDPSession();
  // Each step replaces the text being composed, as an input method does while the user types. The
  // caret goes to its end, at 2 for the second one.
  for (const text of ['に', 'にほ']) {
    const end = { selectionStart: text.length, selectionEnd: text.length };
    await session.send('Input.imeSetComposition', { text, ...end });
  }
  // Commits the final text in place of the composed one. It has to arrive as text, while the steps
  // before it arrive as a composition.
  await session.send('Input.insertText', { text: '日本' });
  await vi.waitFor(() => expect(inputs.at(-1)).toEqual({ text: '日本' }));
  expect(inputs[0]).toEqual({ composition: 'に' });
  // `open` doesn't know of this page and wouldn't close it.
  await page.close();
});
