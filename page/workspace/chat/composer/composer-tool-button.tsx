import type { LucideIcon } from 'lucide-react';
import { TooltipButton } from '#page/kit/components/icon-button.tsx';

interface Props {
  icon: LucideIcon;
  tooltip: string;
  label: string;
  disabled: boolean;
  /** Whether the picker that this button opens is open. */
  isOpen?: boolean;
  onClick: () => void;
}

export function ComposerToolButton({ icon: Icon, tooltip, isOpen, ...button }: Props) {
  const picker = isOpen !== undefined && {
    'aria-haspopup': 'dialog' as const,
    'aria-expanded': isOpen,
    [PICKER_TRIGGER]: '',
  };
  return (
    <TooltipButton
      {...button}
      tooltip={{ content: tooltip }}
      className="aria-expanded:bg-ds-neutral-muted-default"
      {...picker}
    >
      <Icon aria-hidden />
    </TooltipButton>
  );
}

/**
 * Marks the buttons that toggle a picker, so that pressing one doesn't count as a click outside.
 */
export const PICKER_TRIGGER = 'data-picker-trigger';
