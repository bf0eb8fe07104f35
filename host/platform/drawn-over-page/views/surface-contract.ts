import type { Protocol } from 'puppeteer-core';
import type { Rectangle } from '#bridge/records.ts';
import type { EditCommand } from '../editing.ts';

/**
 * A surface is a part of the window in which the layer paints another browser's page. All that
 * comes from that page are pictures and the few words below.
 */

export interface SurfacePlace extends Rectangle {
  /** The `z-index` among the elements of the window's own page. */
  level: number;
  radius?: number;
  opacity?: number;
}

/** The host's calls to a surface. Each starts with the surface's id. */
export interface SurfaceCalls {
  /** Returns the device pixel ratio. */
  open(id: number, place: SurfacePlace): number;
  /** As `open`; null when the surface is gone because the window loaded another document. */
  move(id: number, place: SurfacePlace): number | null;
  /**
   * `picture` is a base64 JPEG showing `width` CSS pixels of the page. Resolves to false when the
   * surface is gone.
   */
  paint(id: number, picture: string, width: number): Promise<boolean>;
  /** A CSS keyword. */
  setCursor(id: number, cursor: string): void;
  /** Opens where the user last pressed the mouse. */
  openMenu(id: number, usable: EditCommand[]): void;
  /** Does nothing unless the user has just pressed "copy" or "cut" there. */
  copy(id: number, text: string): void;
  close(id: number): void;
}

export type SurfaceInput =
  | { mouse: Protocol.Input.DispatchMouseEventRequest }
  | { key: Protocol.Input.DispatchKeyEventRequest }
  | { composition: string }
  | { text: string }
  | { pasted: string }
  | { pixelRatio: number };
