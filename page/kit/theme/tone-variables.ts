import type { ThemeMode } from '#page/foundation/appearance/theme-choice.ts';
import { adjustForContrast, asOpaqueHex, readableColorOn } from './color-math.ts';
import { type CssVariables, NOTICE_TONES, STATUS_TONES, type TokenMap } from './token-rules.ts';

const READABLE = 4.5;
/** Where coloured texts stand, beside the faint surface of their own tone. */
const TEXT_SURFACES = ['bg.neutral.subtle.default', 'bg.neutral.default.default'];

/**
 * The colours of texts and solid surfaces with a meaning. The strong shade is deep in a light theme,
 * but nearly white in a dark one, where no tone could be told from another.
 */
export function buildToneVariables(tokens: TokenMap, mode: ThemeMode): CssVariables {
  const variables: CssVariables = {};
  for (const tone of [...NOTICE_TONES, ...STATUS_TONES]) {
    let text = asOpaqueHex(tokens[`text.${tone}.default.default`]);
    for (const key of [...TEXT_SURFACES, `bg.${tone}.subtle.default`]) {
      const surface = asOpaqueHex(tokens[key]);
      if (text && surface) text = adjustForContrast(text, surface, READABLE);
    }
    if (text) variables[`--ds-${tone}-text`] = text;
  }
  const emphasis = mode === 'dark' ? 'default' : 'strong';
  for (const tone of NOTICE_TONES) {
    for (const state of ['default', 'hover', 'disabled']) {
      const color = tokens[`bg.${tone}.${emphasis}.${state}`];
      if (color) variables[`--ds-${tone}-solid-${state}`] = color;
    }
    const surface = asOpaqueHex(tokens[`bg.${tone}.${emphasis}.default`]);
    if (surface) variables[`--ds-${tone}-on-solid`] = readableColorOn(surface, '#ffffff', READABLE);
  }
  return variables;
}
