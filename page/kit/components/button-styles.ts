/*
 * Turns a variant, tone, size and layout into the class string of a button. The looks are kept in
 * tables: one for what a variant has in every tone, one for the colours of each variant and tone,
 * and one for the measures of each size and layout. When the module loads, the tables are unrolled
 * into the compound rules of a cva function, which then picks one colour entry and one measure
 * entry for a call. A separate map gives button colours as CSS variables, for classes written
 * elsewhere.
 */
import { cva } from 'class-variance-authority';
import { FOCUS_RING_CLASS } from './class-names.ts';
import type { StyleTone } from './tones.ts';

/**
 * Each name needs an entry in both SHARED_STYLES and TONE_STYLES, and the Record types turn a
 * forgotten one into a compile error. Every variant has a border of the same width, transparent
 * where none should show, so buttons of one size and content don't change their measures with the
 * variant. The 'text' here is a look without fill, unrelated to the 'text' of ButtonLayout.
 */
export type ButtonStyleVariant = 'primary' | 'secondary' | 'outline' | 'ghost' | 'text';
/**
 * A size needs a recipe for both layouts. Its name is also part of the CSS variables in those
 * recipes, such as --ds-button-sm-height for sm, so the variables of a new size must exist in the
 * stylesheet as well.
 */
export type ButtonRecipeSize = 'xs' | 'sm' | 'md' | 'lg' | 'xl';
/**
 * 'text' fixes the height and lets the width follow the content and the inline padding.
 * 'icon-only' uses the height of the size for both sides, without padding, and rounds the square
 * to a circle.
 */
export type ButtonLayout = 'text' | 'icon-only';

// Classes must be written out in full, because the stylesheet is generated from names in the source.

const SHARED_STYLES: Record<ButtonStyleVariant, string> = {
  primary:
    'border-transparent shadow-control hover:shadow-control-hover active:shadow-control-pressed',
  secondary: 'border-transparent',
  outline: 'bg-transparent',
  ghost: 'border-transparent bg-transparent',
  text: 'border-transparent bg-transparent shadow-none',
};

/**
 * The text colours end in an exclamation mark, which makes them important in Tailwind. A hover or
 * disabled text colour must therefore be important too, or the resting colour would win over it.
 * Outside primary, the coloured tones have no disabled text colour of their own and fade to half
 * opacity instead. The default tone of secondary and outline does the reverse: it changes its
 * colours and keeps its opacity.
 */
