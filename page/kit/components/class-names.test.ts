/*
 * Pins down how class lists and styles combine when a caller overrides a component. The table
 * feeds argument lists to the joiner and compares the resulting text, so both the dropped classes
 * and the order of the rest count. The last test covers style objects.
 */
import { expect, test } from 'vitest';
import { joinClassNames, mergeStyleVars } from './class-names.ts';

// Each row holds the arguments, then the expected list. In the first, the later padding and text
// size replace the earlier ones, while the ink colour stays beside the size.
test.each([
  [
    ['px-2 text-ds-text-meta', false, 'px-4 text-ds-text-base text-ds-ink-default-default'],
    'px-4 text-ds-text-base text-ds-ink-default-default',
  ],
  [[['a', ['b']], { c: true, d: false }, null, undefined, ''], 'a b c'],
  [['px-3! px-4'], 'px-3! px-4'],
  [['px-3!', 'px-4!'], 'px-4!'],
  [
    ['hover:bg-ds-neutral-muted-hover bg-ds-neutral-muted-default', 'bg-ds-accent-strong-default'],
    'hover:bg-ds-neutral-muted-hover bg-ds-accent-strong-default',
  ],
  [
    ['h-control-sm rounded-card shadow-card', 'h-8 rounded-popover shadow-popover'],
    'h-8 rounded-popover shadow-popover',
  ],
  [['size-icon-xs p-ds-8', 'size-icon-xl p-card-inset'], 'size-icon-xl p-card-inset'],
  [
    [
      'h-(--ds-button-md-height)! font-(weight:--ds-button-md-weight) text-ds-text-base!',
      'h-10 font-bold',
    ],
    'h-(--ds-button-md-height)! text-ds-text-base! h-10 font-bold',
  ],
  [['leading-(--ds-button-md-line-height)', 'text-ds-text-title'], 'text-ds-text-title'],
])('%j is joined', (parts, classes) => {
  expect(joinClassNames(...parts)).toBe(classes);
});

test("the caller's style is laid over a component's variables", () => {
  const base = { '--input-bg-default': 'a', '--input-text-default': 'b' };
  // `toBe` checks identity: without a style no new object is made.
  expect(mergeStyleVars(base)).toBe(base);
  expect(mergeStyleVars(base, { '--input-bg-default': 'c', top: 0 } as object)).toEqual({
    '--input-bg-default': 'c',
    '--input-text-default': 'b',
    top: 0,
  });
});
