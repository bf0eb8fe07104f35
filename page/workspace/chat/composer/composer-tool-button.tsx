import type { LucideIcon } from 'lucide-react';
import { Button } from '#page/kit/components/button.tsx';
import { TooltipSimple } from '#page/kit/components/tooltip.tsx';

interface Props {
  icon: LucideIcon;
  tooltip: string;
  label: string;
  disabled: boolean;
  /** Of the picker that the button opens. */
  isOpen?: boolean;
  onClick: (() => void) | undefined;
}

export function ComposerToolButton({
  icon: Icon,
  tooltip,
  label,
  disabled,
  isOpen,
  onClick,
}: Props) {
  const picker = isOpen !== undefined && {
    'aria-haspopup': 'dialog' as const,
    'aria-expanded': isOpen,
    [PICKER_TRIGGER]: '',
  };
  return (
    <TooltipSimple content={tooltip}>
      <Button
        variant="ghost"
        size="sm"
        buttonContent="icon-only"
        aria-label={label}
        disabled={disabled}
        className="aria-expanded:bg-ds-neutral-muted-default"
        onClick={onClick}
        {...picker}
      >
        <Icon aria-hidden />
      </Button>
    </TooltipSimple>
  );
}

/** Whoever presses it opens or closes the picker by that, not by pressing beside the picker. */
export const PICKER_TRIGGER = 'data-picker-trigger';
