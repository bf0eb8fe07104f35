/*
 * Drives the composer in a real browser page and looks at what a user would see, type or hit.
 * Requests of the page are answered from `answers`, keyed by method and path, and noted in
 * `asked`; both are reset before each test, which then starts on a new page with the field
 * clicked. Tests steer the page through globals such as `ask`, `plan` and `write`, and read `sent`
 * and `files` back. An answer must be in place before the action that requests it, and most
 * results are polled because the page updates asynchronously.
 */
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { atRest, type Screen, startScreen } from '#page/testing/screen.ts';

let screen: Screen;
let page: Page;
/** What backend and cloud answer; what isn't here fails. */
let answers: Record<string, unknown>;
/**
 * Holds method and path of each request in order. Only a PUT has its body appended, so other
 * requests can be compared as whole strings.
 */
let asked: string[];

beforeAll(async () => {
  screen = await startScreen('workspace/chat/composer/bottom-box-in-browser.tsx');
});
afterAll(() => screen.close());

// `FIELD` and `profile` are declared further down, which works because hooks run only after the
// whole module has been evaluated.
beforeEach(async () => {
  asked = [];
  answers = { [`GET ${profile('alpha')}`]: { profile_name: 'read_only', revision: 3 } };
  page = await screen.open((request, body) => {
    asked.push(request.startsWith('PUT') ? `${request} ${body}` : request);
    // Looked up anew for each request, so a test can add or replace answers while the page is
    // open, or define a getter that computes them.
    return answers[request];
  });
  await page.click(FIELD);
});

const FIELD = '[role=textbox]';
const profile = (space: string) => `/spaces/${space}/permission-profile`;
/**
 * The string is evaluated as an expression inside the page, so it can name the page's globals but
 * no variable of the test.
 */
const read = (name: string) => page.evaluate(name);
const text = () => page.$eval(FIELD, (field) => field.textContent.trim());
const press = async (label: string) =>
  (await page.waitForSelector(`::-p-aria(${label})`, { visible: true }))?.click();
const settled = () => atRest(page);
/** Reads something as soon as the page has changed because of `act`. */
const readAfter = (act: string, what: string) =>
  page.evaluate(`new Promise((resolve) => {
    const drawn = new MutationObserver(() => resolve(${what}));
    drawn.observe(document.body, { childList: true, subtree: true });
    ${act};
  })`);

test('Enter sends, but not while an input method is using it', async () => {
  const devTools = await page.createCDPSession();
  const composition = { text: 'にほん', selectionStart: 3, selectionEnd: 3 };
  await devTools.send('Input.imeSetComposition', composition);
  // Browsers report key code 229 for a key that the input method is processing. This Enter accepts
  // the composition and must not send.
  const acceptKey = { type: 'rawKeyDown', key: 'Enter', windowsVirtualKeyCode: 229 } as const;
  await devTools.send('Input.dispatchKeyEvent', acceptKey);
  expect(await read('sent')).toEqual([]);
  // Commits the composition: the three composed letters are replaced by these two characters.
  await devTools.send('Input.insertText', { text: '日本' });
  // Freezes the page's clock, so that the time between two presses is what the test says, however
  // slow the machine is.
  const stopClock = (at: number) =>
    page.evaluate((now) => {
      performance.now = () => now;
    }, at);
  await stopClock(1000);
  await page.keyboard.press('Enter');
  expect(await read('sent')).toEqual(['日本']);
  expect(await text()).toBe('');
  // Twice in a row is a slip, also if the message has come back by then. Later it is a question.
  await page.keyboard.press('Enter');
  await page.evaluate('write("日本")');
  await vi.waitFor(async () => expect(await text()).toBe('日本'));
  // The clock still says 1000, so the same text at the same moment counts as a repetition and
  // `sent` keeps one entry.
  await page.keyboard.press('Enter');
  expect(await read('sent')).toHaveLength(1);
  await page.evaluate('write("")');
  await vi.waitFor(async () => expect(await text()).toBe(''));
  // 600 ms after the first Enter, a press is no longer taken for a repetition.
  await stopClock(1600);
  // The second Enter met an empty field but came too early to be taken seriously, so it must not
  // have caused this notice.
  expect(await page.$('::-p-text(Message cannot be empty)')).toBeNull();
  await page.keyboard.press('Enter');
  await page.waitForSelector('::-p-text(Message cannot be empty)');
  expect(await read('sent')).toHaveLength(1);
});

