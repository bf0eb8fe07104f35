/** The semantic colour of a button, badge, tag or notice. */
export type Tone = 'neutral' | 'success' | 'error' | 'information' | 'warning';

/** How callers write it: their "default" is the neutral tone. */
export type StyleTone = Exclude<Tone, 'neutral'> | 'default';
export type ToneInput = Tone | StyleTone;

/** How strongly a tone is drawn. */
export type Emphasis = 'subtle' | 'muted' | 'default' | 'strong';
export type EmphasisInput = Emphasis | 'inverse';

/** The default emphasis. */
export const DEFAULT_EMPHASIS_BY_VARIANT: Readonly<Partial<Record<string, Emphasis>>> = {
  primary: 'default',
  secondary: 'subtle',
  outline: 'default',
  ghost: 'muted',
};

export function normalizeTone(tone?: ToneInput | '' | null): Tone {
  return !tone || tone === 'default' ? 'neutral' : tone;
}

export function toStyleTone(tone: ToneInput): StyleTone {
  return tone === 'neutral' ? 'default' : tone;
}

export function normalizeEmphasis(emphasis?: EmphasisInput | '' | null): Emphasis | undefined {
  if (!emphasis) return undefined;
  return emphasis === 'inverse' ? 'strong' : emphasis;
}

/** A faint primary is drawn as a secondary, and a strong secondary as a primary. */
export function drawnAs<Variant extends string>(
  variant: Variant,
  emphasis: Emphasis,
): Variant | 'primary' | 'secondary' {
  const isFaint = emphasis === 'subtle' || emphasis === 'muted';
  if (variant === 'primary' && isFaint) return 'secondary';
  if (variant === 'secondary' && emphasis === 'strong') return 'primary';
  return variant;
}
