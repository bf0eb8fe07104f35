/*
 * Checks what the desktop window lets a page do and what it keeps from it: calls to the host,
 * links, storage, workers, a terminal, runs of agents and addresses outside. The tests share one
 * window that is already running, so they act on the same page and home folder, and leave traces
 * for those that follow. Most of the work happens in page.evaluate, whose code runs in the page
 * and sees nothing of the test but its argument. Tests that replace the program for opening
 * addresses do so before the page asks for one.
 */
import { execFile } from 'node:child_process';
import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { findBrowserPath } from '../host/platform/browser-places.mjs';
import { expect, test } from './desktop-application.ts';

/**
 * The promise rejects when the program can't be started or ends with an error, which fails the
 * test.
 */
const run = promisify(execFile);

// One after another in the same worker, which starts the window only once.
test.describe.configure({ mode: 'default' });

test('only the page itself can call the host', async ({ running: quelix }) => {
  const answers = await quelix.page.evaluate(async () => {
    // An empty frame has the same origin as the page, so the page can reach into it and try the
    // channel to the host from there.
    const frame = document.createElement('iframe');
    document.body.append(frame);
    const inside = frame.contentWindow as Window & {
      quelixHostCall?: (text: string) => void;
      quelixReceive?: (text: string) => void;
    };
    const answer = new Promise((resolve) => {
      // The receiver has to be in place before the call, or the answer would find nobody.
      inside.quelixReceive = resolve;
    });
    inside.quelixHostCall?.('{"id":1,"name":"get-app-version","parameters":[]}');
    return [
      typeof inside.desktopApi,
      await answer,
      await (window.desktopIpc.invoke as (name: string) => Promise<unknown>)('format-disk').catch(
        (error) => error.message,
      ),
    ];
  });
  expect(answers).toEqual([
    'undefined',
    '{"answerTo":1,"error":"This operation is restricted to the main renderer"}',
    'Unknown host operation: format-disk',
  ]);
});

test('a second start brings its link to the window that is open', async ({ running: quelix }) => {
  // Not awaited here: the promise is fulfilled by the link that startAgain brings, so waiting for
  // it at this point would never end.
  const token = quelix.page.evaluate(
    () =>
      new Promise((resolve) => {
        // This listener is registered first. Were it still there after off(), it would be called
        // first and settle the promise with its own text, since a later resolve changes nothing.
        const removed = () => resolve('a listener that was removed');
        window.desktopIpc.on('share-token', removed);
        window.desktopIpc.off('share-token', removed);
        window.desktopIpc.on('share-token', (_event, text) => resolve(text));
        window.desktopApi.onAppCommand(() => {});
        window.desktopApi.onCloseRequest(() => {});
      }),
  );
  await quelix.startAgain('quelix://share?share_token=abc__1-2');
  expect(await token).toBe('abc__1-2');
});

test('what the page stores is soon on the disk', async ({ running: quelix }) => {
  const folder = join(quelix.userData, 'profiles/window/Default/Local Storage/leveldb');
  // Chromium may take its time from the second change on.
  for (const thought of ['Tea is green', 'Tea is black', 'Tea is white']) {
    await quelix.page.evaluate((text) => localStorage.setItem('thought', text), thought);
    // The database may replace its files between the listing and the reading, which makes readFile
    // throw. toPass then tries the whole step again, for up to 20 seconds per thought.
    await expect(async () => {
      // latin1 turns any byte into a character, so files that aren't text can be searched without
      // a decoding error.
      const files = (await readdir(folder)).map((name) => readFile(join(folder, name), 'latin1'));
      expect((await Promise.all(files)).some((text) => text.includes(thought))).toBe(true);
    }).toPass({ timeout: 20_000 });
  }
});

test('workers run, and long answers arrive whole', async ({ running: quelix }) => {
  const answers = await quelix.page.evaluate(async () => {
    const script = new Blob(['postMessage("works")'], { type: 'text/javascript' });
    const worker = new Worker(URL.createObjectURL(script));
    const message = await new Promise<MessageEvent>((resolve) => {
      // Set in the same turn in which the worker is made, so its message can't come too early.
      worker.onmessage = resolve;
    });
    const invoke = window.desktopIpc.invoke as (name: string) => Promise<unknown>;
    // Long enough for an answer in several parts.
    const error = await invoke('x'.repeat(25e6)).catch((reason: Error) => reason.message.length);
    return [message.data, error];
  });
  expect(answers).toEqual(['works', 'Unknown host operation: '.length + 25e6]);
});