test('whoever composes letters when an approval comes can go on, and none come twice', async () => {
  await page.keyboard.type('Thank');
  const devTools = await page.createCDPSession();
  const compose = (composed: string) =>
    devTools.send('Input.imeSetComposition', {
      text: composed,
      selectionStart: composed.length,
      selectionEnd: composed.length,
    });
  await compose('にほ');
  // The approval comes in the middle of a composition. The field has to stay mounted and focused
  // behind it, or the input method would lose its place.
  await page.evaluate('ask("pay")');
  await page.waitForSelector('::-p-text(May I pay?)');
  await compose('にほん');
  // If the composition had been broken off, the letters composed before would stay in the text
  // beside the committed ones.
  await devTools.send('Input.insertText', { text: '日本' });
  await page.keyboard.type(' you');
  await vi.waitFor(async () => expect(await text()).toBe('Thank日本 you'));
});

test('what is typed while approvals are open stays in the message and presses none of their buttons', async () => {
  await page.keyboard.type('Thank');
  await page.evaluate('ask("order")');
  await page.waitForSelector('::-p-text(May I order?)');
  // The line break is an Enter. The field still has the keyboard behind the approval, so `submit`
  // runs and shows the notice instead of sending.
  await page.keyboard.type(' you\n');
  await page.waitForSelector('::-p-text(Use the approval card to approve or reject this action.)');
  await page.focus('::-p-aria(Reject)');
  // A new approval replaces the one whose button had the focus, and the focus goes back to the
  // field. Otherwise the space that is typed next would press a button.
  await page.evaluate('ask("pay")');
  await page.waitForSelector('::-p-text(May I pay?)');
  await page.keyboard.type(' very');
  await page.focus('::-p-aria(Reject)');
  // The first letter moves the focus from the button to the end of the field, so the space at the
  // end is text, too, and doesn't press "Reject".
  await page.keyboard.type('much ');
  // The notice covers it here.
  await page.focus('::-p-aria(Reject)');
  await page.keyboard.press('Enter');
  // This button isn't rendered behind an approval, so its return shows that the last approval has
  // been answered.
  await page.waitForSelector('::-p-aria(Add files or photos)');
  // No space was typed between the two words, and `text` trims the one at the end.
  expect(await text()).toBe('Thank you verymuch');
  // It can still be undone.
  await page.focus(FIELD);
  await page.keyboard.down('Control');
  await page.keyboard.press('z');
  await page.keyboard.up('Control');
  // One undo takes back what was typed since the second approval came, and leaves the earlier text
  // alone.
  expect(await text()).toBe('Thank you');
  expect(await read('sent')).toEqual([]);
});

test("the approval mode belongs to the Space, and changes are based on the backend's revision", async () => {
  await page.waitForSelector('::-p-aria(Approval mode: Read only)');
  await page.evaluate('openSpace("beta")');
  // Its mode can't be loaded, so neither the other Space's nor the default may look like its own.
  await page.waitForSelector("::-p-text(Couldn't load the approval mode.)");
  await press('Approval mode: Ask me first');
  await page.waitForSelector('[role=menuitemradio]');
  // The button has to name some mode, but no item may be marked as the current one while the real
  // mode is unknown.
  expect(await page.$('[role=menuitemradio][aria-checked=true]')).toBeNull();

  answers[`GET ${profile('beta')}`] = { profile_name: 'full_access', revision: 7 };
  answers[`PUT ${profile('beta')}`] = { profile_name: 'request_approval', revision: 8 };
  // A failure counts for three seconds.
  await page.evaluate(() => {
    // Keeps the original function, because the replacement would otherwise call itself without
    // end.
    const now = Date.now;
    Date.now = () => now() + 3000;
  });
  await (await page.$('[role=menuitemradio] ::-p-text(Ask me first)'))?.click();
  await page.waitForSelector('::-p-text(Approval mode updated)');
  const change = asked.find((request) => request.startsWith('PUT'));
  expect(change).toContain('"profile_name":"request_approval"');
  // Revision 7 is from beta's own answer, which was given only after the failure. 3 would be
  // alpha's, and 8 exists only after the change.
  expect(change).toContain('"expected_revision":7');
});

test('full access needs a second confirmation', async () => {
  await press('Approval mode: Read only');
  await (await page.waitForSelector('[role=menuitemradio] ::-p-text(Full access)'))?.click();
  await page.waitForSelector('[role=alertdialog]');
  await settled();
  await page.keyboard.press('Escape');
  await page.waitForSelector('[role=alertdialog]', { hidden: true });
  await page.waitForSelector('::-p-aria(Approval mode: Read only)');
  // Escape in the dialog leaves the mode as it was, so nothing may have been written to the
  // backend.
  expect(asked.filter((request) => request.startsWith('PUT'))).toEqual([]);
});

