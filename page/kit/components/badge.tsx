/*
 * Draws a pill whose look follows from a variant, a tone and an emphasis. The resolver completes
 * what the caller asked for and separates the variant to draw with from the one to report. The
 * component then joins the shape classes of the drawn variant with the colour classes for that
 * variant and tone, and puts the reported values into data attributes.
 */
import { cva } from 'class-variance-authority';
import type { ComponentProps } from 'react';
import { FOCUS_RING_CLASS, joinClassNames } from './class-names.ts';
import {
  DEFAULT_EMPHASIS_BY_VARIANT,
  drawnAs,
  type Emphasis,
  type EmphasisInput,
  normalizeEmphasis,
  normalizeTone,
  type Tone,
  type ToneInput,
} from './tones.ts';

type BadgeStyleVariant = 'primary' | 'secondary' | 'outline' | 'ghost';
/**
 * The two added names have no styles of their own: the resolver turns both into `primary`.
 */
export type BadgeVariant = BadgeStyleVariant | 'default' | 'destructive';

/**
 * Holds only what doesn't depend on the tone; the classes that do are in `TONE_STYLES`.
 */
const BADGE_VARIANTS = cva(
  [
    'inline-flex items-center rounded-full border font-semibold text-ds-text-meta transition-colors',
    FOCUS_RING_CLASS,
  ],
  {
    variants: {
      variant: {
        primary: 'border-transparent',
        secondary: 'border-transparent',
        outline: 'bg-transparent',
        ghost: 'border-transparent bg-transparent',
      },
      size: { xs: 'gap-0.5 px-1 py-0', default: 'px-2 py-1', sm: 'gap-1 px-2 py-1' },
    },
  },
);

/**
 * The type demands an entry for each pair of variant and tone, so the lookup in `Badge` needs no
 * fallback.
 */
const TONE_STYLES: Record<BadgeStyleVariant, Record<Tone, string>> = {
  primary: {
    neutral: 'bg-ds-accent-default-default text-ds-accent-on-default',
    success: 'bg-ds-bg-success-default-default text-ds-success-on-default',
    error: 'bg-ds-bg-error-default-default text-ds-error-on-default',
    information: 'bg-ds-bg-information-default-default text-ds-information-on-default',
    warning: 'bg-ds-bg-warning-default-default text-ds-warning-on-default',
  },
  secondary: {
    neutral: 'bg-ds-neutral-subtle-default text-ds-ink-default-default',
    success: 'bg-ds-bg-success-subtle-default text-ds-success-text',
    error: 'bg-ds-bg-error-subtle-default text-ds-error-text',
    information: 'bg-ds-bg-information-subtle-default text-ds-information-text',
    warning: 'bg-ds-bg-warning-subtle-default text-ds-warning-text',
  },
  outline: {
    neutral: 'border-ds-hairline-default-default text-ds-ink-default-default',
    success: 'border-ds-border-success-default-default text-ds-success-text',
    error: 'border-ds-border-error-default-default text-ds-error-text',
    information: 'border-ds-border-information-default-default text-ds-information-text',
    warning: 'border-ds-border-warning-default-default text-ds-warning-text',
  },
  ghost: {
    neutral: 'text-ds-ink-default-default',
    success: 'text-ds-success-text',
    error: 'text-ds-error-text',
    information: 'text-ds-information-text',
    warning: 'text-ds-warning-text',
  },
};

interface ResolvedBadge {
  /**
   * The variant whose classes are used; `drawnAs` derives it from the asked one and the emphasis.
   */
  styleVariant: BadgeStyleVariant;
  /**
   * Goes into `data-variant`: the asked variant, or `primary` for `default` and `destructive`.
   */
  publicVariant: BadgeStyleVariant;
  tone: Tone;
  emphasis: Emphasis;
}

export function resolveBadgeVariant(
  asked: BadgeVariant = 'primary',
  askedTone?: ToneInput,
  askedEmphasis?: EmphasisInput,
): ResolvedBadge {
  const emphasis = normalizeEmphasis(askedEmphasis);
  if (asked === 'default' || asked === 'destructive') {
    // A tone from the caller wins over the implied one: `destructive` alone asks for `error`, but
    // together with `warning` it asks for `warning`. The emphasis is only reported here, as the
    // style is `primary` in any case.
    return {
      styleVariant: 'primary',
      publicVariant: 'primary',
      tone: normalizeTone(askedTone || (asked === 'destructive' ? 'error' : undefined)),
      emphasis: emphasis ?? 'default',
    };
  }
  // The caller's emphasis comes first, then the usual one of the variant, then `default`.
  const drawn = emphasis ?? DEFAULT_EMPHASIS_BY_VARIANT[asked] ?? 'default';
  return {
    styleVariant: drawnAs(asked, drawn),
    publicVariant: asked,
    tone: normalizeTone(askedTone),
    emphasis: drawn,
  };
}

export interface BadgeProps extends ComponentProps<'div'> {
  variant?: BadgeVariant;
  tone?: ToneInput;
  emphasis?: EmphasisInput;
  size?: 'xs' | 'default' | 'sm';
}

/** A small pill for a state or a count. */
export function Badge({
  variant,
  tone: askedTone,
  emphasis: askedEmphasis,
  size = 'default',
  className,
  ...attributes
}: BadgeProps) {
  const { styleVariant, publicVariant, tone, emphasis } = resolveBadgeVariant(
    variant,
    askedTone,
    askedEmphasis,
  );
  // The data attributes follow the spread, so a caller can't replace them. The default size is
  // left out of `data-size`, and the caller's classes are joined last.
  return (
    <div
      {...attributes}
      data-variant={publicVariant}
      data-tone={tone}
      data-emphasis={emphasis}
      data-size={size === 'default' ? undefined : size}
      className={joinClassNames(
        BADGE_VARIANTS({ variant: styleVariant, size }),
        TONE_STYLES[styleVariant][tone],
        className,
      )}
    />
  );
}
