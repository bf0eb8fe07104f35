import type { Protocol } from 'puppeteer-core';
import type { Rectangle } from '#bridge/records.ts';
import type { EditCommand } from './contract.ts';

/**
 * A surface is a part of the window in which the layer paints what another browser's page looks like.
 * Nothing of that page comes here but its pictures and the few words below.
 */

export interface SurfacePlace extends Rectangle {
  /** Among the elements of the window's own page. */
  level: number;
  radius?: number;
  opacity?: number;
}

/** What the host can ask of a surface; each call begins with the surface's id. */
export interface SurfaceCalls {
  /** Answers how many pixels of the screen one of the page's has. */
  open(id: number, place: SurfacePlace): number;
  /** Null when there is no such surface: the window has another document now. */
  move(id: number, place: SurfacePlace): number | null;
  /** A JPEG picture in base64, `width` pixels of the page wide. False as with `move`. */
  paint(id: number, picture: string, width: number): Promise<boolean>;
  /** A keyword of CSS. */
  setCursor(id: number, cursor: string): void;
  /** Where the user pressed last. */
  openMenu(id: number, usable: EditCommand[]): void;
  /** Takes effect only when the user has just copied there. */
  copy(id: number, text: string): void;
  close(id: number): void;
}

/** What the user did there. */
export type SurfaceInput =
  | { mouse: Protocol.Input.DispatchMouseEventRequest }
  | { key: Protocol.Input.DispatchKeyEventRequest }
  | { composition: string }
  | { text: string }
  | { pasted: string }
  | { pixelRatio: number };
