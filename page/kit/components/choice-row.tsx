/*
 * Draws a menu item with a check mark at its end while it is selected. The caller holds the
 * selection and must update isSelected after onSelect.
 */
import { Check } from 'lucide-react';
import type { ReactNode } from 'react';
import { joinClassNames } from './class-names.ts';
import { DropdownMenuItem } from './dropdown-menu.tsx';

interface Props {
  isSelected: boolean;
  onSelect(): void;
  className?: string;
  children: ReactNode;
}

/** A menu row that works like a radio button. */
export function ChoiceRow({ isSelected, onSelect, className, children }: Props) {
  // The role and aria-checked announce the state, so the icon is hidden from screen readers.
  return (
    <DropdownMenuItem
      role="menuitemradio"
      aria-checked={isSelected}
      onSelect={onSelect}
      className={joinClassNames('min-h-control-md', className)}
    >
      {children}
      {isSelected && <Check aria-hidden className="ms-auto text-ds-success-text" />}
    </DropdownMenuItem>
  );
}
