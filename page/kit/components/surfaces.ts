import { createContext, useContext } from 'react';
import './surfaces.css';

/** Menus, popovers and lists. */
export const FLOATING_SURFACE_CLASS =
  'kit-floating min-w-[128px] rounded-popover border border-ds-hairline-subtle-default border-solid text-ds-ink-default-default shadow-popover outline-none';

/** A row of a menu or list. Pointer and arrow keys move the same highlight. */
export const MENU_ROW_CLASS = [
  'relative flex cursor-pointer select-none items-center rounded-menu-row text-ds-text-base outline-none transition-colors',
  'data-highlighted:bg-ds-neutral-default-hover',
  'focus-visible:text-ds-ink-default-default focus-visible:inset-ring-2 focus-visible:inset-ring-ds-ring-focus',
  'data-disabled:pointer-events-none data-disabled:opacity-50',
  '[&_svg]:shrink-0 [&_svg:not([class*=size-])]:size-icon-md',
].join(' ');

const StackingLevel = createContext(50);

/**
 * The level at which something opened from here is drawn. It stands at the end of the document, so
 * the level of the dialog that it belongs to is enough to be seen above it.
 */
export const StackingLevelProvider = StackingLevel.Provider;

export function useStackingLevel(): number {
  return useContext(StackingLevel);
}
