/*
 * Renders either the approval surface or the message input, by the kind of the variant, inside a
 * wrapper that carries the kind as a data attribute.
 */
import { ApprovalSurface } from './approval/approval-surface.tsx';
import type { ControlVariant } from './approval/control-variant.ts';
import { ComposerInput, type ComposerInputProps } from './composer-input.tsx';

interface Props
  extends Pick<
    ComposerInputProps,
    'connectorPanelOpen' | 'onToggleConnectorPanel' | 'skillPanelOpen' | 'onToggleSkillPanel'
  > {
  variant: ControlVariant;
  inputProps: ComposerInputProps;
}

export function ControlVariantSwitch({ variant, inputProps, ...pickers }: Props) {
  // The picker props are spread after `inputProps`, so they win where both set one; the approval
  // surface doesn't get them.
  return (
    <div data-control-variant={variant.kind} className="w-full">
      {variant.kind === 'approval' ? (
        <ApprovalSurface {...{ variant, inputProps }} />
      ) : (
        <ComposerInput {...inputProps} {...pickers} header={variant.header} />
      )}
    </div>
  );
}
