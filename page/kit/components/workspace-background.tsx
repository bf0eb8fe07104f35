/*
 * Offers the patterns that can lie behind a workspace as a list of options, where the empty one
 * has no component. The components hand CSS properties to one shared layer, which fills its
 * nearest positioned ancestor and lets clicks through. The ruled variants all start from the same
 * horizontal lines, and a mask cuts these into dots or dashes.
 */
import type { ParseKeys } from 'i18next';
import type { ComponentType, CSSProperties } from 'react';
import type { WorkspaceBackground } from '#page/foundation/appearance/workspace-background.ts';

const LINE = 'var(--ds-hairline-subtle-default)';
const RULES = {
  backgroundImage: `linear-gradient(${LINE} 1px, transparent 1px)`,
  backgroundSize: '24px 24px',
};

/** Turns the lines into dots or dashes. */
function broken(piece: number, period: number): CSSProperties {
  // The mask repeats every `period` pixels along a line and lets the first `piece` of them
  // through: 2 and 6 leave dots of 2px with gaps of 4px, 8 and 14 leave dashes of 8px with gaps of
  // 6px.
  return {
    ...RULES,
    maskImage: `linear-gradient(90deg, #000 ${piece}px, transparent ${piece}px)`,
    maskSize: `${period}px 100%`,
  };
}

export const DotBackground = () => (
  <Pattern
    backgroundImage={`radial-gradient(circle at 12px 12px, var(--ds-hairline-default-default) 1px, transparent 1.5px)`}
    backgroundSize="24px 24px"
  />
);
/**
 * The one size holds for both gradients, which makes the cells squares of 24px.
 */
const GridBackground = () => (
  <Pattern
    backgroundImage={`${RULES.backgroundImage}, linear-gradient(90deg, ${LINE} 1px, transparent 1px)`}
    backgroundSize={RULES.backgroundSize}
  />
);
const RuledBackground = () => <Pattern {...RULES} />;
const DottedRuledBackground = () => <Pattern {...broken(2, 6)} />;
const DashedRuledBackground = () => <Pattern {...broken(8, 14)} />;

function Pattern(style: CSSProperties) {
  return <div aria-hidden className="pointer-events-none absolute inset-0" style={style} />;
}

interface BackgroundOption {
  id: WorkspaceBackground;
  labelKey: ParseKeys;
  /** Fills its positioned parent. */
  Pattern?: ComponentType;
}

export const WORKSPACE_BACKGROUNDS: BackgroundOption[] = [
  { id: 'empty', labelKey: 'layout.onboarding-setup-bg-none' },
  { id: 'dots', labelKey: 'layout.onboarding-setup-bg-dots', Pattern: DotBackground },
  { id: 'blocks', labelKey: 'layout.onboarding-setup-bg-blocks', Pattern: GridBackground },
  { id: 'ruled', labelKey: 'layout.onboarding-setup-bg-ruled', Pattern: RuledBackground },
  { id: 'dotted', labelKey: 'layout.onboarding-setup-bg-dotted', Pattern: DottedRuledBackground },
  { id: 'dashed', labelKey: 'layout.onboarding-setup-bg-dashed', Pattern: DashedRuledBackground },
];
