import type { Protocol } from 'puppeteer-core';
import type { Rectangle } from '#bridge/records.ts';

/**
 * A browser of its own, without a window, whose pages the agents drive through a debugging port on
 * the loopback address. It can reach nothing of the application's window, and runs once somebody
 * needs it.
 */
export interface AutomationBrowser {
  port: number;
  openView(startAddress: string, events: AutomationViewEvents): Promise<AutomationView>;
  close(): Promise<void>;
}

/** As the DevTools protocol has it. */
export type BrowserCookie = Protocol.Network.CookieParam;

export interface AutomationViewEvents {
  onNavigated(address: string): void;
  /** Closed by the agents, or crashed. */
  onGone(): void;
}

export interface AutomationView {
  address(): string;
  /** Paints the page live into this part of the window, at full speed, and gives it the input there. */
  show(place: Rectangle): Promise<void>;
  /** Nothing happens while the view is hidden. */
  move(place: Rectangle): Promise<void>;
  /** Off the window, where it may run slowly. */
  hide(): Promise<void>;
  /** A JPEG picture. */
  capture(options: { quality: number }): Promise<Uint8Array>;
  /** Forgets what the browser keeps of visited pages to load them sooner. */
  close(): Promise<void>;
}
