/*
 * Shows a switch with its text; the caller owns the state, passes it as isGiven and changes it in
 * onChange.
 */
import { useId } from 'react';
import { Switch } from '#page/kit/components/switch.tsx';

interface ConfirmationProps {
  label: string;
  text: string;
  isGiven: boolean;
  isFixed: boolean;
  onChange: (isGiven: boolean) => void;
}

/** Something that the user agrees to before it is done. */
export function Confirmation({ label, text, isGiven, isFixed, onChange }: ConfirmationProps) {
  // Ties the text to its switch, so pressing the text works too.
  const id = useId();
  return (
    <div className="flex items-start gap-ds-12 px-ds-16 py-ds-8">
      <Switch
        id={id}
        aria-label={label}
        checked={isGiven}
        disabled={isFixed}
        onCheckedChange={onChange}
      />
      <label htmlFor={id} className="cursor-pointer">
        {text}
      </label>
    </div>
  );
}
