/*
 * Measures a compiled theme and lists where its colours are too close together. It compares ink
 * with background, then the brand surface at rest with its hover and selected colours, then text
 * with the surface beneath it. The text colours are read from `surfaceVariables`, which must
 * therefore be built from the same tokens. A problem doesn't end the run, so one theme can yield
 * several issues.
 */
import type { ThemeMode, ThemeSeed } from '#page/foundation/appearance/theme-choice.ts';
import { asOpaqueHex, contrastRatio, deltaEOK } from './color-math.ts';
import { SURFACE_EMPHASES } from './surface-variables.ts';
import type { CssVariables, TokenMap } from './token-rules.ts';

export interface SeedAdmissionIssue {
  themeId: string;
  mode: ThemeMode;
  code:
    | 'mode-not-established'
    | 'hover-collapse'
    | 'selected-collapse'
    | 'missing-foreground-pair'
    | 'foreground-contrast';
  message: string;
}

const MIN_INK_CONTRAST = 3;
/**
 * Equal to the default minimum in `buildSurfaceVariables`; keep the two in step.
 */
const MIN_TEXT_CONTRAST = 4.5;
const MIN_HOVER_DISTANCE = 0.06;
/**
 * Selection must stand out more than hover: a distance of 0.07 is enough for hover but is reported
 * here.
 */
const MIN_SELECTED_DISTANCE = 0.08;

/** Lists the problems of a theme with these colours. They don't prevent its use. */
export function checkSeedAdmission(
  themeId: string,
  mode: ThemeMode,
  { accent, background, ink }: ThemeSeed,
  tokens: TokenMap,
  surfaceVariables: CssVariables,
): SeedAdmissionIssue[] {
  const issues: SeedAdmissionIssue[] = [];
  const report = (code: SeedAdmissionIssue['code'], message: string) =>
    issues.push({ themeId, mode, code, message });

  const inkContrast = contrastRatio(ink, background);
  if (inkContrast < MIN_INK_CONTRAST) {
    report(
      'mode-not-established',
      `${mode} background ${background} and Ink ${ink} contrast ${inkContrast.toFixed(2)} is below ${MIN_INK_CONTRAST}:1.`,
    );
  }

  const atRest = asOpaqueHex(tokens['bg.brand.default.default']);
  for (const [state, least] of [
    ['hover', MIN_HOVER_DISTANCE],
    ['selected', MIN_SELECTED_DISTANCE],
  ] as const) {
    const changed = asOpaqueHex(tokens[`bg.brand.default.${state}`]);
    // Without two opaque colours there is no distance to measure, so the state is passed over and
    // nothing is reported.
    if (!atRest || !changed) continue;
    const distance = deltaEOK(atRest, changed);
    if (distance >= least) continue;
    report(
      `${state}-collapse`,
      `Accent default→${state} ΔEOK ${distance.toFixed(3)} is below ${least} (seed ${accent}).`,
    );
  }

  for (const [group, tone] of [
    ['accent', 'brand'],
    ['neutral', 'neutral'],
  ]) {
    for (const emphasis of SURFACE_EMPHASES) {
      const foreground = asOpaqueHex(surfaceVariables[`--ds-${group}-on-${emphasis}`]);
      const surface = asOpaqueHex(tokens[`bg.${tone}.${emphasis}.default`]);
      // Here, unlike in the hover check, a missing colour is itself an issue, since text on that
      // surface would have no colour chosen for it.
      if (!foreground || !surface) {
        report(
          'missing-foreground-pair',
          `No conforming foreground pair for ${group} ${emphasis}.`,
        );
        continue;
      }
      const ratio = contrastRatio(foreground, surface);
      if (ratio >= MIN_TEXT_CONTRAST) continue;
      report(
        'foreground-contrast',
        `${group} on-${emphasis} contrast ${ratio.toFixed(2)} is below ${MIN_TEXT_CONTRAST}:1.`,
      );
    }
  }
  return issues;
}
