/*
 * Tests the terminal registry against a host made of mocks. `say` and `exit` play the host's
 * output and exit events, and `create` asks for the same 80 by 24 shell each time. The registry
 * keeps its terminals in module state, so each test loads a fresh copy.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { DesktopApi } from '#bridge/contract.ts';
import type { IpcResult } from '#bridge/records.ts';

type Registry = typeof import('./terminal-registry.ts');
let registry: Registry;
let say: (data: string, id?: string) => void;
let exit: (exitCode: number) => void;
const terminalCreate = vi.fn<() => Promise<IpcResult>>();
const terminalDispose = vi.fn<() => Promise<{ success: true }>>();
const terminalResize = vi.fn();
const desktopApi = {
  terminalCreate,
  terminalDispose,
  terminalResize,
  // The registry subscribes on its first creation, so `say` and `exit` work only after `create`
  // has been called.
  onTerminalData: (listener) => {
    say = (data, id = 't') => listener({ id, data });
    return () => {};
  },
  onTerminalExit: (listener) => {
    exit = (exitCode) => listener({ id: 't', exitCode });
    return () => {};
  },
} as Partial<DesktopApi> as DesktopApi;

const create = () => registry.ensureTerminalCreated(desktopApi, { id: 't', cols: 80, rows: 24 });
const running = { created: true, exited: false, exitCode: null, error: null };

beforeEach(async () => {
  // A fresh module has no terminals and subscribes to the host again, which points `say` and
  // `exit` at it.
  vi.resetModules();
  // This also clears the mocked answers, so the usual ones are set again below.
  vi.resetAllMocks();
  terminalCreate.mockResolvedValue({ success: true });
  terminalDispose.mockResolvedValue({ success: true });
  registry = await import('./terminal-registry.ts');
});

test('a shell is started once, and again after its end', async () => {
  // The second call comes while the first is pending and shares its promise.
  expect(await Promise.all([create(), create()])).toEqual([running, running]);
  await create();
  expect(terminalCreate).toHaveBeenCalledTimes(1);
  const changed = vi.fn();
  registry.subscribeTerminalStatus('t', changed);
  exit(3);
  expect(registry.getTerminalStatus('t')).toMatchObject({ exited: true, exitCode: 3 });
  expect(changed).toHaveBeenCalledOnce();
  expect(await create()).toEqual(running);
});

test.each([
  ['is refused', () => Promise.resolve({ success: false as const, error: 'No shell' }), 'No shell'],
  ['fails without a word', () => Promise.reject(new Error('')), 'Failed to start shell'],
])('a start that %s is reported, and can be tried again', async (_, answer, error) => {
  // Holds for one call; the next attempt gets the usual success.
  terminalCreate.mockImplementationOnce(answer);
  expect(await create()).toMatchObject({ created: false, error });
  expect(await create()).toEqual(running);
});

test('a shell from before a reload shows its output, and draws again at the size of its view', async () => {
  terminalCreate.mockImplementation(async () => {
    // Arrives before the answer, whose output already contains it. Adding the two would give
    // "bab".
    say('b');
    return { success: true, existing: true, output: 'ab' } as IpcResult;
  });
  await create();
  expect(registry.readTerminalBuffer('t')).toBe('ab');
  // One row less than 24, at once, to make the program draw again.
  expect(terminalResize.mock.calls).toEqual([['t', 80, 23]]);
  registry.resizeTerminal(desktopApi, 't', 100, 30);
  // The third call is the delayed one. It takes the view's latest size, not the 80 by 24 of the
  // start.
  await vi.waitFor(() => expect(terminalResize).toHaveBeenCalledTimes(3));
  expect(terminalResize).toHaveBeenLastCalledWith('t', 100, 30);
});

test('the last million characters of output are kept, in whole pieces', async () => {
  await create();
  // 1001 pieces of 1000 characters are one piece too many, so the zeros at the front go.
  for (let piece = 0; piece <= 1000; piece += 1) say(String(piece % 10).repeat(1000));
  expect(registry.readTerminalBuffer('t')).toHaveLength(1_000_000);
  expect(registry.readTerminalBuffer('t')[0]).toBe('1');
  // The newest piece is kept even when it alone is over the limit; the next one pushes it out.
  say('x'.repeat(1_500_000));
  expect(registry.readTerminalBuffer('t')).toHaveLength(1_500_000);
  say('y');
  expect(registry.readTerminalBuffer('t')).toBe('y');
});

test('a view keeps listening when its shell is restarted', async () => {
  const read = vi.fn();
  // Subscribing before the shell exists creates the entry, and a reset keeps its listeners.
  registry.subscribeTerminalData('t', read);
  await create();
  say('old');
  expect(await registry.resetTerminal(desktopApi, 't')).toBe(true);
  expect(registry.readTerminalBuffer('t')).toBe('');
  await create();
  say('new');
  expect(read.mock.calls).toEqual([['old'], ['new']]);

  // When the host refuses, the running shell keeps its status.
  terminalDispose.mockRejectedValueOnce(new Error('busy'));
  expect(await registry.resetTerminal(desktopApi, 't')).toBe(false);
  expect(registry.getTerminalStatus('t')).toEqual(running);
});

test('a closed terminal leaves nothing, also when its shell is still starting', async () => {
  const starting = create();
  // Removes the entry before the host answers, so neither that answer nor later output can bring
  // it back.
  registry.disposeTerminalEntry(desktopApi, 't');
  await starting;
  say('late');
  expect(registry.getTerminalStatus('t').created).toBe(false);
  expect(registry.readTerminalBuffer('t')).toBe('');
  expect(terminalDispose).toHaveBeenCalledWith('t');
});
