/** The colours of tags in the settings, by meaning. */
export const TAG_STYLE_VARS = {
  '--tag-fill-info': 'var(--ds-bg-information-subtle-default)',
  '--tag-foreground-info': 'var(--ds-information-text)',
  '--tag-fill-success': 'var(--ds-bg-success-subtle-default)',
  '--tag-foreground-success': 'var(--ds-success-text)',
  '--tag-fill-warning': 'var(--ds-bg-warning-subtle-default)',
  '--tag-foreground-warning': 'var(--ds-warning-text)',
  '--tag-fill-default': 'var(--ds-neutral-default-default)',
  '--tag-foreground-default': 'var(--ds-ink-default-default)',
} as const;
