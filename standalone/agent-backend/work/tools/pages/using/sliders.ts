import type { ElementHandle } from 'puppeteer-core';
import { keysFor, until } from './keys.ts';

/** How long a slider gets to react to a key. */
const REACTION_MS = 200;
const MOST_STEPS = 1000;
/** From large steps to small ones. Not all sliders know all of them. */
const KEYS = [
  ['PageUp', 'PageDown'],
  ['ArrowUp', 'ArrowDown'],
  ['ArrowRight', 'ArrowLeft'],
] as const;

/** Moves a slider that the page has made itself with the keyboard until it says the number, or as near as it gets. */
export async function moveSlider(slider: ElementHandle, text: string): Promise<void> {
  const wanted = Number.parseFloat(text);
  await slider.focus();
  const keys = await keysFor(slider);
  /** Returns the new value. */
  async function press(key: string, before: number): Promise<number> {
    await slider.evaluate((one, pressOn, pressed) => pressOn(one, pressed), keys, key);
    await until(async () => (await numberOf(slider)) !== before, REACTION_MS);
    return numberOf(slider);
  }
  let value = await numberOf(slider);
  for (const [up, down] of KEYS) {
    for (let step = 0; step < MOST_STEPS && value !== wanted; step++) {
      const isTooLow = value < wanted;
      const next = await press(isTooLow ? up : down, value);
      const isNearer = Math.abs(next - wanted) < Math.abs(value - wanted);
      value = isNearer || next === value ? next : await press(isTooLow ? down : up, next);
      if (!isNearer) break;
    }
  }
}

/** Returns the number that a slider says. */
function numberOf(slider: ElementHandle): Promise<number> {
  return slider.evaluate((one) => {
    const now = one.getAttribute('aria-valuenow') ?? '';
    const said = one.getAttribute('aria-valuetext') ?? '';
    // Only the separators of such a text are unsure.
    const isSame = said.replace(/\D/g, '') === now.replace(/\D/g, '');
    const [first] = /-?\d+(\.\d+)?/.exec(said.replaceAll(',', '')) ?? [];
    return Number(isSame ? now : (first ?? now));
  });
}
