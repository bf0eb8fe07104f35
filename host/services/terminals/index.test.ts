/*
 * Runs real shells in real pseudo-terminals and compares what a simulated page was told with what
 * the shells must have printed. `createPage` joins the notices for an id into one text, with an
 * exit written as `<exit 3>`, so that one comparison covers content, order and completeness.
 * `SHELL` is read while a terminal starts, so a test chooses its script first, then creates the
 * terminal and waits for some text. Shells still running are ended before their folder is removed.
 */
import { chmod, mkdtemp, readFile, realpath, rm, writeFile } from 'node:fs/promises';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { ServiceContext } from '../service.ts';
import { createTerminals } from './index.ts';

/** A page that records each terminal's output and exit in one text. */
function createPage() {
  const told = new Map<string, string>();
  const page = {
    /** How long the page is busy with each chunk of output. */
    busyMs: 0,
    pieces: 0,
    text: (id = 'one') => told.get(id) ?? '',
    has: (text: string, id = 'one') => vi.waitUntil(() => page.text(id).includes(text), 30_000),
  };
  const notify = (name: string, notice: { id: string; data?: string; exitCode?: number }) => {
    page.pieces += 1;
    const news = name === 'terminal-exit' ? `<exit ${notice.exitCode}>` : notice.data;
    told.set(notice.id, `${page.text(notice.id)}${news}`);
  };
  // `busyMs` is read at each call, so a test can still slow the page down after the host was
  // created.
  const terminals = createTerminals(
    { notify, log: { warn: vi.fn() } } as unknown as ServiceContext,
    { pageCaughtUp: () => sleep(page.busyMs) },
  );
  return { page, stop: terminals.stop, ...(terminals.operations as Required<Operations>) };
}
type Operations = Pick<
  ReturnType<typeof createTerminals>['operations'],
  'terminal-create' | 'terminal-input' | 'terminal-resize' | 'terminal-dispose'
>;

let folder: string;
let host: ReturnType<typeof createPage>;

beforeEach(async () => {
  // The temporary folder may lie behind a symbolic link, as on macOS, and `pwd` could then print
  // another path than the expected one.
  folder = await realpath(await mkdtemp(join(tmpdir(), 'quelix-terminal-')));
  vi.stubEnv('SHELL', '/bin/sh');
  host = createPage();
});
afterEach(async () => {
  await host.stop();
  vi.unstubAllEnvs();
  await rm(folder, { recursive: true, maxRetries: 10 });
});

/** Makes the script the user's shell. */
async function useShell(script: string): Promise<void> {
  const path = join(folder, 'shell');
  await writeFile(path, `#!/bin/sh\n${script}\n`);
  await chmod(path, 0o755);
  vi.stubEnv('SHELL', path);
}

