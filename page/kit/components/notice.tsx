/*
 * Draws a coloured box with an optional title above its content; the tone decides the colours and
 * whether the box is an alert.
 */
import type { ReactNode } from 'react';
import { joinClassNames } from './class-names.ts';

/**
 * The keys are also the tones a caller may pass, since NoticeProps takes its type from them, so a
 * new entry is accepted without further changes.
 */
const COLORS = {
  neutral: 'bg-ds-neutral-default-default text-ds-ink-default-default',
  success: 'bg-ds-bg-success-subtle-default text-ds-success-text',
  warning: 'bg-ds-bg-warning-subtle-default text-ds-warning-text',
  error: 'bg-ds-bg-error-subtle-default text-ds-error-text',
};

interface NoticeProps {
  tone?: keyof typeof COLORS;
  title?: string;
  children?: ReactNode;
}

/** A box with important information. Errors are announced to screen readers. */
export function Notice({ tone = 'neutral', title, children }: NoticeProps) {
  return (
    <div
      role={tone === 'error' ? 'alert' : undefined}
      className={joinClassNames(
        'flex flex-col items-start gap-ds-8 rounded-card px-ds-16 py-ds-12 text-ds-text-base wrap-anywhere',
        COLORS[tone],
      )}
    >
      {title && <p className="font-semibold">{title}</p>}
      {children}
    </div>
  );
}
