/*
 * Draws a centred message from a title and an optional icon, hint and button; it keeps no state
 * and leaves the action to its caller.
 */
import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button } from './button.tsx';
import { IconGlyph } from './icon-glyph.tsx';

interface EmptyStateProps {
  icon?: LucideIcon;
  title: string;
  hint?: ReactNode;
  /**
   * The button appears only if both this label and onAction are given; one without the other shows
   * nothing.
   */
  actionLabel?: string;
  onAction?: () => void;
}

/** Stands in place of a list that has nothing to show. */
export function EmptyState({ icon, title, hint, actionLabel, onAction }: EmptyStateProps) {
  // The status role makes this a live region, which lets screen readers announce it politely
  // without moving the focus.
  return (
    <div
      role="status"
      className="flex w-full flex-col items-center justify-center gap-ds-6 px-ds-16 py-12 text-center text-ds-text-base"
    >
      {icon && (
        <IconGlyph icon={icon} recipe="detailed" className="mb-ds-6 text-ds-ink-muted-default" />
      )}
      <p className="font-semibold text-ds-ink-default-default">{title}</p>
      {hint && <div className="max-w-md text-balance text-ds-ink-muted-default">{hint}</div>}
      {actionLabel && onAction && (
        <Button
          variant="secondary"
          size="sm"
          buttonRadius="full"
          className="mt-ds-8"
          onClick={onAction}
        >
          {actionLabel}
        </Button>
      )}
    </div>
  );
}
