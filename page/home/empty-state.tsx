/*
 * Draws a dashed box with a title for a list that has nothing to show, with an optional icon above
 * and an optional button below. It has the role "status", so assistive technology can announce it.
 */
import type { LucideIcon } from 'lucide-react';
import { Button } from '#page/kit/components/button.tsx';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';

interface EmptyStateProps {
  icon?: LucideIcon;
  title: string;
  /**
   * The button needs both this and `onAction`; with just one of them it is left out.
   */
  actionLabel?: string;
  onAction?: () => void;
}

export function EmptyState({ icon, title, actionLabel, onAction }: EmptyStateProps) {
  return (
    <div
      role="status"
      className="flex w-full flex-col items-center justify-center gap-ds-12 rounded-card border border-ds-hairline-subtle-default border-dashed px-ds-16 py-12"
    >
      {icon && <IconGlyph icon={icon} recipe="detailed" className="text-ds-ink-muted-default" />}
      <p className="text-center font-semibold text-ds-text-body-large">{title}</p>
      {actionLabel && onAction && (
        <Button variant="secondary" size="sm" buttonRadius="full" onClick={onAction}>
          {actionLabel}
        </Button>
      )}
    </div>
  );
}
