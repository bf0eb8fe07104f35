/*
 * Settles how a button looks from what its caller asked for. Special and older variant names first
 * become a current variant with a tone or emphasis; the emphasis may then change which variant is
 * drawn, while the requested one is kept beside it.
 */
import type { ButtonStyleVariant } from './button-styles.ts';
import {
  DEFAULT_EMPHASIS_BY_VARIANT,
  drawnAs,
  type Emphasis,
  type EmphasisInput,
  normalizeEmphasis,
  normalizeTone,
  type StyleTone,
  type Tone,
  type ToneInput,
  toStyleTone,
} from './tones.ts';

/** Older names for the tones of the primary button. */
const LEGACY_BUTTON_VARIANTS = {
  success: 'success',
  warning: 'warning',
  caution: 'error',
  information: 'information',
} as const;

type LegacyVariant = keyof typeof LEGACY_BUTTON_VARIANTS;
export type ButtonVariant = ButtonStyleVariant | 'inverse' | LegacyVariant;

export interface ResolvedButton {
  /** The requested variant under its current name. */
  variant: ButtonStyleVariant;
  /** The variant that is actually drawn. */
  styleVariant: ButtonStyleVariant;
  tone: Tone;
  styleTone: StyleTone;
  emphasis: Emphasis;
}

export function resolveButtonVariant(
  asked: ButtonVariant = 'primary',
  askedTone?: ToneInput,
  askedEmphasis?: EmphasisInput,
): ResolvedButton {
  const resolve = (variant: ButtonStyleVariant, tone: Tone, emphasis: Emphasis) => ({
    variant,
    styleVariant: drawnAs(variant, emphasis),
    tone,
    styleTone: toStyleTone(tone),
    emphasis,
  });
  // Keeps the asked tone but ignores the asked emphasis: 'inverse' with 'subtle' is still strong.
  if (asked === 'inverse') return resolve('primary', normalizeTone(askedTone), 'strong');

  const emphasis = normalizeEmphasis(askedEmphasis);
  if (isLegacy(asked)) {
    // An asked tone wins over the one in the name: 'caution' alone gives error, but 'warning' with
    // 'success' gives success.
    const tone = normalizeTone(askedTone || LEGACY_BUTTON_VARIANTS[asked]);
    return resolve('primary', tone, emphasis ?? 'default');
  }
  // 'ghost' without an emphasis becomes muted here, through its variant's default.
  return resolve(
    asked,
    normalizeTone(askedTone),
    emphasis ?? DEFAULT_EMPHASIS_BY_VARIANT[asked] ?? 'default',
  );
}

function isLegacy(variant: ButtonVariant): variant is LegacyVariant {
  return Object.hasOwn(LEGACY_BUTTON_VARIANTS, variant);
}
