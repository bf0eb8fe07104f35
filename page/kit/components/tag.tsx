/*
 * Draws a pill whose classes are looked up by tone, variant and emphasis. What the caller asks for
 * first passes through resolveTagAppearance, which turns aliases, empty strings and omissions into
 * keys of the tables, so the lookup in Tag has no fallback of its own. The tables are built once,
 * when the module loads: the neutral one is written out, and the coloured ones come from a shared
 * template. The resolved values also go onto the element as data attributes.
 */
import { Slot } from 'radix-ui';
import type { ComponentProps, ReactNode } from 'react';
import { joinClassNames, mergeStyleVars } from './class-names.ts';
import { TAG_STYLE_VARS } from './tag-style.ts';
import {
  DEFAULT_EMPHASIS_BY_VARIANT,
  type Emphasis,
  type EmphasisInput,
  normalizeEmphasis,
  normalizeTone,
  type Tone,
  type ToneInput,
} from './tones.ts';

export type TagVariant = 'primary' | 'secondary' | 'outline' | 'ghost';
/**
 * Adds two names to the shared tones: info stands for information, and caution for error, not for
 * warning.
 */
export type TagTone = ToneInput | 'info' | 'caution';

/**
 * Both levels are full records, so a new variant or emphasis fails type checking until each table
 * has a class string for it.
 */
type Looks = Record<TagVariant, Record<Emphasis, string>>;

/**
 * Without a colour, outline and ghost draw subtle and muted alike, and primary strong is the one
 * entry that takes the accent colour.
 */
const NEUTRAL_LOOKS: Looks = {
  primary: {
    subtle: 'border-transparent bg-ds-neutral-subtle-default text-ds-ink-default-default',
    muted: 'border-transparent bg-ds-neutral-subtle-default text-ds-ink-muted-default',
    default: 'border-transparent bg-ds-neutral-default-default text-ds-ink-default-default',
    strong: 'border-transparent bg-ds-accent-default-default text-ds-accent-on-default',
  },
  secondary: {
    subtle:
      'border-ds-hairline-muted-default bg-ds-neutral-subtle-default text-ds-ink-muted-default',
    muted: 'border-transparent bg-ds-neutral-default-default text-ds-ink-muted-default',
    default:
      'border-ds-hairline-default-default bg-ds-neutral-subtle-default text-ds-ink-default-default',
    strong:
      'border-ds-hairline-strong-default bg-ds-neutral-default-default text-ds-ink-default-default',
  },
  outline: {
    subtle: 'border-ds-hairline-muted-default text-ds-ink-muted-default',
    muted: 'border-ds-hairline-muted-default text-ds-ink-muted-default',
    default: 'border-ds-hairline-strong-default text-ds-ink-default-default',
    strong: 'border-ds-hairline-strong-default text-ds-ink-default-default font-semibold',
  },
  ghost: {
    subtle: 'border-transparent text-ds-ink-muted-default',
    muted: 'border-transparent text-ds-ink-muted-default',
    default: 'border-transparent text-ds-ink-default-default',
    strong: 'border-transparent text-ds-ink-default-default font-semibold',
  },
};

/**
 * The class names are written out whole, because Tailwind finds classes by scanning the source
 * text and would miss names put together from a tone at run time.
 */
const TONE_COLORS = {
  success: {
    statusText: 'text-ds-status-completed-text',
    text: 'text-ds-success-text',
    faintFill: 'bg-ds-bg-success-subtle-default',
    solid: 'bg-ds-success-solid-default text-ds-success-on-solid',
    faintBorder: 'border-ds-border-success-muted-default',
    border: 'border-ds-border-success-default-default',
    strongBorder: 'border-ds-border-success-strong-default',
  },
  error: {
    statusText: 'text-ds-status-error-text',
    text: 'text-ds-error-text',
    faintFill: 'bg-ds-bg-error-subtle-default',
    solid: 'bg-ds-error-solid-default text-ds-error-on-solid',
    faintBorder: 'border-ds-border-error-muted-default',
    border: 'border-ds-border-error-default-default',
    strongBorder: 'border-ds-border-error-strong-default',
  },
  information: {
    statusText: 'text-ds-status-splitting-text',
    text: 'text-ds-information-text',
    faintFill: 'bg-ds-bg-information-subtle-default',
    solid: 'bg-ds-information-solid-default text-ds-information-on-solid',
    faintBorder: 'border-ds-border-information-muted-default',
    border: 'border-ds-border-information-default-default',
    strongBorder: 'border-ds-border-information-strong-default',
  },
  warning: {
    statusText: 'text-ds-status-pending-text',
    text: 'text-ds-warning-text',
    faintFill: 'bg-ds-bg-warning-subtle-default',
    solid: 'bg-ds-warning-solid-default text-ds-warning-on-solid',
    faintBorder: 'border-ds-border-warning-muted-default',
    border: 'border-ds-border-warning-default-default',
    strongBorder: 'border-ds-border-warning-strong-default',
  },
} as const;

/**
 * The union of the four entries: toneLooks takes any of them, and a part that one tone lacks
 * becomes a type error there.
 */
type ToneColors = (typeof TONE_COLORS)[keyof typeof TONE_COLORS];

/**
 * Fills one tone's classes into the template. For success, outline strong becomes the strong
 * success border, the success text and font-semibold. statusText goes into the subtle looks alone;
 * muted primary and secondary keep the tone's text but stand on a neutral fill.
 */
