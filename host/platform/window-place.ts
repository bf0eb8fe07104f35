import type { CDPSession, Protocol } from 'puppeteer-core';
import type { Rectangle } from '#bridge/records.ts';

export interface WindowBounds {
  x?: number;
  y?: number;
  width: number;
  height: number;
  maximized: boolean;
}

type Size = Pick<Rectangle, 'width' | 'height'>;

export interface PlaceOptions {
  bounds: WindowBounds;
  minimumSize: Size;
  /** Decides where the window opens, given the nearest display. */
  placeOnDisplay(display: Rectangle, bounds: WindowBounds): WindowBounds;
  onBoundsChanged(bounds: WindowBounds): void;
}

/** Where the window is on the screen. */
export class WindowPlace {
  private bounds;
  private minimumSize;

  constructor(
    /** The browser's own session. */
    private readonly control: CDPSession,
    private readonly windowId: number,
    private readonly options: PlaceOptions,
  ) {
    this.bounds = options.bounds;
    this.minimumSize = options.minimumSize;
  }

  /** Moves a new window to where it belongs on the display of its page. */
  async open(page: CDPSession): Promise<void> {
    const { result } = await page.send('Runtime.evaluate', {
      expression:
        '({ x: screen.availLeft, y: screen.availTop, width: screen.availWidth, height: screen.availHeight })',
      returnByValue: true,
    });
    const now = await this.read();
    this.bounds = this.options.placeOnDisplay(result.value as Rectangle, this.options.bounds);
    // The display may be smaller.
    this.minimumSize = smallerOf(this.options.minimumSize, this.bounds);
    this.options.onBoundsChanged(this.bounds);
    const { x: left, y: top, width, height } = this.bounds;
    const isThere =
      left === now.left && top === now.top && width === now.width && height === now.height;
    // Also before it is maximised, since it returns there afterwards.
    if (!isThere) await this.write({ left, top, width, height });
    if (this.bounds.maximized) await this.setState('maximized');
  }

  /** Call this regularly, because Chromium doesn't report that a window was moved. */
  async check(): Promise<void> {
    const next = changedBounds(await this.read(), this.bounds);
    if (!next) return;
    this.bounds = next;
    this.options.onBoundsChanged(next);
    const { width, height } = this.minimumSize;
    if (next.maximized || (next.width >= width && next.height >= height)) return;
    // Chromium has no minimum window size, so the window is enlarged again afterwards.
    await this.write({ width: Math.max(next.width, width), height: Math.max(next.height, height) });
  }

  async toggleFullScreen(): Promise<void> {
    const { windowState } = await this.read();
    await this.setState(windowState === 'fullscreen' ? 'normal' : 'fullscreen');
  }

  minimize(): Promise<void> {
    return this.setState('minimized');
  }

  async restore(): Promise<void> {
    const { windowState } = await this.read();
    if (windowState === 'minimized') await this.setState('normal');
  }

  private setState(windowState: Protocol.Browser.WindowState): Promise<void> {
    return this.write({ windowState });
  }

  private async read(): Promise<Protocol.Browser.Bounds> {
    const { windowId } = this;
    return (await this.control.send('Browser.getWindowBounds', { windowId })).bounds;
  }

  private async write(bounds: Protocol.Browser.Bounds): Promise<void> {
    await this.control.send('Browser.setWindowBounds', { windowId: this.windowId, bounds });
  }
}

function smallerOf(a: Size, b: Size): Size {
  return { width: Math.min(a.width, b.width), height: Math.min(a.height, b.height) };
}

/** Returns null when nothing worth remembering has changed. */
function changedBounds(now: Protocol.Browser.Bounds, last: WindowBounds): WindowBounds | null {
  const { windowState, left: x = 0, top: y = 0, width = last.width, height = last.height } = now;
  if (windowState === 'minimized' || windowState === 'fullscreen') return null;
  // A maximised window keeps the bounds it will return to.
  if (windowState === 'maximized') return last.maximized ? null : { ...last, maximized: true };
  const isSame =
    !last.maximized &&
    x === last.x &&
    y === last.y &&
    width === last.width &&
    height === last.height;
  return isSame ? null : { x, y, width, height, maximized: false };
}
