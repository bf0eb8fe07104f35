/*
 * Checks how a window's place is read, fitted to a display and written, using real files in a new
 * temporary folder for each test. The table feeds saved JSON through `restore` and then
 * `placeOnDisplay`, as the two work as a pair. Later tests cover unreadable files, the delay
 * before saving and a failing write.
 */
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createWindowState, placeOnDisplay } from './window-state.ts';

const display = { x: 0, y: 0, width: 1920, height: 1080 };
const second = { ...display, x: 1920 };
/**
 * The default size in the middle of the first display: (1920 - 1280) / 2 = 320 and (1080 - 800) /
 * 2 = 140.
 */
const centred = { x: 320, y: 140, width: 1280, height: 800, maximized: false };
const place = { x: 10, y: 20, width: 1000, height: 700, maximized: false };
const log = vi.fn();
let folder: string;
let file: string;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quelix-window-'));
  file = join(folder, 'window-state.json');
  vi.clearAllMocks();
});
afterEach(async () => {
  vi.useRealTimers();
  await rm(folder, { recursive: true });
});

// Each row has a name, the saved value, the expected place and, if it isn't the first display, the
// nearest one. In "partly outside", x moves from 1500 to 1920 - 1000 = 920, and y from 900 to 1080
// - 30 - 700 = 350.
test.each([
  ['as it was', { ...place, maximized: true }, { ...place, maximized: true }],
  ['too small', { ...place, width: 1, height: -5 }, { ...place, width: 800, height: 600 }],
  ['beside the display', { ...place, x: 1920 }, centred],
  ['with its title bar above the display', { ...place, y: -600 }, centred],
  ['on the second display', { ...place, x: 2500 }, { ...place, x: 2500 }, second],
  [
    'from a larger display',
    { ...place, width: 2400, height: 1300 },
    { ...place, x: 0, y: 30, width: 1920, height: 1050 },
  ],
  ['partly outside', { ...place, x: 1500, y: 900 }, { ...place, x: 920, y: 350 }],
  ['partly on the display before it', { ...place, x: 1800 }, { ...place, x: 1920 }, second],
  ['in parts of a pixel', { ...place, x: 10.5 }, centred],
  ['incomplete', { x: 5, maximized: true }, centred],
  ['not a record', null, centred],
])('a saved place: %s', async (_case, saved, expected, nearest = display) => {
  await writeFile(file, JSON.stringify(saved));
  const restored = await createWindowState(file, log).restore();
  expect(placeOnDisplay(nearest, restored)).toEqual(expected);
});

test('a missing or broken file leads to the default place, which fits the display', async () => {
  const state = createWindowState(file, log);
  const first = await state.restore();
  await writeFile(file, '{"x": 1');
  expect(await state.restore()).toEqual(first);
  expect(placeOnDisplay(display, first)).toEqual(centred);
  // The default height of 800 doesn't fit into 743, so it shrinks to 743 - 30 = 713, and the
  // window starts 30 below the display's top, at 25 + 30 = 55.
  expect(placeOnDisplay({ x: 0, y: 25, width: 1366, height: 743 }, first)).toEqual({
    x: 43,
    y: 55,
    width: 1280,
    height: 713,
    maximized: false,
  });
});

test("a window's position is saved when it stops moving, and at once when it closes", async () => {
  // Just these two are faked, so that file access goes on as usual while the test controls the
  // delay.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const state = createWindowState(file, log);
  const saved = async () => JSON.parse(await readFile(file, 'utf8').catch(() => 'null'));

  state.boundsChanged(place);
  vi.advanceTimersByTime(499);
  // Restarts the delay one millisecond before it would end, so another 499 still save nothing.
  state.boundsChanged({ ...place, x: 11 });
  vi.advanceTimersByTime(499);
  expect(await saved()).toBeNull();
  // Completes the 500 ms and starts writing x = 11. The `save` below must queue x = 12 behind that
  // write for the newest place to win.
  vi.advanceTimersByTime(1);
  state.boundsChanged({ ...place, x: 12 });
  await state.save();
  expect(await saved()).toEqual({ ...place, x: 12 });
  expect(log).not.toHaveBeenCalled();
});

test('a place that cannot be saved does not stop the window from closing', async () => {
  const state = createWindowState(join(file, 'inside'), log);
  // An ordinary file where the path needs a folder makes the write fail.
  await writeFile(file, '');
  state.boundsChanged(place);
  await state.save();
  expect(log).toHaveBeenCalledTimes(1);
});
