// Keeps sidebar, top bar, Space selector and profile menu aligned. In pixels.
export const SIDEBAR_WIDTH = 240;
/** Between the open sidebar and the content. */
export const SIDEBAR_GUTTER = 2;
export const TOPBAR_SIDEBAR_CONTROLS_PADDING = 4;

/** Moves the sidebar's column and folds its items. */
export const SIDEBAR_SPRING = { type: 'spring', stiffness: 380, damping: 38, mass: 0.85 } as const;

/** For tooltips that show long texts, such as the names of Spaces. */
export const WRAPPING_TOOLTIP_CLASS = 'max-w-[400px] whitespace-normal break-words';

export const SPACE_SELECTOR_ROW_CLASS = 'h-[32px]';
export const SPACE_SELECTOR_LIST_CLASS = 'max-h-[160px] overflow-y-auto';

/** For buttons and links in the area that drags the window. */
export const NO_DRAG_CLASS = '[-webkit-app-region:no-drag]';

export const TOPBAR_BUTTON_STATE_CLASSES =
  'hover:bg-ds-neutral-subtle-default! active:shadow-control-pressed! data-[state=open]:bg-ds-neutral-subtle-default! aria-expanded:bg-ds-neutral-subtle-default! aria-pressed:bg-ds-neutral-subtle-default!';
export const TOPBAR_ACTIVE_CLASS = 'bg-ds-neutral-subtle-default!';
export const TOPBAR_PILL_CLASS = `${NO_DRAG_CLASS} ms-[6px] flex min-h-[28px] min-w-0 shrink items-center gap-[6px] rounded-full px-[8px] font-bold text-ds-ink-default-default text-ds-text-base! outline-none transition-colors focus-visible:ring-3 focus-visible:ring-ds-ring-focus/50 ${TOPBAR_BUTTON_STATE_CLASSES}`;

export const SIDEBAR_LAYOUT_SURFACE_CLASS =
  'flex size-full min-h-0 min-w-0 flex-col overflow-hidden bg-ds-neutral-subtle-default';
/** A column that may shrink to nothing in both directions. */
export const FILL_COLUMN_CLASS = 'flex size-full min-h-0 min-w-0 flex-col';

export const SIDE_PANEL_WIDTH_CLASS = 'w-[min(360px,40vw)] max-w-[400px]';
/** A side panel that is collapsed to a rail. */
export const SIDE_PANEL_RAIL_WIDTH = 40;
export const SIDE_PANEL_RAIL_WIDTH_CLASS = 'w-[40px]';
