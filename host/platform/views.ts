import type { Protocol } from 'puppeteer-core';
import type { Rectangle } from '#bridge/records.ts';

/**
 * A headless browser whose pages agents control through a debugging port on the loopback address.
 * It has no access to the application's window, and starts when it is first needed.
 */
export interface AutomationBrowser {
  port: number;
  openView(startAddress: string, events: AutomationViewEvents): Promise<AutomationView>;
  /** Whether any agent is connected. */
  hasAgents(): boolean;
  /** Ends the browser until it is needed again. */
  end(): Promise<void>;
  close(): Promise<void>;
}

/** As the DevTools protocol defines it. */
export type BrowserCookie = Protocol.Network.CookieParam;

export interface AutomationViewEvents {
  onNavigated(address: string): void;
  /** The page was closed by an agent, or crashed. */
  onGone(): void;
}

export interface AutomationView {
  address(): string;
  /** The ids by which agents know its pages. The first one is the oldest. */
  targetIds(): string[];
  /** Whether an agent works with the page, even if it is waiting for something else. */
  isAtWork(): boolean;
  /**
   * Shows the page live in this part of the window, at full speed, and sends it the user's input.
   */
  show(place: Rectangle): Promise<void>;
  /** Does nothing while the view is hidden. */
  move(place: Rectangle): Promise<void>;
  /** Removes the page from the window. It may run slowly then. */
  hide(): Promise<void>;
  /** A JPEG picture. */
  capture(options: { quality: number }): Promise<Uint8Array>;
  /** Also deletes the browser's cache. */
  close(): Promise<void>;
}