const TONE_STYLES: Record<ButtonStyleVariant, Record<StyleTone, string>> = {
  primary: {
    default:
      'bg-ds-accent-strong-default text-ds-ink-inverse! hover:bg-ds-accent-strong-hover disabled:bg-ds-accent-strong-disabled',
    success:
      'bg-ds-success-solid-default text-ds-success-on-solid! hover:bg-ds-success-solid-hover disabled:bg-ds-success-solid-disabled',
    error:
      'bg-ds-error-solid-default text-ds-error-on-solid! hover:bg-ds-error-solid-hover disabled:bg-ds-error-solid-disabled',
    information:
      'bg-ds-information-solid-default text-ds-information-on-solid! hover:bg-ds-information-solid-hover disabled:bg-ds-information-solid-disabled',
    warning:
      'bg-ds-warning-solid-default text-ds-warning-on-solid! hover:bg-ds-warning-solid-hover disabled:bg-ds-warning-solid-disabled',
  },
  secondary: {
    default:
      'bg-ds-neutral-muted-default text-ds-ink-default-default! hover:bg-ds-neutral-muted-hover active:shadow-control-pressed disabled:bg-ds-neutral-muted-disabled disabled:text-ds-ink-muted-disabled!',
    success:
      'bg-ds-bg-success-subtle-default text-ds-success-text! hover:bg-ds-bg-success-subtle-hover disabled:bg-ds-bg-success-subtle-disabled disabled:opacity-50',
    error:
      'bg-ds-bg-error-subtle-default text-ds-error-text! hover:bg-ds-bg-error-subtle-hover disabled:bg-ds-bg-error-subtle-disabled disabled:opacity-50',
    information:
      'bg-ds-bg-information-subtle-default text-ds-information-text! hover:bg-ds-bg-information-subtle-hover disabled:bg-ds-bg-information-subtle-disabled disabled:opacity-50',
    warning:
      'bg-ds-bg-warning-subtle-default text-ds-warning-text! hover:bg-ds-bg-warning-subtle-hover disabled:bg-ds-bg-warning-subtle-disabled disabled:opacity-50',
  },
  outline: {
    default:
      'border-ds-hairline-default-default text-ds-ink-default-default! hover:border-ds-hairline-default-hover hover:bg-ds-neutral-subtle-hover disabled:border-ds-hairline-default-disabled disabled:text-ds-ink-muted-disabled!',
    success:
      'border-ds-border-success-default-default text-ds-success-text! hover:bg-ds-bg-success-subtle-hover disabled:opacity-50',
    error:
      'border-ds-border-error-default-default text-ds-error-text! hover:bg-ds-bg-error-subtle-hover disabled:opacity-50',
    information:
      'border-ds-border-information-default-default text-ds-information-text! hover:bg-ds-bg-information-subtle-hover disabled:opacity-50',
    warning:
      'border-ds-border-warning-default-default text-ds-warning-text! hover:bg-ds-bg-warning-subtle-hover disabled:opacity-50',
  },
  ghost: {
    default:
      'text-ds-ink-default-default! hover:bg-ds-neutral-subtle-hover disabled:text-ds-ink-muted-disabled! disabled:opacity-50',
    success: 'text-ds-success-text! hover:bg-ds-bg-success-subtle-hover disabled:opacity-50',
    error: 'text-ds-error-text! hover:bg-ds-bg-error-subtle-hover disabled:opacity-50',
    information:
      'text-ds-information-text! hover:bg-ds-bg-information-subtle-hover disabled:opacity-50',
    warning: 'text-ds-warning-text! hover:bg-ds-bg-warning-subtle-hover disabled:opacity-50',
  },
  text: {
    default:
      'text-ds-ink-default-default! hover:text-ds-ink-default-hover! hover:underline disabled:text-ds-ink-muted-disabled! disabled:opacity-50',
    success: 'text-ds-success-text! hover:underline disabled:opacity-50',
    error: 'text-ds-error-text! hover:underline disabled:opacity-50',
    information: 'text-ds-information-text! hover:underline disabled:opacity-50',
    warning: 'text-ds-warning-text! hover:underline disabled:opacity-50',
  },
};

/**
 * Heights, paddings, gaps and type sizes are important: a caller's plain class cannot change them.
 */
