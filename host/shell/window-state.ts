/*
 * Remembers a window's bounds in a JSON file and fits them to a display when they are used again.
 * `createWindowState` gathers changes and writes the latest after a pause, or at once through
 * `save`; `restore` reads them back or gives a default size without a position. `placeOnDisplay`
 * then turns that into a complete place, centring the window if its position is unknown or out of
 * reach.
 */
import { readFile } from 'node:fs/promises';
import type { Rectangle } from '#bridge/records.ts';
import { writeWholeFile } from '#disk/whole-file.ts';
import type { WindowBounds } from '#host/platform/index.ts';

const DEFAULT_SIZE = { width: 1280, height: 800 };
export const MINIMUM_SIZE = { width: 800, height: 600 };
const TITLE_HEIGHT = 30;
const SAVE_DELAY_MS = 500;

/** Saves the window's bounds in `file`. */
export function createWindowState(file: string, log: (text: string) => void) {
  let unsaved: WindowBounds | null = null;
  let timer: NodeJS.Timeout | undefined;
  // The end of a chain of writes. Each waits for the one before, so older bounds can't overwrite
  // newer ones.
  let writing = Promise.resolve();

  function save(): Promise<void> {
    clearTimeout(timer);
    // With nothing new to save, the caller still gets the write that may be under way and can wait
    // for it.
    if (!unsaved) return writing;
    const text = JSON.stringify(unsaved);
    unsaved = null;
    // The catch keeps the chain fulfilled: a failed write is logged, later ones still run, and
    // closing isn't held up by a rejection.
    writing = writing
      .then(() => writeWholeFile(file, text))
      .catch((error) => log(`[WINDOW] Could not save the window's place: ${error}`));
    return writing;
  }

  return {
    async restore(): Promise<WindowBounds> {
      const text = await readFile(file, 'utf8').catch(() => '');
      return readBounds(text) ?? { ...DEFAULT_SIZE, maximized: false };
    },
    boundsChanged(bounds: WindowBounds): void {
      unsaved = bounds;
      // Each change restarts the delay, so a window being dragged is written once it has rested
      // for 500 ms.
      clearTimeout(timer);
      timer = setTimeout(save, SAVE_DELAY_MS);
    },
    /** Saves at once. Call when the window closes. */
    save,
  };
}

/** Places a window on the nearest display. Its previous one may be gone, or was larger. */
export function placeOnDisplay(display: Rectangle, bounds: WindowBounds): WindowBounds {
  const { x, y, width, height, maximized } = bounds;
  // Tests the title strip rather than the whole window: at y = -600 with a height of 700, the
  // lower part would still show, but the place counts as unknown.
  const isKnown =
    x !== undefined && y !== undefined && overlap(display, { x, y, width, height: TITLE_HEIGHT });
  const place = isKnown ? { x, y, width, height } : centred(display);
  // Positions are made relative to the display for the fitting, then its origin is added again,
  // which matters on a second display that starts at x = 1920.
  const across = keepWithin(place.x - display.x, place.width, display.width);
  const down = keepWithin(place.y - display.y, place.height, display.height, TITLE_HEIGHT);
  return {
    x: display.x + across.start,
    y: display.y + down.start,
    width: across.length,
    height: down.length,
    maximized: isKnown && maximized,
  };
}

function centred({ x, y, width, height }: Rectangle): Rectangle {
  return {
    x: x + Math.round((width - DEFAULT_SIZE.width) / 2),
    y: y + Math.round((height - DEFAULT_SIZE.height) / 2),
    ...DEFAULT_SIZE,
  };
}

/**
 * Moves and shortens a line until it is within the available length. `frame` is what the system may add
 * before it.
 */
function keepWithin(start: number, length: number, available: number, frame = 0) {
  // A window that fits stays exactly where it was, even if it starts within the frame's height,
  // such as at y = 20.
  if (start >= 0 && start + length <= available) return { start, length };
  const fitting = Math.min(length, available - frame);
  const last = available - frame - fitting;
  // For start 900, length 700, available 1080 and frame 30, `last` is 350, and so is the result. A
  // start of -120 without a frame becomes 0.
  return { start: Math.max(frame, Math.min(start, last)), length: fitting };
}

function readBounds(text: string): WindowBounds | null {
  let saved: Partial<WindowBounds> | null;
  try {
    saved = JSON.parse(text);
  } catch {
    return null;
  }
  // The file may hold valid JSON that isn't a record; for null, the empty object leaves every
  // field undefined and the check below fails.
  const { x, y, width, height, maximized } = saved ?? {};
  if (!isLength(x) || !isLength(y) || !isLength(width) || !isLength(height)) return null;
  return {
    x,
    y,
    width: Math.max(width, MINIMUM_SIZE.width),
    height: Math.max(height, MINIMUM_SIZE.height),
    maximized: maximized === true,
  };
}

function overlap(a: Rectangle, b: Rectangle): boolean {
  return a.x < b.x + b.width && b.x < a.x + a.width && a.y < b.y + b.height && b.y < a.y + a.height;
}

/** Whether a value is a plausible length in pixels. */
function isLength(value: unknown): value is number {
  // Whole numbers from -32767 to 32767 pass. Negative ones are allowed because positions use this
  // check too; a negative width or height is raised to the minimum afterwards.
  return Number.isInteger(value) && Math.abs(value as number) < 0x8000;
}
