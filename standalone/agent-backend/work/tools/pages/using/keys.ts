import { setTimeout as sleep } from 'node:timers/promises';
import type { ElementHandle, JSHandle } from 'puppeteer-core';

const POLLING_MS = 10;

export type Press = (element: Element, key: string, altKey?: boolean) => void;

/**
 * Returns a function of the page that presses a key on an element. Only the page's own scripts notice: it
 * neither sends a form, as Enter otherwise does, nor reaches another site's frame.
 */
export function keysFor(element: ElementHandle): Promise<JSHandle<Press>> {
  return element.evaluateHandle(() => {
    const codes: Record<string, number> = {
      Enter: 13,
      Escape: 27,
      PageUp: 33,
      PageDown: 34,
      ArrowLeft: 37,
      ArrowUp: 38,
      ArrowRight: 39,
      ArrowDown: 40,
    };
    return (pressed: Element, key: string, altKey = false) => {
      // Older scripts only know the number.
      const number = { keyCode: codes[key], which: codes[key] };
      const how = { ...number, key, code: key, altKey };
      for (const type of ['keydown', 'keyup']) {
        const reaching = { bubbles: true, composed: true, cancelable: true };
        pressed.dispatchEvent(new KeyboardEvent(type, { ...how, ...reaching }));
      }
    };
  });
}

/** Returns whether it has come true in time. */
export async function until(isTrue: () => Promise<boolean>, limitMs: number): Promise<boolean> {
  const end = performance.now() + limitMs;
  while (!(await isTrue())) {
    if (performance.now() > end) return false;
    await sleep(POLLING_MS);
  }
  return true;
}