const BUTTON_SIZE_RECIPES: Record<ButtonRecipeSize, Record<ButtonLayout, string>> = {
  xs: {
    text: 'h-(--ds-button-xs-height)! min-h-(--ds-button-xs-height)! gap-(--ds-button-xs-gap)! rounded-(--ds-button-xs-radius) px-(--ds-button-xs-padding-inline)! py-0! text-ds-text-meta! font-(weight:--ds-button-xs-weight) leading-(--ds-button-xs-line-height) [&_svg:not([class*=size-])]:size-(--ds-button-xs-icon)',
    'icon-only':
      'size-(--ds-button-xs-height)! min-h-(--ds-button-xs-height)! min-w-(--ds-button-xs-height)! rounded-full p-0! [&_svg:not([class*=size-])]:size-(--ds-button-xs-icon)',
  },
  sm: {
    text: 'h-(--ds-button-sm-height)! min-h-(--ds-button-sm-height)! gap-(--ds-button-sm-gap)! rounded-(--ds-button-sm-radius) px-(--ds-button-sm-padding-inline)! py-0! text-ds-text-base! font-(weight:--ds-button-sm-weight) leading-(--ds-button-sm-line-height) [&_svg:not([class*=size-])]:size-(--ds-button-sm-icon)',
    'icon-only':
      'size-(--ds-button-sm-height)! min-h-(--ds-button-sm-height)! min-w-(--ds-button-sm-height)! rounded-full p-0! [&_svg:not([class*=size-])]:size-(--ds-button-sm-icon)',
  },
  md: {
    text: 'h-(--ds-button-md-height)! min-h-(--ds-button-md-height)! gap-(--ds-button-md-gap)! rounded-(--ds-button-md-radius) px-(--ds-button-md-padding-inline)! py-0! text-ds-text-base! font-(weight:--ds-button-md-weight) leading-(--ds-button-md-line-height) [&_svg:not([class*=size-])]:size-(--ds-button-md-icon)',
    'icon-only':
      'size-(--ds-button-md-height)! min-h-(--ds-button-md-height)! min-w-(--ds-button-md-height)! rounded-full p-0! [&_svg:not([class*=size-])]:size-(--ds-button-md-icon)',
  },
  lg: {
    text: 'h-(--ds-button-lg-height)! min-h-(--ds-button-lg-height)! gap-(--ds-button-lg-gap)! rounded-(--ds-button-lg-radius) px-(--ds-button-lg-padding-inline)! py-0! text-ds-text-base! font-(weight:--ds-button-lg-weight) leading-(--ds-button-lg-line-height) [&_svg:not([class*=size-])]:size-(--ds-button-lg-icon)',
    'icon-only':
      'size-(--ds-button-lg-height)! min-h-(--ds-button-lg-height)! min-w-(--ds-button-lg-height)! rounded-full p-0! [&_svg:not([class*=size-])]:size-(--ds-button-lg-icon)',
  },
  xl: {
    text: 'h-(--ds-button-xl-height)! min-h-(--ds-button-xl-height)! gap-(--ds-button-xl-gap)! rounded-(--ds-button-xl-radius) px-(--ds-button-xl-padding-inline)! py-0! text-ds-text-body-large! font-(weight:--ds-button-xl-weight) leading-(--ds-button-xl-line-height) [&_svg:not([class*=size-])]:size-(--ds-button-xl-icon)',
    'icon-only':
      'size-(--ds-button-xl-height)! min-h-(--ds-button-xl-height)! min-w-(--ds-button-xl-height)! rounded-full p-0! [&_svg:not([class*=size-])]:size-(--ds-button-xl-icon)',
  },
};

/**
 * These lists are read from the tables, so a new entry there reaches the rules below without a
 * second list to keep in step. The casts are needed because Object.keys returns plain strings.
 */
const VARIANTS = Object.keys(TONE_STYLES) as ButtonStyleVariant[];
/**
 * Read from the primary row alone. It stands for the other rows too, because the Record type
 * demands the same tones in each of them.
 */
const TONES = Object.keys(TONE_STYLES.primary) as StyleTone[];
/**
 * Serves twice below: for the accepted values of the size axis and for the rules that pair a size
 * with a layout.
 */
const SIZES = Object.keys(BUTTON_SIZE_RECIPES) as ButtonRecipeSize[];
/**
 * Written by hand, unlike the lists above. A layout added to ButtonLayout must be added here too,
 * or its recipes get no rule and its buttons no height from them. The const assertion keeps the
 * literal types that index the recipes.
 */
const LAYOUTS = ['text', 'icon-only'] as const;

/** An axis whose values have classes only together with another axis. */
function valuesOf<Value extends string>(values: readonly Value[]): Record<Value, string> {
  // cva derives the type of each property from the keys of its axis, so every value has to be a
  // key even if it brings no class alone. For example, ['xs', 'sm'] gives an object with the keys
  // xs and sm. The cast restores these literal keys, which Object.fromEntries widens to string.
  return Object.fromEntries(values.map((value) => [value, ''])) as Record<Value, string>;
}

