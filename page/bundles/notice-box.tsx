/*
 * Draws a coloured box with an optional title above its children, taking the colours for the tone
 * from one table and adding the alert role for errors.
 */
import type { ReactNode } from 'react';
import { joinClassNames } from '#page/kit/components/class-names.ts';

const TONES = {
  neutral: 'bg-ds-neutral-default-default text-ds-ink-default-default',
  success: 'bg-ds-bg-success-subtle-default text-ds-success-text',
  warning: 'bg-ds-bg-warning-subtle-default text-ds-warning-text',
  error: 'bg-ds-bg-error-subtle-default text-ds-error-text',
};

interface NoticeBoxProps {
  /**
   * Derived from the table, so a tone added to TONES is accepted here without another edit.
   */
  tone: keyof typeof TONES;
  title?: string;
  children?: ReactNode;
}

/** Something that the user should not overlook. */
export function NoticeBox({ tone, title, children }: NoticeBoxProps) {
  return (
    <div
      role={tone === 'error' ? 'alert' : undefined}
      className={joinClassNames(
        'wrap-anywhere flex flex-col items-start gap-ds-8 rounded-card p-ds-12',
        TONES[tone],
      )}
    >
      {title && <p className="font-semibold">{title}</p>}
      {children}
    </div>
  );
}
