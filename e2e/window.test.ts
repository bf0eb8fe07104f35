import { execFile } from 'node:child_process';
import { mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { listenOnLoopback } from '#loopback/listen.ts';
import { openPrivateDesktop } from '../tools/private-desktop.mjs';
import { expect, test } from './desktop-application.ts';
import { FirstRun } from './first-run.ts';
import { AT_WORK, Session, scriptNextRun } from './session.ts';

const run = promisify(execFile);

test('what the page stores is there after a restart', async ({ quelix }) => {
  await quelix.start();
  await expect(quelix.page.getByRole('heading', { name: 'Login' })).toBeVisible();
  await quelix.page.evaluate(async () => {
    localStorage.setItem('theme', 'claw');
    await new Promise((resolve) => {
      indexedDB.open('projects').onsuccess = resolve;
    });
  });
  await quelix.quit();
  expect(await quelix.processesLeft()).toEqual([]);

  await quelix.start();
  const stored = await quelix.page.evaluate(async () => [
    localStorage.getItem('theme'),
    (await indexedDB.databases()).some(({ name }) => name === 'projects'),
  ]);
  expect(stored).toEqual(['claw', true]);
});

test('keys in what services answered are gone from the disk after a restart', async ({
  quelix,
}) => {
  const key = 'sk-kept-by-the-browser';
  const service = createServer((_, response) => {
    const headers = { 'Access-Control-Allow-Origin': '*', 'Cache-Control': 'max-age=3600' };
    response.writeHead(200, headers).end(key);
  });
  const address = `http://127.0.0.1:${await listenOnLoopback(service)}`;
  const filesWithKey = async () => {
    const entries = await readdir(quelix.home, { recursive: true, withFileTypes: true });
    const files = entries.filter((entry) => entry.isFile());
    const contents = files.map(({ parentPath, name }) => readFile(join(parentPath, name)));
    return (await Promise.all(contents)).filter((content) => content.includes(key)).length;
  };

  await quelix.start();
  await quelix.page.evaluate(async (address) => (await fetch(address)).text(), address);
  await quelix.quit();
  service.close();
  expect(await filesWithKey()).toBeGreaterThan(0);
  await quelix.start();
  await quelix.quit();
  expect(await filesWithKey()).toBe(0);
});

test('a page that listens decides whether the window closes', async ({ quelix }) => {
  await quelix.start();
  await quelix.openEmptyPage();
  await quelix.page.evaluate(() => {
    const { desktopApi } = window;
    desktopApi.onAppCommand(() => {});
    desktopApi.onCloseRequest(({ intent }) => {
      const asked = Number(document.title) + 1 || 1;
      document.title = String(asked);
      const action = asked === 1 ? 'cancel' : 'confirm';
      desktopApi.respondToCloseRequest({ intent, action });
    });
  });
  await quelix.dropFile(join(quelix.home, 'notes.txt'));
  await quelix.clickClose();
  await expect(quelix.page).toHaveTitle('1');
  await quelix.clickClose();
  expect(await quelix.ended(), quelix.output).toBe(0);
  expect(await quelix.processesLeft()).toEqual([]);
});

test('the application runs without a screen too', async ({ quelix }) => {
  await quelix.startUnwatched({ QUELIX_TEST_HEADLESS: '1', DISPLAY: '', WAYLAND_DISPLAY: '' });
  await quelix.quit();
  expect(await quelix.processesLeft()).toEqual([]);
});

test('a page that hangs can be closed after 5 seconds', async ({ quelix }) => {
  await quelix.start();
  await quelix.openEmptyPage();
  await quelix.page.evaluate(() => {
    window.desktopApi.onAppCommand(() => {});
    window.desktopApi.onCloseRequest(() => {});
  });
  const clicked = Date.now();
  await quelix.clickClose();
  await quelix.ended();
  expect(Date.now() - clicked).toBeGreaterThan(4900);
});

test('a page that is busy for too long is loaded again, and says why', async ({ quelix }) => {
  await quelix.start();
  await quelix.enter();
  const { page } = quelix;
  await page.getByRole('textbox').fill('What I mean');
  const beBusy = (ms: number) =>
    page.evaluate((duration) => {
      const until = Date.now() + duration;
      while (Date.now() < until);
    }, ms);
  await beBusy(15_000);
  const notice = page.getByText('Quelix stopped responding and was reloaded.');
  await expect(notice).toBeHidden();

  await beBusy(60_000).catch(() => {});
  await expect(notice).toBeVisible();
  await expect(page.getByRole('textbox')).toHaveText('What I mean');
  await page.getByRole('textbox').fill('What I mean now');
});

test('a page whose script never ends can be closed', async ({ quelix }) => {
  await quelix.start();
  await quelix.page.evaluate(() => {
    setTimeout(() => {
      for (;;);
    });
  });
  await quelix.clickClose();
  expect(await quelix.ended()).toBe(0);
});

test('the page can restart the application', async ({ quelix }) => {
  await quelix.start();
  await quelix.restartBy(() => quelix.page.evaluate(() => desktopApi.restartApp()));
  await expect(quelix.page.getByRole('heading', { name: 'Login' })).toBeVisible();
  await quelix.page.evaluate(() => window.desktopApi.closeWindow());
  await expect.poll(() => quelix.processesLeft()).toEqual([]);
});

test('an application that is started again while it is ending opens', async ({ quelix }) => {
  await quelix.start();
  await quelix.backend();
  const record = () => readFile(join(quelix.userData, 'backend-port'), 'utf8').catch(() => '');
  await expect.poll(record).not.toBe('');
  // So the end takes longer than the start.
  process.kill(JSON.parse(await record()).pid, 'SIGSTOP');
  const ended = quelix.quit();
  await quelix.start();
  await expect(quelix.page.getByRole('heading', { name: 'Login' })).toBeVisible();
  await ended;
});

test('tasks go on without a window, and no restart interrupts them unasked', async ({ quelix }) => {
  await quelix.start();
  await quelix.enter();
  await scriptNextRun(await quelix.backend(), [
    { step: 'confirmed', data: { question: 'Wait' } },
    ...AT_WORK,
    { waitFor: 'skip' },
  ]);
  const session = new Session(quelix.page);
  await session.begin();
  await session.say('Wait');
  await session.expectAtWork();
  await quelix.clickClose();
  const goodbye = quelix.page.getByRole('alertdialog', { name: 'Close Window' });
  await goodbye.getByRole('button', { name: 'Close Window' }).click();
  await quelix.openWindowAgain();

  const { page } = quelix;
  const sameSession = new Session(page);
  await sameSession.expectAtWork();
  const question = page.getByRole('alertdialog', { name: 'Restart' });
  await page.evaluate(() => desktopApi.restartApp());
  await question.getByRole('button', { name: 'Cancel' }).click();
  await sameSession.expectAtWork();
  await page.evaluate(() => desktopApi.restartApp());
  await quelix.restartBy(() => question.getByRole('button', { name: 'Restart' }).click());
});

test('a crashed page is reloaded, but not forever', async ({ quelix }) => {
  await quelix.start();
  for (let crash = 1; crash <= 4; crash++) await quelix.crashPage();
  // After the fourth time in a minute the user is asked; Escape is "Quit".
  const session = await quelix.page.context().newCDPSession(quelix.page);
  await expect(async () => {
    const press = { type: 'keyDown', key: 'Escape', windowsVirtualKeyCode: 27 } as const;
    void session.send('Input.dispatchKeyEvent', press).catch(() => {});
    await expect.poll(() => quelix.isRunning, { timeout: 1000 }).toBe(false);
  }).toPass();
});

test('the window opens again after its browser crashed', async ({ quelix }) => {
  await quelix.start();
  const session = await quelix.page.context().browser()?.newBrowserCDPSession();
  void session?.send('Browser.crash').catch(() => {});
  await expect.poll(() => quelix.timesPainted, { timeout: 60_000 }).toBe(2);
});

test('the host takes everything with it when it is killed', async ({ quelix }) => {
  await quelix.startUnwatched();
  quelix.kill();
  await expect.poll(() => quelix.processesLeft()).toEqual([]);
  await quelix.start();
  await expect(quelix.page.getByRole('heading', { name: 'Login' })).toBeVisible();
});

test('the window comes back where it was', async ({ quelix }) => {
  await mkdir(quelix.userData);
  const file = join(quelix.userData, 'window-state.json');
  await writeFile(file, '{"x": 1');
  const place = { left: 90, top: 70, width: 1000, height: 720 };

  await quelix.start();
  await quelix.placeWindow(place);
  await quelix.quit();
  expect(JSON.parse(await readFile(file, 'utf8'))).toMatchObject({ width: 1000, height: 720 });

  await quelix.start();
  expect(await quelix.windowPlace()).toMatchObject(place);
  await quelix.placeWindow({ windowState: 'maximized' });
  await quelix.quit();

  await quelix.start();
  expect(await quelix.windowPlace()).toMatchObject({ windowState: 'maximized' });
  await quelix.placeWindow({ windowState: 'normal' });
  await expect.poll(() => quelix.windowPlace()).toMatchObject(place);
});

/** A computer with a small disk, and with a screen of its own: keys reach whichever window is in front. */
const smallDiskTest = test.extend<{ display: string }>({
  display: async ({ quelix }, use, testInfo) => {
    await mkdir(quelix.userData);
    const mount = run('mount', ['-t', 'tmpfs', '-o', 'size=100m', 'tmpfs', quelix.userData]);
    const mayMount = await mount.then(Boolean, () => false);
    testInfo.skip(!mayMount, 'Only some users can mount a small disk');
    const desktop = await openPrivateDesktop();
    const display = desktop.env.DISPLAY ?? '';
    quelix.settings.DISPLAY = display;
    await use(display);
    await quelix.quit();
    await run('umount', ['--lazy', quelix.userData]);
    await desktop.close();
  },
});
smallDiskTest(
  'a start on a full disk loses nothing',
  { tag: '@root' },
  async ({ quelix, display }) => {
    await quelix.start();
    await quelix.enter();
    await quelix.quit();
    const film = join(quelix.userData, 'film');
    await expect(writeFile(film, Buffer.alloc(100 << 20))).rejects.toThrow('ENOSPC');

    const env = { ...process.env, DISPLAY: display };
    const pressTryAgain = () => run('xdotool', ['key', 'Return'], { env });
    const makeRoom = async () => {
      await expect(async () => {
        await pressTryAgain();
        const timesRefused = quelix.output.split('ENOSPC').length - 1;
        expect(timesRefused).toBeGreaterThan(1);
      }).toPass();
      await rm(film);
      await expect(async () => {
        await pressTryAgain();
        expect(quelix.timesPainted).toBe(1);
      }).toPass();
    };
    await Promise.all([quelix.start(), makeRoom()]);
    await new FirstRun(quelix.page).expectOver();
  },
);

test('whatever is missing is explained in one sentence', async ({ quelix }) => {
  const file = join(quelix.userData, '..', 'file');
  await writeFile(file, '');
  const silent = join(quelix.userData, '..', 'silent-browser');
  await writeFile(silent, '#!/bin/sh\nexec sleep 1000', { mode: 0o755 });
  const cases: [NodeJS.ProcessEnv, RegExp][] = [
    [{ DISPLAY: '', WAYLAND_DISPLAY: '' }, /needs a display/],
    [{ DISPLAY: ':987', WAYLAND_DISPLAY: '' }, /could not be started/],
    [{ QUELIX_BROWSER: '/nowhere/chromium' }, /QUELIX_BROWSER/],
    [{ QUELIX_BROWSER: silent }, /a policy may forbid/],
    [{ QUELIX_USER_DATA: join(file, 'below') }, /can't/],
  ];
  for (const [env, sentence] of cases) {
    const { code, output } = await quelix.startAndEnd(env);
    expect(output).toMatch(sentence);
    expect(output.trim().split('\n')).toHaveLength(1);
    expect(code).toBe(1);
  }
});