/**
 * Five variants by five tones make 25 colour rules, and five sizes by two layouts make 10 measure
 * rules. A call with outline, error, sm and text matches one of each, so it gets the base classes,
 * then 'bg-transparent' and 'justify-start', then TONE_STYLES.outline.error and
 * BUTTON_SIZE_RECIPES.sm.text. An axis left out takes its default, which also counts when the
 * rules are matched. The base list takes pointer events from a disabled button, so its hover
 * classes don't apply, and cancels the shrinking on press for people who prefer reduced motion.
 */
export const BUTTON_VARIANTS = cva(
  [
    'box-border inline-flex shrink-0 cursor-pointer items-center whitespace-nowrap border border-solid',
    'transition-[background-color,border-color,color,box-shadow,opacity,scale] duration-160 ease-kit-out',
    'active:scale-97 motion-reduce:active:scale-100 disabled:pointer-events-none',
    '[&_svg]:pointer-events-none [&_svg]:shrink-0 [&_svg]:text-inherit',
    'aria-invalid:border-ds-border-status-error-default-default aria-invalid:outline-ds-ring-error-default-default/20',
    FOCUS_RING_CLASS,
  ],
  {
    variants: {
      variant: SHARED_STYLES,
      tone: valuesOf(TONES),
      size: valuesOf(SIZES),
      layout: { text: 'justify-start', 'icon-only': 'justify-center gap-0' },
    },
    compoundVariants: [
      ...VARIANTS.flatMap((variant) =>
        TONES.map((tone) => ({ variant, tone, class: TONE_STYLES[variant][tone] })),
      ),
      ...SIZES.flatMap((size) =>
        LAYOUTS.map((layout) => ({ size, layout, class: BUTTON_SIZE_RECIPES[size][layout] })),
      ),
    ],
    defaultVariants: { variant: 'primary', tone: 'default', size: 'md', layout: 'text' },
  },
);

/** Variables for the classes of a button's content and of callers. */
export const BUTTON_STYLE_VARS = {
  '--button-primary-fill-default': 'var(--ds-accent-strong-default)',
  '--button-primary-fill-hover': 'var(--ds-accent-strong-hover)',
  '--button-primary-fill-disabled': 'var(--ds-accent-strong-disabled)',
  '--button-primary-text-default': 'var(--ds-ink-inverse)',
  '--button-primary-text-hover': 'var(--ds-ink-inverse)',
  '--button-primary-text-disabled': 'var(--ds-ink-muted-disabled)',
  '--button-secondary-fill-default': 'var(--ds-neutral-muted-default)',
  '--button-secondary-fill-hover': 'var(--ds-neutral-muted-hover)',
  '--button-secondary-fill-disabled': 'var(--ds-neutral-muted-disabled)',
  '--button-secondary-text-default': 'var(--ds-ink-default-default)',
  '--button-secondary-text-hover': 'var(--ds-ink-default-default)',
  '--button-secondary-text-disabled': 'var(--ds-ink-muted-disabled)',
  '--button-tertiary-fill-default': 'var(--ds-neutral-subtle-default)',
  '--button-tertiary-fill-hover': 'var(--ds-neutral-subtle-hover)',
  '--button-tertiary-fill-disabled': 'var(--ds-neutral-subtle-disabled)',
  '--button-tertiary-text-default': 'var(--ds-ink-default-default)',
  '--button-tertiary-text-hover': 'var(--ds-ink-default-default)',
  '--button-tertiary-text-disabled': 'var(--ds-ink-muted-disabled)',
  '--button-fill-success': 'var(--ds-success-solid-default)',
  '--button-fill-success-foreground': 'var(--ds-success-on-solid)',
  '--fill-fill-success-hover': 'var(--ds-bg-success-subtle-hover)',
  '--button-fill-error': 'var(--ds-error-solid-default)',
  '--button-fill-error-foreground': 'var(--ds-error-on-solid)',
  '--button-fill-information': 'var(--ds-information-solid-default)',
  '--button-fill-information-foreground': 'var(--ds-information-on-solid)',
  '--button-fill-warning': 'var(--ds-warning-solid-default)',
  '--button-fill-warning-foreground': 'var(--ds-warning-on-solid)',
} as const;