function toneLooks(colors: ToneColors): Looks {
  const { statusText, text, faintFill, solid, faintBorder, border, strongBorder } = colors;
  return {
    primary: {
      subtle: `border-transparent ${faintFill} ${statusText}`,
      muted: `border-transparent bg-ds-neutral-subtle-default ${text}`,
      default: `border-transparent ${faintFill} ${text}`,
      strong: `border-transparent ${solid}`,
    },
    secondary: {
      subtle: `${faintBorder} ${faintFill} ${statusText}`,
      muted: `border-transparent bg-ds-neutral-subtle-default ${text}`,
      default: `${border} ${faintFill} ${text}`,
      strong: `${border} ${solid}`,
    },
    outline: {
      subtle: `${faintBorder} ${statusText}`,
      muted: `border-ds-hairline-default-default ${text}`,
      default: `${border} ${text}`,
      strong: `${strongBorder} ${text} font-semibold`,
    },
    ghost: {
      subtle: `border-transparent ${statusText}`,
      muted: `border-transparent ${text} opacity-80`,
      default: `border-transparent ${text}`,
      strong: `border-transparent ${text} font-semibold`,
    },
  };
}

/**
 * Keyed by the normalized tone, so names such as info, caution or default have no entry here and
 * must be resolved before the lookup.
 */
const TAG_VARIANT_STYLES: Record<Tone, Looks> = {
  neutral: NEUTRAL_LOOKS,
  success: toneLooks(TONE_COLORS.success),
  error: toneLooks(TONE_COLORS.error),
  information: toneLooks(TONE_COLORS.information),
  warning: toneLooks(TONE_COLORS.warning),
};

/**
 * An icon gets its size from here unless its own class contains "size-", so a caller can still
 * give a single icon another size.
 */
const TAG_SIZE_CLASSES = {
  xxs: 'gap-0.5 px-1.5 font-medium [&_svg:not([class*=size-])]:size-icon-xs',
  xs: 'gap-1 px-2 font-medium [&_svg:not([class*=size-])]:size-icon-xs',
  sm: 'gap-1 px-2 py-0.5 font-medium [&_svg:not([class*=size-])]:size-icon-md',
  md: 'gap-1.5 px-2.5 py-1 font-medium [&_svg:not([class*=size-])]:size-icon-md',
  lg: 'gap-2 px-3 py-1.5 font-semibold [&_svg:not([class*=size-])]:size-icon-md',
};

/**
 * The variant is settled first, because a missing emphasis depends on it: "secondary" with tone
 * "default" gives neutral and subtle, while no arguments at all give primary, neutral and default.
 * An empty tone or emphasis counts as not given; for the variant, only undefined does.
 */
export function resolveTagAppearance(
  variant: TagVariant = 'primary',
  askedTone?: TagTone | '',
  askedEmphasis?: EmphasisInput | '',
): { variant: TagVariant; tone: Tone; emphasis: Emphasis } {
  return {
    variant,
    tone: normalizeTone(toneOfAlias(askedTone)),
    emphasis: normalizeEmphasis(askedEmphasis) ?? DEFAULT_EMPHASIS_BY_VARIANT[variant] ?? 'default',
  };
}

/**
 * Must run before normalizeTone, which passes names it doesn't handle through unchanged: an
 * untranslated caution would find no entry in TAG_VARIANT_STYLES, and the lookup by variant would
 * throw.
 */
function toneOfAlias(tone: TagTone | '' | undefined): ToneInput | '' | undefined {
  if (tone === 'info') return 'information';
  return tone === 'caution' ? 'error' : tone;
}

export interface TagProps extends ComponentProps<'div'> {
  variant?: TagVariant;
  tone?: TagTone;
  /** Default: the variant's. */
  emphasis?: EmphasisInput;
  /**
   * Follows the keys of TAG_SIZE_CLASSES, so a size added there is accepted here as well.
   */
  size?: keyof typeof TAG_SIZE_CLASSES;
  icon?: ReactNode;
  text?: ReactNode;
  /** Renders the only child as the tag; it has no icon or text of its own then. */
  asChild?: boolean;
}

/** A pill for a label, a state or a count. */
export function Tag({
  variant: askedVariant,
  tone: askedTone,
  emphasis: askedEmphasis,
  size = 'sm',
  icon,
  text,
  asChild = false,
  children,
  className,
  style,
  ...attributes
}: TagProps) {
  // The asked values go in without defaults of their own, which keeps the defaults in
  // resolveTagAppearance alone.
  const { variant, tone, emphasis } = resolveTagAppearance(askedVariant, askedTone, askedEmphasis);
  // Slot.Root adds no element: it merges the classes, style and data attributes into its child, so
  // a link stays a link and only looks like a tag.
  const Element = asChild ? Slot.Root : 'div';
  // The caller's attributes are spread first, so they can't replace the data attributes, which
  // tell the resolved values and not the asked ones: tone "info" shows up as "information".
  return (
    <Element
      {...attributes}
      data-variant={variant}
      data-tone={tone}
      data-emphasis={emphasis}
      className={joinClassNames(
        'inline-flex items-center justify-start rounded-full border border-solid text-ds-text-meta leading-relaxed transition-colors duration-150',
        TAG_SIZE_CLASSES[size],
        TAG_VARIANT_STYLES[tone][variant][emphasis],
        className,
      )}
      style={mergeStyleVars(TAG_STYLE_VARS, style)}
    >
      {asChild ? (
        children
      ) : (
        <>
          {icon && <span className="inline-flex shrink-0">{icon}</span>}
          {text && <span className="min-w-0 truncate">{text}</span>}
          {children}
        </>
      )}
    </Element>
  );
}
