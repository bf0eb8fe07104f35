/*
 * Shows a checkbox or a switch beside the text that the user agrees to. It keeps no state of its
 * own: the caller passes in whether consent is given and learns of each change through one
 * callback, whichever control is shown.
 */
import { useId } from 'react';
import { Checkbox } from './checkbox.tsx';
import { joinClassNames } from './class-names.ts';
import { Switch } from './switch.tsx';

interface ConfirmationProps {
  control: 'checkbox' | 'switch';
  /** What the user confirms, in short, for screen readers. */
  label: string;
  text: string;
  isGiven: boolean;
  isFixed?: boolean;
  className?: string;
  /**
   * Gets a plain boolean: anything but `true` from the checkbox counts as not given.
   */
  onChange: (isGiven: boolean) => void;
}

/** Something that the user agrees to before it is done. */
export function Confirmation({
  control,
  label,
  text,
  isGiven,
  isFixed,
  className,
  onChange,
}: ConfirmationProps) {
  // Links the text to the control, so that a click on the text works too.
  const id = useId();
  const state = { id, 'aria-label': label, checked: isGiven, disabled: isFixed };
  return (
    <div className={joinClassNames('flex items-start gap-ds-12', className)}>
      {control === 'switch' ? (
        <Switch {...state} onCheckedChange={onChange} />
      ) : (
        <Checkbox
          {...state}
          className="mt-0.5"
          onCheckedChange={(isChecked) => onChange(isChecked === true)}
        />
      )}
      <label htmlFor={id} className="cursor-pointer text-ds-ink-default-default">
        {text}
      </label>
    </div>
  );
}
