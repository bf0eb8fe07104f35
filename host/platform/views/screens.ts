import type { CDPSession } from 'puppeteer-core';

/** Far apart, so that no window overlaps two of them. */
const DISTANCE = 20_000;
const SIZE = 8000;
const HOME = { left: 0, top: 0, width: 1280, height: 800 };

/**
 * Pages are captured at the resolution of their screen. A headless browser can have as many screens
 * as needed.
 */
export class Screens {
  private readonly lefts = new Map<number, Promise<number>>();

  /** Moves a page's window to a screen with this device pixel ratio. */
  async move(
    control: CDPSession,
    { session, targetId }: { session: CDPSession; targetId: string },
    pixelRatio: number,
  ): Promise<void> {
    const { windowId } = await control.send('Browser.getWindowForTarget', { targetId });
    const left = pixelRatio === 1 ? 0 : await this.find(session, pixelRatio);
    const bounds = { ...HOME, left };
    await control.send('Browser.setWindowBounds', { windowId, bounds });
    // The first call still applies the size in the previous screen's pixels.
    if (pixelRatio === 1) await control.send('Browser.setWindowBounds', { windowId, bounds });
  }

  private find(session: CDPSession, pixelRatio: number): Promise<number> {
    const known = this.lefts.get(pixelRatio);
    if (known) return known;
    const left = (this.lefts.size + 1) * DISTANCE;
    const screen = { left, top: 0, width: SIZE, height: SIZE, devicePixelRatio: pixelRatio };
    const added = session.send('Emulation.addScreen', screen).then(() => left);
    this.lefts.set(pixelRatio, added);
    return added;
  }
}
