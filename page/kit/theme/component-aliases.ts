import type { DesignTokenDocument } from './token-document.ts';

type AliasValue = string | { light: string; dark: string };

/** The variables of each group by what they stand for. */
const ALIASES: Record<string, [value: AliasValue, ...variables: string[]][]> = {
  text: [
    ['{text.neutral.default.default}', '--text-heading', '--text-body', '--text-primary'],
    ['{text.neutral.default.default}', '--text-action'],
    ['{text.neutral.muted.default}', '--text-label', '--text-secondary'],
    ['{text.neutral.subtle.default}', '--text-tertiary'],
    ['{text.neutral.default.hover}', '--text-action-hover'],
    ['{text.neutral.muted.disabled}', '--text-disabled', '--text-on-disabled'],
    ['{text.status-splitting.strong.default}', '--text-information'],
    ['{text.status-completed.strong.default}', '--text-success'],
    ['{text.status-pending.strong.default}', '--text-warning'],
    ['{text.brand.inverse.default}', '--text-on-action', '--text-on-hover'],
  ],
  border: [
    ['{border.neutral.strong.default}', '--border-primary'],
    ['{border.neutral.default.default}', '--border-secondary'],
    ['{border.neutral.subtle.default}', '--border-tertiary'],
    ['{border.brand.default.focus}', '--border-focus'],
    ['{border.status-splitting.default.default}', '--border-information'],
    ['{border.status-completed.default.default}', '--border-success'],
    ['{border.status-pending.default.default}', '--border-warning'],
    ['{border.neutral.subtle.disabled}', '--border-disabled'],
  ],
  icon: [
    ['{icon.neutral.default.default}', '--icon-primary', '--icon-action'],
    ['{icon.neutral.muted.default}', '--icon-secondary'],
    ['{icon.neutral.default.hover}', '--icon-action-hover'],
    ['{icon.neutral.muted.disabled}', '--icon-disabled'],
    ['{icon.status-splitting.default.default}', '--icon-information'],
    ['{icon.status-completed.default.default}', '--icon-success'],
    ['{icon.status-pending.default.default}', '--icon-warning'],
  ],
  app: [
    ['{bg.neutral.subtle.default}', '--bg-page', '--mask-default'],
    ['{bg.neutral.strong.default}', '--fill-default'],
    ['{bg.neutral.inverse.default}', '--code-bg', '--mask-dark'],
    ['{text.neutral.inverse.default}', '--code-foreground'],
    ['{bg.neutral.inverse.hover}', '--code-surface'],
    [{ light: '#0000004d', dark: '#ffffff4d' }, '--dialog-overlay-scrim'],
  ],
  terminal: [['#000000', '--terminal-viewport-surface']],
  compat: [
    ['{text.single-agent.default.default}', '--text-session-single-agent'],
    ['{text.workforce.default.default}', '--text-session-workforce'],
    ['{bg.brand.default.default}', '--fill-fill-primary'],
    ['{bg.brand.default.hover}', '--fill-fill-primary-hover'],
    ['{bg.brand.default.active}', '--fill-fill-primary-active'],
    [
      '{bg.neutral.muted.disabled}',
      '--fill-fill-primary-disabled',
      '--fill-fill-tertiary-disabled',
      '--fill-fill-secondary-disabled',
    ],
    ['{bg.neutral.subtle.default}', '--fill-fill-tertiary', '--bg-page-default', '--background'],
    ['{bg.neutral.subtle.hover}', '--fill-fill-tertiary-hover', '--fill-fill-transparent-hover'],
    ['{bg.neutral.subtle.active}', '--fill-fill-tertiary-active', '--fill-fill-transparent-active'],
    ['transparent', '--fill-fill-transparent', '--fill-fill-transparent-disabled'],
    ['{bg.neutral.default.default}', '--fill-fill-secondary'],
    ['{bg.neutral.default.hover}', '--fill-fill-secondary-hover'],
    ['{bg.neutral.default.active}', '--fill-fill-secondary-active'],
    ['{bg.status-completed.default.default}', '--fill-fill-success'],
    ['{bg.status-completed.subtle.hover}', '--fill-fill-success-hover'],
    ['{bg.status-completed.subtle.active}', '--fill-fill-success-active'],
    ['{bg.status-completed.subtle.default}', '--fill-fill-success-disable'],
    ['{bg.status-pending.default.default}', '--fill-fill-warning'],
    ['{bg.status-splitting.default.default}', '--fill-fill-information'],
    ['{bg.browser.subtle.default}', '--fill-browser'],
    ['{bg.document.subtle.default}', '--fill-document'],
    ['{bg.single-agent.subtle.default}', '--fill-socialmedia'],
    ['{bg.information.subtle.default}', '--fill-multimodal'],
    ['{bg.workforce.subtle.default}', '--fill-developer'],
    ['{text.brand.inverse.default}', '--icon-on-action', '--icon-on-hover'],
    ['{text.neutral.muted.disabled}', '--icon-on-disabled'],
  ],
};

/** Groups whose name is the first word of their variables, and left out in their entries. */
const PREFIXED_GROUPS = new Set(['text', 'border', 'icon', 'terminal']);

/** Variables named for a part of a component, as references to the tokens of the grid. */
export const COMPONENT_ALIAS_TOKENS: DesignTokenDocument = Object.fromEntries(
  Object.entries(ALIASES).map(([group, entries]) => [
    group,
    Object.fromEntries(
      entries.flatMap(([value, ...variables]) =>
        variables.map((variable) => [
          entryName(group, variable),
          { $type: 'color', $value: value, $extensions: { cssVar: variable } },
        ]),
      ),
    ),
  ]),
);

function entryName(group: string, variable: string): string {
  if (variable === '--bg-page') return 'background';
  const name = variable.slice(2);
  return PREFIXED_GROUPS.has(group) ? name.slice(group.length + 1) : name;
}
