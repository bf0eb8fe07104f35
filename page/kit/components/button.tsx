import { Slot } from 'radix-ui';
import type { ComponentProps, MouseEvent } from 'react';
import { BUTTON_STYLE_VARS, BUTTON_VARIANTS, type ButtonLayout } from './button-styles.ts';
import { type ButtonVariant, resolveButtonVariant } from './button-variant.ts';
import { joinClassNames, mergeStyleVars } from './class-names.ts';
import type { EmphasisInput, ToneInput } from './tones.ts';

const TEXT_WEIGHTS = {
  normal: 'font-normal!',
  medium: 'font-medium!',
  semibold: 'font-semibold!',
  bold: 'font-bold!',
};
const BUSY_ATTRIBUTES = {
  'aria-disabled': true,
  'aria-busy': true,
  // It may submit a form.
  onClick: (event: MouseEvent) => event.preventDefault(),
};
const RADII = { lg: 'rounded-[8px]!', full: 'rounded-full!' };

/** For a text that may need several lines, such as an answer to choose. */
export const SENTENCE_BUTTON_CLASS =
  'h-auto! max-w-full shrink whitespace-normal py-[3px]! text-start wrap-anywhere';

/** For what is around new buttons. A click that was meant for what stood there just before must press none of them. */
export const LATE_CLICKS_CLASS =
  'starting:pointer-events-none transition-[pointer-events] delay-500 duration-0 [transition-behavior:allow-discrete]';

export interface ButtonProps extends ComponentProps<'button'> {
  variant?: ButtonVariant;
  tone?: ToneInput;
  /** Default: the variant's. */
  emphasis?: EmphasisInput;
  size?: 'xxs' | 'xs' | 'sm' | 'md' | 'lg' | 'xl' | 'icon';
  buttonContent?: ButtonLayout;
  textWeight?: keyof typeof TEXT_WEIGHTS;
  buttonRadius?: keyof typeof RADII;
  /** Renders the only child, such as a link, as the button. */
  asChild?: boolean;
  /** While its action runs: it can't be pressed again, but keeps the focus, unlike a disabled one. */
  isBusy?: boolean;
}

export function Button({
  variant,
  tone,
  emphasis,
  size = 'md',
  buttonContent,
  textWeight,
  buttonRadius,
  asChild = false,
  isBusy = false,
  className,
  style,
  ...attributes
}: ButtonProps) {
  const resolved = resolveButtonVariant(variant, tone, emphasis);
  const Element = asChild ? Slot.Root : 'button';
  return (
    <Element
      {...attributes}
      {...(isBusy && BUSY_ATTRIBUTES)}
      data-slot="button"
      data-variant={resolved.variant}
      data-tone={resolved.tone}
      data-emphasis={resolved.emphasis}
      className={joinClassNames(
        BUTTON_VARIANTS({
          variant: resolved.styleVariant,
          tone: resolved.styleTone,
          size: size === 'icon' || size === 'xxs' ? 'xs' : size,
          layout: buttonContent ?? (size === 'icon' ? 'icon-only' : 'text'),
        }),
        textWeight && TEXT_WEIGHTS[textWeight],
        buttonRadius && RADII[buttonRadius],
        isBusy && 'cursor-default opacity-70 active:scale-100',
        className,
      )}
      style={mergeStyleVars(BUTTON_STYLE_VARS, style)}
    />
  );
}