test('a shell of the user works in the window, and outlasts a reload', async ({
  running: quelix,
}) => {
  const { page } = quelix;
  // Has to be called again after a reload, which wipes the listeners and the text heard so far.
  // The listeners come before terminalCreate, so that the first output isn't missed.
  const listen = () =>
    page.evaluate(() => {
      const heard = { text: '', exitCode: null as number | null };
      Object.assign(globalThis, { heard });
      desktopApi.onTerminalData(({ data }) => {
        heard.text += data;
      });
      desktopApi.onTerminalExit(({ exitCode }) => {
        heard.exitCode = exitCode;
      });
      return desktopApi.terminalCreate({ id: 'one' });
    });
  const heard = () => page.evaluate(() => (globalThis as unknown as { heard: object }).heard);

  expect(await listen()).toEqual({ success: true });
  // \r is what the Enter key sends. The ü shows that letters beyond ASCII survive the way in and
  // out.
  await page.evaluate(() => desktopApi.terminalInput('one', 'WORD=grün\r'));
  await expect.poll(heard).toMatchObject({ text: expect.stringContaining('WORD=grün') });
  await page.reload();
  // The same id finds the shell that is still there, and brings the earlier output, which the new
  // page hasn't heard.
  expect(await listen()).toEqual({
    success: true,
    existing: true,
    output: expect.stringContaining('WORD=grün'),
  });
  // The typed line itself reads 'is $WORD', so 'is grün' can only come from a shell that still
  // knows the variable from before the reload.
  await page.evaluate(() => desktopApi.terminalInput('one', 'echo "is $WORD"; exit 3\r'));
  await expect.poll(heard).toMatchObject({ text: expect.stringContaining('is grün'), exitCode: 3 });
});

test('agents work in a folder and in a view, and the page shows what they made', async ({
  running: quelix,
}) => {
  const folder = join(quelix.home, 'notes');
  await mkdir(folder);
  await writeFile(join(folder, 'dot.svg'), '<svg xmlns="http://www.w3.org/2000/svg" width="7"/>');
  const { page } = quelix;
  const backendPort = () => page.evaluate(() => desktopApi.getBackendPort());
  // The backend may still be starting, and the addresses below are built from its port.
  await expect.poll(backendPort).toBeGreaterThan(0);

  const steps = await page.evaluate(async (space_root_path) => {
    const { port, targets } = await desktopIpc.invoke('describe-embedded-browsers');
    const { url: targetUrl } = targets[0] ?? {};
    const backend = `http://localhost:${await desktopApi.getBackendPort()}`;
    const headers = { 'X-Quelix-Local-Capability': await desktopApi.getLocalControlCapability() };
    // Nobody approves the command in this test, so the space gets full access before the run
    // begins.
    await fetch(`${backend}/spaces/s1/permission-profile`, {
      method: 'PUT',
      headers,
      body: JSON.stringify({ profile_name: 'full_access', expected_revision: 0 }),
    });
    const answer = await fetch(`${backend}/chat`, {
      method: 'POST',
      headers,
      body: JSON.stringify({
        project_id: 'p1',
        run_id: 'r1',
        space_id: 's1',
        question: `Run \`echo seven > width.txt\` and open ${backend}/health`,
        email: 'ann@example.test',
        session_mode: 'single-agent',
        space_root_path,
        cdp_browsers: [{ id: 'view', port, isExternal: false, managedBy: 'desktop', targetUrl }],
      }),
    });
    const reader = answer.body?.pipeThrough(new TextDecoderStream()).getReader();
    let text = '';
    // The marker may be split between two chunks, so the search goes through all the text so far,
    // not through the newest chunk.
    while (!text.includes('"step":"end"')) text += (await reader?.read())?.value;
    return text;
  }, folder);
  expect(steps).toContain('No model was used');
  // What the page said.
  expect(steps).toContain('status');

  // The page may show files of the folder once it has named it.
  const picture = await page.evaluate(async (root) => {
    await desktopIpc.invoke('declare-preview-roots', [root]);
    const image = new Image();
    // The path is a query value here, so its slashes and any blanks have to be encoded.
    image.src = `localfile://preview/?path=${encodeURIComponent(`${root}/dot.svg`)}`;
    // decode() rejects when the picture can't be loaded, so a refusal shows as an error and not as
    // a width of 0.
    await image.decode();
    const report = await desktopApi.readFile(`${root}/width.txt`);
    return { width: image.naturalWidth, report: report.success };
  }, folder);
  expect(picture).toEqual({ width: 7, report: true });
  const [view] = (await page.evaluate(() => desktopIpc.invoke('describe-embedded-browsers')))
    .targets;
  // The run opened the health page, yet the first view in the list stands at its blank address
  // with its mark.
  expect(view?.url).toBe('about:blank#quelix-browser-toolkit-2');
});

