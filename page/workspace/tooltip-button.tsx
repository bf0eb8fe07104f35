import { Button, type ButtonProps } from '#page/kit/components/button.tsx';
import { TooltipSimple, type TooltipSimpleProps } from '#page/kit/components/tooltip.tsx';

interface Props extends ButtonProps {
  /** The name of the button, and its tooltip unless that has its own content. */
  label: string;
  tooltip?: Partial<Omit<TooltipSimpleProps, 'children'>>;
}

/** A button that shows an icon and nothing else. */
export function TooltipButton({ label, tooltip, ...button }: Props) {
  return (
    <TooltipSimple content={label} {...tooltip}>
      <Button variant="ghost" size="sm" buttonContent="icon-only" aria-label={label} {...button} />
    </TooltipSimple>
  );
}
