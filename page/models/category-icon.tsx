/*
 * Draws a decorative icon for a model's category; it is hidden from screen readers, so the
 * category must also be named in text.
 */
import { KeyRound, Server } from 'lucide-react';
import { ApplicationMark } from '#page/kit/components/application-mark.tsx';

export type ModelCategory = 'cloud' | 'custom' | 'local';

export function CategoryIcon({ category }: { category: ModelCategory }) {
  if (category === 'custom') return <KeyRound aria-hidden className="size-icon-md shrink-0" />;
  if (category === 'local') return <Server aria-hidden className="size-icon-md shrink-0" />;
  // Reached by 'cloud', and by any category added without its own branch.
  return (
    <span aria-hidden className="flex shrink-0">
      <ApplicationMark className="size-icon-md" />
    </span>
  );
}
