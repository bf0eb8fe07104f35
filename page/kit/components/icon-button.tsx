import { Button, type ButtonProps } from './button.tsx';
import { TooltipSimple, type TooltipSimpleProps } from './tooltip.tsx';

interface IconButtonProps extends ButtonProps {
  label: string;
}

/** A button that shows an icon and nothing else. */
export function IconButton({ label, ...button }: IconButtonProps) {
  return (
    <Button
      type="button"
      variant="ghost"
      size="xs"
      buttonContent="icon-only"
      aria-label={label}
      {...button}
    />
  );
}

interface TooltipButtonProps extends IconButtonProps {
  /** Shows the label unless it has content of its own. */
  tooltip?: Partial<Omit<TooltipSimpleProps, 'children'>>;
}

export function TooltipButton({ label, tooltip, ...button }: TooltipButtonProps) {
  return (
    <TooltipSimple content={label} {...tooltip}>
      <IconButton label={label} size="sm" {...button} />
    </TooltipSimple>
  );
}
