/** For the element around a code editor that only shows code. */
export const READONLY_CODE_CLASS = 'readonly-code';

/** Where the user can write: also the composer, unless it is disabled, and the code editor. */
export const FIELDS = `input, textarea, [role=textbox]:not([contenteditable=false], .${READONLY_CODE_CLASS} *)`;

/** What opens over the page, or over a part of it. */
export const SURFACES = ':is([role=dialog], [role=alertdialog], [role=menu], [role=listbox])';

export const OPEN_SURFACES = `${SURFACES}[data-state=open]`;

/** What has just been left, and may still have the keyboard. The buttons of closed menus have the same state. */
export const LEFT = `[inert], ${SURFACES}[data-state=closed]`;