test('whoever has used a menu of the composer can type on', async () => {
  await page.keyboard.type('Run ');
  await press('Approval mode: Read only');
  await page.waitForSelector('[role=menuitemradio]');
  await page.keyboard.press('Escape');
  // After the menu has closed, a button has the focus and not the field.
  await page.waitForSelector('button:focus');
  // The text starts with a letter on purpose: the letter brings the focus back to the field, while
  // a leading space would press the button.
  await page.keyboard.type('ls now');
  await vi.waitFor(async () => expect(await text()).toBe('Run ls now'));
});

test('connectors can be added to the text and removed by keyboard alone', async () => {
  // Of these only Notion has a stored value, and of the user's own connectors only "My files" has
  // status 1. So two rows are expected.
  answers['GET /api/v1/config/info'] = { Notion: {}, Slack: {}, RAG: {} };
  answers['GET /api/v1/configs'] = [
    { config_group: 'notion', config_name: 'K', config_value: '1' },
  ];
  answers['GET /api/v1/mcp/users'] = {
    items: [
      { id: 1, mcp_name: 'My files', status: 1 },
      { id: 2, mcp_name: 'Switched off', status: 2 },
    ],
  };
  await page.keyboard.type('Ask');
  // The first button attaches files.
  for (const key of ['Tab', 'Tab', 'Enter'] as const) await page.keyboard.press(key);
  const row = '[role=dialog] button[aria-pressed]';
  await page.waitForSelector(row);
  const names = await page.$$eval(row, (rows) => rows.map((one) => one.textContent));
  // Each row shows the name and then its mention, in which the space of "My files" has become a
  // hyphen.
  expect(names).toEqual(['Notion@Notion', 'My files@My-files']);

  for (const key of ['Tab', 'Tab', 'Enter'] as const) await page.keyboard.press(key);
  await vi.waitFor(async () => expect(await text()).toBe('Ask @My-files'));
  await page.waitForSelector(`${row}[aria-pressed=true]`);
  // Choosing returns the focus to the field while the panel stays open, so Escape is pressed in
  // the field and still has to close it.
  await page.waitForSelector(`${FIELD}:focus`);
  await page.keyboard.type('now');
  await page.keyboard.press('Escape');
  await page.waitForSelector('[role=dialog]', { hidden: true });

  await press('Add connectors');
  await (await page.waitForSelector(`${row}[aria-pressed=true]`))?.click();
  // The mention goes together with one of the spaces around it, so a single space remains between
  // the words.
  await vi.waitFor(async () => expect(await text()).toBe('Ask now'));
  await page.mouse.click(5, 5);
  await page.waitForSelector('[role=dialog]', { hidden: true });
});

test('files dropped at the same time are all attached', async () => {
  let count = 0;
  // A getter, so that each upload gets its own number: the first is answered with `id-1`, the
  // second with `id-2`.
  Object.defineProperty(answers, 'POST /files', {
    get: () => ({ file_id: `id-${++count}`, filename: `file ${count}.txt` }),
  });
  // Both drops happen in one call inside the page, before an upload can be answered. If each
  // result were added to the list as it was at the drop, one file would replace the other.
  await page.$eval(FIELD, (field) => {
    for (const name of ['one.txt', 'two.txt']) {
      const dataTransfer = new DataTransfer();
      dataTransfer.items.add(new File(['x'], name));
      field.dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true }));
    }
  });
  await page.waitForFunction('files.length === 2');
  await press('Remove file: file 1.txt');
  await page.waitForSelector(`${FIELD}:focus`);
  expect(await read('files.map(({ filePath }) => filePath)')).toEqual(['id-2']);
});

test('a click that was meant for what stood there just before answers no approval', async () => {
  // Code for the page: it tells whether a click at the centre of "Reject" would reach that button
  // or something else.
  const isHit = `(() => {
    const button = [...document.querySelectorAll('button')].find((one) => one.textContent === 'Reject');
    const { x, y, width, height } = button.getBoundingClientRect();
    return button.contains(document.elementFromPoint(x + width / 2, y + height / 2));
  })()`;
  // Measured at the first change of the page, when the approval has only just been drawn.
  expect(await readAfter("ask('pay')", isHit)).toBe(false);
  await settled();
  expect(await read(isHit)).toBe(true);
});