describe.skipIf(process.platform === 'win32')('terminals', () => {
  test('a shell runs in its folder and at its size until the user exits', async () => {
    const { page } = host;
    expect(await host['terminal-create']({ id: 'one', cwd: folder, cols: 91, rows: 33 })).toEqual({
      success: true,
    });
    // `\r` is the Enter key. The terminal also echoes the typed line, but that holds `$TERM`, not
    // its value, so the match must come from the shell's output. `stty size` prints rows before
    // columns.
    host['terminal-input']('one', 'pwd; stty size; echo $TERM\r');
    await page.has(`${folder}\r\n33 91\r\nxterm-256color`);
    // Truncated to 0 by 0, then raised to the minimum of 2 columns and 1 row, which `stty` prints
    // as `1 2`.
    host['terminal-resize']('one', 0.5, 0);
    host['terminal-input']('one', 'stty size; exit 3\r');
    await page.has('<exit 3>');
    expect(page.text()).toContain('1 2\r\n');
    expect(page.text()).toMatch(/<exit 3>$/);
  });

  test("on Windows, the shell isn't the one that Git's terminal names", async () => {
    await useShell('echo Hello');
    // `SHELL` holds the script's path at this point, so `COMSPEC` now leads to the script and
    // `SHELL`, from the next line on, to a program that must be ignored.
    vi.stubEnv('COMSPEC', process.env.SHELL);
    vi.stubEnv('SHELL', '/usr/bin/bash.exe');
    // Loaded while the platform is still the real one; `startShell` then gets this loaded module,
    // not one chosen for Windows.
    await import('@lydell/node-pty');
    vi.stubGlobal('process', Object.create(process, { platform: { value: 'win32' } }));
    await host['terminal-create']({ id: 'one' });
    vi.unstubAllGlobals();
    await host.page.has('Hello');
  });

  test.each([{ cwd: '/no/such/folder' }, {}])(
    'without a folder it begins at home: %o',
    async (at) => {
      await useShell('pwd; stty size');
      await host['terminal-create']({ id: 'one', ...at });
      await host.page.has('<exit 0>');
      expect(host.page.text()).toBe(`${homedir()}\r\n24 80\r\n<exit 0>`);
    },
  );

  test('a page slower than the shell gets all output in a few notices, with the end last', async () => {
    // Without `onlcr` the terminal leaves `\n` as it is. A line has 14 bytes, so a read can end
    // within a character, and 7 UTF-16 units, so the 1,050,000 in all are about four times the
    // limit at which the shell is paused.
    await useShell(`stty -onlcr; yes '…äöü😀' | head -n 150000; printf end`);
    host.page.busyMs = 300;
    const startedAt = performance.now();
    await host['terminal-create']({ id: 'one' });
    await host.page.has('<exit');
    // One for each time that the page has caught up, and the exit.
    const most = (performance.now() - startedAt) / host.page.busyMs + 2;
    // Compared outside `toBe`, so that a failure doesn't print a million characters.
    expect(host.page.text() === `${'…äöü😀\n'.repeat(150_000)}end<exit 0>`).toBe(true);
    expect(host.page.pieces).toBeLessThanOrEqual(most);
  });

  test('output is complete even if the shell ends while it is paused', async () => {
    // Enough output to pause the shell, followed by more than is read at once.
    const [full, rest] = [256 * 1024, 10_000];
    const print = (letter: string, count: number) =>
      `yes ${letter} | tr -d '\\n' | head -c ${count}; sleep 0.1`;
    // `a` goes out alone and keeps the page busy for 600 ms. The 262,144 `b` reach the limit
    // exactly and pause the shell; the sleep after them keeps the `c` out of the same read. The
    // shell ends well before the page is ready, so the check in `pausing` has to resume reading
    // before the terminal closes.
    await useShell(`printf a; sleep 0.1; ${print('b', full)}; ${print('c', rest)}`);
    host.page.busyMs = 600;
    await host['terminal-create']({ id: 'one' });
    await host.page.has('<exit');
    expect(host.page.text() === `a${'b'.repeat(full)}${'c'.repeat(rest)}<exit 0>`).toBe(true);
  });

  test('output is complete even if the host is busy when the shell ends', async () => {
    // Several times what is read at once.
    const length = 32 * 1024;
    await useShell(`yes a | tr -d '\\n' | head -c ${length}`);
    // Each time for longer than a terminal stays open after its shell's end.
    const block = () => Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 250);
    // With a delay of 1 ms, the host is blocked again almost as soon as it gets to other work,
    // also around the shell's end.
    const busy = setInterval(block, 1);
    await host['terminal-create']({ id: 'one' });
    await host.page.has('<exit').finally(() => clearInterval(busy));
    expect(host.page.text()).toBe(`${'a'.repeat(length)}<exit 0>`);
  });

  test('simultaneous requests for an id share one shell', async () => {
    await useShell('echo started; read line; echo "got $line"');
    const create = () => host['terminal-create']({ id: 'one' });
    // The first call puts its terminal into the map before it waits for anything, so the second
    // finds it there. How much output there is by then depends on timing.
    expect(await Promise.all([create(), create()])).toEqual([
      { success: true },
      { success: true, existing: true, output: expect.any(String) },
    ]);
    await host.page.has('started');
    expect(await create()).toEqual({ success: true, existing: true, output: 'started\r\n' });
    host['terminal-input']('one', 'this\r');
    await host.page.has('<exit 0>');
    expect(host.page.text().split('started')).toHaveLength(2);
    // The id can be used again.
    expect(await create()).toEqual({ success: true });
  });

  test('a terminal that is closed while it is starting never starts', async () => {
    await useShell(`echo $$ >> '${join(folder, 'started')}'`);
    // Not awaited: the start is still waiting for its import when the terminal is disposed of, so
    // it fails at `throwIfAborted`, before `spawn`.
    const creation = host['terminal-create']({ id: 'one' });
    host['terminal-dispose']('one');
    const next = host['terminal-create']({ id: 'one' });
    expect(await creation).toEqual({
      success: false,
      error: 'Terminal creation was cancelled',
    });
    expect(await next).toEqual({ success: true });
    await host.page.has('<exit 0>');
    // A single process id shows that only the second request got as far as a shell.
    expect(await readFile(join(folder, 'started'), 'utf8')).toMatch(/^\d+\n$/);
  });

  test('the page gets no more notices about a terminal that it closed, only about its successor', async () => {
    // Closing sends HUP, and the short sleeps let the trap run soon. The successor's half second
    // leaves time for `late` and `<exit 1>` to turn up in the text, which both terminals share.
    await useShell(`trap 'echo late; exit 1' HUP; echo ready; while :; do sleep 0.05; done`);
    await host['terminal-create']({ id: 'one' });
    await host.page.has('ready');
    expect(host['terminal-dispose']('one')).toEqual({ success: true });
    await useShell('sleep 0.5; echo next');
    await host['terminal-create']({ id: 'one' });
    await host.page.has('<exit');
    expect(host.page.text()).toBe('ready\r\nnext\r\n<exit 0>');
    expect(host['terminal-dispose']('unknown')).toEqual({ success: true });
  });

  test('even a shell that ignores signals is ended', async () => {
    await useShell(`trap '' HUP; echo $$; while :; do sleep 0.05; done`);
    await host['terminal-create']({ id: 'one' });
    await host.page.has('\n');
    const processId = Number(host.page.text());
    // Signal 0 only asks whether the process exists; `kill` throws if it doesn't.
    expect(process.kill(processId, 0)).toBe(true);
    // Takes about 2 seconds, as the shell ignores HUP and ends only by the SIGKILL after
    // `END_LIMIT_MS`.
    await host.stop();
    expect(() => process.kill(processId, 0)).toThrow();
  });

  test("the reason is reported when a shell can't start", async () => {
    expect(await host['terminal-create']({ id: '' })).toEqual({
      success: false,
      error: 'Missing terminal id',
    });
    vi.stubEnv('SHELL', join(folder, 'missing'));
    const refusal = { success: false, error: expect.stringContaining('ENOENT') };
    expect(await host['terminal-create']({ id: 'one' })).toEqual(refusal);
    vi.stubEnv('SHELL', '/bin/sh');
    // The failed start has removed its entry, so the same id opens a new terminal that isn't
    // `existing`.
    expect(await host['terminal-create']({ id: 'one' })).toEqual({ success: true });
  });
});
