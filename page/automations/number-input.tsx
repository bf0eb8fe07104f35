import { Input, type InputProps } from '#page/kit/components/input.tsx';

interface NumberInputProps extends Omit<InputProps, 'value' | 'onChange' | 'min' | 'max'> {
  min?: number;
  max?: number;
  /** Null: the field is empty. */
  value: number | null;
  onChange: (value: number | null) => void;
}

/** A field for a whole number. */
export function NumberInput({ min, max, value, onChange, onBlur, ...input }: NumberInputProps) {
  return (
    <Input
      {...input}
      type="number"
      min={min}
      max={max}
      value={value ?? ''}
      onChange={({ target }) => onChange(target.value ? Math.trunc(Number(target.value)) : null)}
      onBlur={(event) => {
        // Not before, because a number begins smaller than it becomes.
        if (value !== null) onChange(Math.min(max ?? value, Math.max(min ?? value, value)));
        onBlur?.(event);
      }}
    />
  );
}