test('"Start now" works as soon as it follows "Save"; its second click hits nothing that has moved there', async () => {
  await page.evaluate("plan('save')");
  const save = await page.waitForSelector('button::-p-text(Save)');
  await settled();
  // The spot where "Save" can be clicked. The rest of the test asks what a click at this same spot
  // would hit.
  const { x, y } = (await save?.clickablePoint()) ?? {};
  const isHit = `document.elementFromPoint(${x}, ${y}).closest('main') !== null`;
  // Only the bar's state changes here and the element around it stays, so late clicks aren't
  // caught yet.
  expect(await readAfter("plan('confirm')", isHit)).toBe(true);
  // Now the whole bar goes, and clicks at its place are caught for a moment before the page takes
  // them again.
  expect(await readAfter('plan()', isHit)).toBe(false);
  await vi.waitFor(async () => expect(await read(isHit)).toBe(true));
});

test('a file that arrives after an approval joins those that were attached since', async () => {
  answers['POST /files'] = { file_id: 'late', filename: 'late.txt' };
  // The upload takes until the test lets it go on.
  await page.evaluate(() => {
    const { fetch } = window;
    window.fetch = async (...request) => {
      // Puts the real function back at the first call, so only the first upload is held and the
      // second goes straight through.
      window.fetch = fetch;
      await new Promise((resolve) => Object.assign(window, { goOn: resolve }));
      return fetch(...request);
    };
  });
  const drop = () =>
    page.$eval(FIELD, (field) => {
      const dataTransfer = new DataTransfer();
      dataTransfer.items.add(new File(['x'], 'any.txt'));
      field.dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true }));
    });
  await drop();
  // `goOn` exists only once the upload has started, so from here on the first file is surely on
  // its way.
  await page.waitForFunction('window.goOn');
  await page.evaluate('ask("pay")');
  await settled();
  await press('Reject');
  await page.waitForSelector('::-p-aria(Add files or photos)');
  answers['POST /files'] = { file_id: 'quick', filename: 'quick.txt' };
  await drop();
  await page.waitForFunction('files.length === 1');
  // The held request reaches the backend only after `goOn`, so its answer has to be restored
  // first. Otherwise both files would be "quick".
  answers['POST /files'] = { file_id: 'late', filename: 'late.txt' };
  await page.evaluate('goOn()');
  await page.waitForFunction('files.some(({ filePath }) => filePath === "late")');
  // Files are listed in the order in which they arrive, not in which they were dropped.
  expect(await read('files.map(({ filePath }) => filePath)')).toEqual(['quick', 'late']);
});

test('a message waits for the file that was dropped just before', async () => {
  answers['POST /files'] = { file_id: 'id', filename: 'one.txt' };
  await page.keyboard.type('Read it');
  // Drop and Enter happen in one call, so the upload can't have ended when Enter is handled. The
  // count is read there, too, before anything can go on.
  const sentAtOnce = await page.$eval(FIELD, (field) => {
    const dataTransfer = new DataTransfer();
    dataTransfer.items.add(new File(['x'], 'one.txt'));
    const options = { bubbles: true, cancelable: true };
    field.dispatchEvent(new DragEvent('drop', { ...options, dataTransfer }));
    field.dispatchEvent(new KeyboardEvent('keydown', { ...options, key: 'Enter' }));
    return Reflect.get(window, 'sent').length;
  });
  expect(sentAtOnce).toBe(0);
  await page.waitForFunction('sent.length === 1 && files.length === 1');
});

test('a configured model becomes the default, and choosing one without a key opens the settings', async () => {
  const isPreferred = () => asked.includes('POST /api/v1/provider/prefer');
  Object.defineProperty(answers, 'GET /api/v1/providers', {
    // Once the page has asked to prefer this provider, the list reports it as preferred, as a
    // backend that stored the choice would.
    get: () => ({
      items: [{ id: 4, provider_name: 'anthropic', model_type: 'large', prefer: isPreferred() }],
    }),
  });
  answers['GET /api/v1/configs'] = [];
  answers['POST /api/v1/provider/prefer'] = {};
  // The page was opened before these answers were set, so it has to load again.
  await page.reload();
  const choose = async (name: string) => {
    await page.click('[aria-label^="Model:"]');
    await (await page.waitForSelector('::-p-text(Custom model)'))?.click();
    await (await page.waitForSelector(`[role=menuitemradio] ::-p-text(${name})`))?.click();
    // The menu has to be gone before the next choice, or its old items could be found instead.
    await page.waitForSelector('[role=menu]', { hidden: true });
  };
  await choose('Gemini');
  // The list holds no provider for Gemini, so there is nothing that could be made the default.
  expect(isPreferred()).toBe(false);
  await choose('Anthropic');
  await page.waitForSelector('[aria-label^="Model: Anthropic (large)"]');
  await page.waitForSelector('::-p-text(Google Search not configured)');
});
