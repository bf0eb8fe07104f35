/**
 * Turns the state and size of a text field into class names, for inputs, text areas and the notes
 * under them. Border and fill come from one table per kind of field, read through a shared lookup,
 * while a separate function adds what pointer and focus change. Disabled is not one of the field
 * states; the functions that style a box accept it in addition and treat it first. Nothing here
 * keeps state, so the functions can be called in any order.
 */
export type FieldState = 'default' | 'hover' | 'input' | 'error' | 'success';
export type FieldSize = 'default' | 'sm';

/** Variables on the block of every field, for the classes of its content and of callers. */
export const INPUT_STYLE_VARS = {
  '--input-bg-default': 'var(--ds-neutral-default-default)',
  '--input-bg-hover': 'var(--ds-neutral-default-hover)',
  '--input-bg-input': 'var(--ds-neutral-strong-default)',
  '--input-bg-confirm': 'var(--ds-bg-success-subtle-default)',
  '--input-border-default': 'var(--ds-hairline-default-default)',
  '--input-border-hover': 'var(--ds-hairline-strong-default)',
  '--input-border-focus': 'var(--ds-ring-focus)',
  '--input-border-success': 'var(--ds-border-success-default-default)',
  '--input-text-default': 'var(--ds-ink-default-default)',
  '--input-text-focus': 'var(--ds-ink-default-default)',
  '--input-label-default': 'var(--ds-ink-muted-default)',
  '--text-heading': 'var(--ds-ink-default-default)',
  '--text-body': 'var(--ds-ink-default-default)',
  '--text-label': 'var(--ds-ink-muted-default)',
  '--text-success': 'var(--ds-success-text)',
  '--text-information': 'var(--ds-information-text)',
  '--text-inverse-primary': 'var(--ds-ink-inverse)',
  '--icon-primary': 'var(--ds-ink-default-default)',
  '--menutabs-fill-hover': 'var(--ds-neutral-default-hover)',
} as const;

interface FieldLook {
  block: string;
  /** Border and fill of the box. */
  field: string;
}

/**
 * Meant for the whole block, not just the box, so it is returned apart from the border and fill.
 */
const DIMMED = 'cursor-not-allowed opacity-50';
const PLAIN_FILL = 'bg-ds-neutral-default-default';
const LIT_FILL = 'bg-ds-neutral-subtle-default';
const ERROR_FIELD = `border-ds-border-status-error-default-default ${PLAIN_FILL}`;
const SUCCESS_FIELD =
  'border-ds-border-status-completed-default-default bg-ds-bg-status-completed-subtle-default';

/**
 * The Record type demands an entry for each state, so a new state doesn't compile until both
 * tables have it.
 */
const INPUT_FIELDS: Record<FieldState, string> = {
  default: `border-ds-hairline-default-default ${PLAIN_FILL}`,
  hover: `border-ds-hairline-strong-default ${LIT_FILL}`,
  input: `border-ds-ring-focus ${LIT_FILL}`,
  error: ERROR_FIELD,
  success: SUCCESS_FIELD,
};

/**
 * Unlike inputs, text areas draw the hover and focus line as a ring, which takes up no room. The
 * transparent border stays in place, so the content doesn't shift when error or success colours
 * it.
 */
const TEXTAREA_FIELDS: Record<FieldState, string> = {
  default: `border-transparent ${PLAIN_FILL}`,
  hover: `border-transparent ring-1 ring-ds-hairline-strong-default ${LIT_FILL}`,
  input: `border-transparent ring-1 ring-ds-ring-focus ${LIT_FILL}`,
  error: ERROR_FIELD,
  success: SUCCESS_FIELD,
};

export function resolveInputStateStyles(state: FieldState | 'disabled'): FieldLook {
  return resolveLook(INPUT_FIELDS, state);
}

export function resolveTextareaStateStyles(state: FieldState | 'disabled'): FieldLook {
  return resolveLook(TEXTAREA_FIELDS, state);
}

/**
 * For disabled, the block is dimmed and the box looks as in the default state. For error, the
 * block stays empty and the box gets the error entry. A value that isn't in the table at run time
 * falls back to default.
 */
function resolveLook(
  fields: Record<FieldState, string>,
  state: FieldState | 'disabled',
): FieldLook {
  if (state === 'disabled') return { block: DIMMED, field: fields.default };
  return { block: '', field: fields[state] ?? fields.default };
}

/**
 * Only error and success have a colour of their own; no state, default, hover and input all give
 * the muted tone.
 */
export function fieldNoteToneClass(state?: FieldState): string {
  if (state === 'error') return 'text-ds-status-error-text';
  if (state === 'success') return 'text-ds-status-completed-text';
  return 'text-ds-ink-muted-default';
}

/**
 * The exclamation marks make padding and text size important, so ordinary classes on the same
 * element can't override them. Triggers that look like fields use this too.
 */
export const FIELD_BOX_CLASS = 'rounded-field px-ds-12! text-ds-text-base!';

export const INPUT_SIZE_CLASSES: Record<FieldSize, string> = {
  default: `h-control-xl ${FIELD_BOX_CLASS}`,
  sm: `h-control-md ${FIELD_BOX_CLASS}`,
};

/**
 * Minimum heights, where inputs have fixed ones, so a text area can grow with its text.
 */
export const TEXTAREA_SIZE_CLASSES: Record<FieldSize, string> = {
  default: `min-h-[80px] ${FIELD_BOX_CLASS}`,
  sm: `min-h-[64px] ${FIELD_BOX_CLASS}`,
};

/**
 * Hover applies only while the focus is elsewhere. Otherwise both rules would set the ring's
 * colour at once when the pointer is over a focused field.
 */
const ANSWERS_USER =
  'focus-within:ring-1 focus-within:ring-ds-ring-focus not-focus-within:hover:ring-1 not-focus-within:hover:ring-ds-hairline-strong-default';

/** How a field's box looks under the pointer and when focused. */
export function fieldTreatmentClass(
  state: FieldState | 'disabled',
  variant: 'primary' | 'secondary' = 'primary',
): string {
  // A disabled field must not seem to react.
  if (state === 'disabled') return '';
  // These keep their colours, but must still show the focus.
  if (state === 'error')
    return 'focus-within:ring-1 focus-within:ring-ds-border-status-error-default-default';
  if (state === 'success')
    return 'focus-within:ring-1 focus-within:ring-ds-border-status-completed-default-default';
  // The secondary variant is lit from the start and changes its fill on hover; the primary one
  // lights up only under the pointer or with the focus.
  return variant === 'secondary'
    ? `${ANSWERS_USER} ${LIT_FILL} not-focus-within:hover:bg-ds-neutral-subtle-hover`
    : `${ANSWERS_USER} focus-within:bg-ds-neutral-subtle-default hover:bg-ds-neutral-subtle-default`;
}
