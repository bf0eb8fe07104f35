import type { Rectangle } from '#bridge/records.ts';

/**
 * A browser of its own, without a window, whose pages the agents drive through a debugging port on
 * the loopback address. It can reach nothing of the application's window.
 */
export interface AutomationBrowser {
  port: number;
  openView(startAddress: string, events: AutomationViewEvents): Promise<AutomationView>;
  close(): Promise<void>;
}

export interface AutomationViewEvents {
  onNavigated(address: string): void;
  /** Closed by the agents, or crashed. */
  onGone(): void;
}

export interface AutomationView {
  /** How the debugging port's clients tell the views apart. */
  targetId: string;
  address(): string;
  /** Paints the page live into this part of the window, at full speed, and gives it the input there. */
  show(place: Rectangle): Promise<void>;
  /** Off the window, where it may run slowly. */
  hide(): Promise<void>;
  capture(options: { quality: number }): Promise<Uint8Array>;
  close(): Promise<void>;
}

/** A browser view that the page places like one of its own elements, for the user's own browsing. */
export interface PreviewView {
  load(address: string): Promise<void>;
  back(): Promise<void>;
  forward(): Promise<void>;
  reload(): Promise<void>;
  place(place: Rectangle, look: { radius: number; opacity: number }): Promise<void>;
  close(): Promise<void>;
}

export interface PreviewViewState {
  address: string;
  title: string;
  isLoading: boolean;
  canGoBack: boolean;
  canGoForward: boolean;
}
