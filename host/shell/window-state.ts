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
  let writing = Promise.resolve();

  function save(): Promise<void> {
    clearTimeout(timer);
    if (!unsaved) return writing;
    const text = JSON.stringify(unsaved);
    unsaved = null;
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
      clearTimeout(timer);
      timer = setTimeout(save, SAVE_DELAY_MS);
    },
    /** Saves at once. Call when the window closes. */
    save,
  };
}

/** Places a window on the nearest display, since its previous one may be gone. */
export function placeOnDisplay(display: Rectangle, bounds: WindowBounds): WindowBounds {
  const { x, y, width } = bounds;
  // Without a visible title bar, the user couldn't move the window.
  const isReachable =
    x !== undefined && y !== undefined && overlap(display, { x, y, width, height: TITLE_HEIGHT });
  if (isReachable) return bounds;

  const size = {
    width: Math.min(DEFAULT_SIZE.width, display.width),
    height: Math.min(DEFAULT_SIZE.height, display.height),
  };
  return {
    x: display.x + Math.round((display.width - size.width) / 2),
    y: display.y + Math.round((display.height - size.height) / 2),
    ...size,
    maximized: false,
  };
}

function readBounds(text: string): WindowBounds | null {
  let saved: Partial<WindowBounds> | null;
  try {
    saved = JSON.parse(text);
  } catch {
    return null;
  }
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
  return Number.isInteger(value) && Math.abs(value as number) < 0x8000;
}
