/*
 * Draws a Lucide icon in one of a few fixed forms, each recipe pairing the drawing's size and
 * stroke width with a size class.
 */
import type { LucideIcon, LucideProps } from 'lucide-react';
import { joinClassNames } from './class-names.ts';

const ICON_RECIPES = {
  main: { size: 16, strokeWidth: 1.25, token: 'size-icon-md' },
  'main-compact': { size: 12, strokeWidth: 1.25, token: 'size-icon-xs' },
  detailed: { size: 24, strokeWidth: 1.5, token: 'size-icon-xl' },
};

export interface IconGlyphProps extends Omit<LucideProps, 'ref'> {
  icon: LucideIcon;
  recipe?: keyof typeof ICON_RECIPES;
  /** Purely decorative: the text next to it says the same. */
  decorative?: boolean;
}

export function IconGlyph({
  icon: Icon,
  recipe = 'main',
  decorative = true,
  className,
  ...attributes
}: IconGlyphProps) {
  // The token joins the class list, while size and strokeWidth reach the icon as props; the
  // caller's attributes are spread after them and can override them.
  const { token, ...drawing } = ICON_RECIPES[recipe];
  return (
    <Icon
      {...drawing}
      aria-hidden={decorative}
      {...attributes}
      className={joinClassNames('shrink-0 text-current', token, className)}
    />
  );
}
