/*
 * Starts an application of its own for each test and tries the services behind its window: a
 * terminal that the page talks to, and a backend whose agent runs a command and opens an address.
 * The first test makes a shell, reloads the page and goes on in the same shell. The second
 * prepares a folder, sends a run to the backend from within the page, and then loads what lies in
 * the folder through the host.
 */
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from './desktop-application.ts';

test('a shell of the user works in the window, and outlasts a reload', async ({ quelix }) => {
  await quelix.start();
  const { page } = quelix;
  const listen = () =>
    page.evaluate(() => {
      const heard = { text: '', exitCode: null as number | null };
      // Kept on the global object, because the listeners go on writing after this call has ended
      // and a later evaluate has to find the text.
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
  await page.evaluate(() => desktopApi.terminalInput('one', 'WORD=grün\r'));
  // The shell answers in its own time and in pieces, so the gathered text is polled.
  await expect.poll(heard).toMatchObject({ text: expect.stringContaining('WORD=grün') });
  await page.reload();
  // existing tells a shell that was found again from a new one, for which the first call returned
  // success alone.
  expect(await listen()).toEqual({
    success: true,
    existing: true,
    output: expect.stringContaining('WORD=grün'),
  });
  // The variable was set before the reload, and the exit code 3 can't be mistaken for an ordinary
  // end.
  await page.evaluate(() => desktopApi.terminalInput('one', 'echo "is $WORD"; exit 3\r'));
  await expect.poll(heard).toMatchObject({ text: expect.stringContaining('is grün'), exitCode: 3 });
});

test('agents work in a folder and in a view, and the page shows what they made', async ({
  quelix,
}) => {
  const folder = join(quelix.home, 'notes');
  await mkdir(folder);
  await writeFile(join(folder, 'dot.svg'), '<svg xmlns="http://www.w3.org/2000/svg" width="7"/>');
  await quelix.start();
  const { page } = quelix;
  const backendPort = () => page.evaluate(() => desktopApi.getBackendPort());
  await expect.poll(backendPort).toBeGreaterThan(0);

  const steps = await page.evaluate(async (space_root_path) => {
    // The run is told the port and the address of a view in this window, so that it works there
    // and not in a browser of its own.
    const { port, targets } = await desktopIpc.invoke('describe-embedded-browsers');
    const { url: targetUrl } = targets[0] ?? {};
    const backend = `http://localhost:${await desktopApi.getBackendPort()}`;
    const headers = { 'X-Quelix-Local-Capability': await desktopApi.getLocalControlCapability() };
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
    // The answer is a stream of steps that grows while the agent works; the step named end closes
    // the run, and width.txt is needed only after that.
    while (!text.includes('"step":"end"')) text += (await reader?.read())?.value;
    return text;
  }, folder);
  expect(steps).toContain('No model was used');
  // What the page said.
  expect(steps).toContain('status');

  // The page may show files of the folder once it has named it.
  const picture = await page.evaluate(async (root) => {
    // Comes before both the picture and readFile, which ask for files below this root.
    await desktopIpc.invoke('declare-preview-roots', [root]);
    const image = new Image();
    image.src = `localfile://preview/?path=${encodeURIComponent(`${root}/dot.svg`)}`;
    await image.decode();
    const report = await desktopApi.readFile(`${root}/width.txt`);
    return { width: image.naturalWidth, report: report.success };
  }, folder);
  // 7 is the width written into dot.svg, so the picture was really read from the folder.
  expect(picture).toEqual({ width: 7, report: true });
  const [view] = (await page.evaluate(() => desktopIpc.invoke('describe-embedded-browsers')))
    .targets;
  expect(view?.url).toBe('about:blank#quelix-browser-toolkit-2');
});