test('addresses outside never load in the window', async ({ running: quelix }) => {
  await quelix.noteOpenedAddresses();
  const { page } = quelix;
  const home = page.url();
  await page.evaluate(() => {
    location.href = 'mailto:somebody@example.com';
  });
  await page.evaluate(() => {
    location.href = 'https://example.com/by-script';
  });
  // The list is compared as a whole, so it also shows that the mail address before was not handed
  // on. The same goes for the localhost address in the next check.
  await expect.poll(() => quelix.openedOutside()).toEqual(['https://example.com/by-script']);
  await page.evaluate(() => {
    location.href = 'http://localhost:5001/';
  });
  await page.evaluate(() => {
    document.body.innerHTML = '<a href="https://example.com/by-click" target="_blank">Go</a>';
  });
  await page.getByText('Go').click();
  await page.evaluate(() => window.open('https://example.com/by-window'));
  await page.evaluate(() => {
    const frame = document.createElement('iframe');
    // Without allow-top-navigation the browser itself would stop the frame, and the test would say
    // nothing about the window.
    frame.sandbox.add('allow-scripts', 'allow-top-navigation');
    frame.srcdoc = '<script>top.location = "https://example.com/by-frame"</script>';
    document.body.append(frame);
  });
  await expect
    .poll(() => quelix.openedOutside())
    .toEqual([
      'https://example.com/by-script',
      'https://example.com/by-click',
      'https://example.com/by-window',
      'https://example.com/by-frame',
    ]);
  await page.getByText('Go').click({ modifiers: ['Control'] });
  // macOS gives links from other programs to the browser that shows the window.
  const profile = `--user-data-dir=${join(quelix.userData, 'profiles/window')}`;
  const link = 'https://example.com/by-system';
  // A browser started with a profile that is in use hands the link to the running one and ends,
  // which is why this can be awaited.
  await run(findBrowserPath(process) ?? '', ['--no-sandbox', profile, link]);
  await expect
    .poll(async () => (await quelix.openedOutside()).slice(4))
    .toEqual(['https://example.com/by-click', link]);
  // Had one of the attempts entered the history, going back would lead away from home.
  await page.evaluate(() => history.back());
  expect(page.url()).toBe(home);
  // Windows that were opened on the way may take a moment to close, hence the poll.
  await expect.poll(() => page.context().pages().length).toBe(1);
});

test('what a former page asked for does not reach the next one', async ({ running: quelix }) => {
  const asked = join(quelix.home, 'asked');
  // This opener doesn't return until the file exists, so the nine calls below are still open when
  // the page reloads.
  await quelix.installOpener(`while [ ! -e '${asked}' ]; do sleep 0.05; done`);
  // Noted before the reload, so that a higher count means that the new page has been drawn.
  const before = quelix.timesPainted;
  await quelix.page.evaluate(() => {
    for (let call = 0; call < 9; call++) void window.desktopApi.openExternal('https://a.example');
    location.reload();
  });
  await expect.poll(() => quelix.timesPainted).toBeGreaterThan(before);
  // The new opener first makes the file, which lets the nine old ones end well, and a second later
  // fails itself. Their answers thus arrive while the new call is waiting; if one were taken for
  // its own, success would be true.
  await quelix.installOpener(`touch '${asked}'; sleep 1; exit 1`);
  const answer = await quelix.page.evaluate(() =>
    window.desktopApi.openExternal('https://a.example'),
  );
  expect(answer.success).toBe(false);
});
