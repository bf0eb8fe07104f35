/*
 * Builds a whole select from a list of options. The value and its changes belong to the Select,
 * listClassName goes to the list, and the remaining properties go to the trigger.
 */
import {
  Select,
  SelectContent,
  SelectItem,
  SelectTrigger,
  type SelectTriggerProps,
  SelectValue,
} from './select.tsx';

interface ChoiceFieldProps<Id extends string>
  extends Omit<SelectTriggerProps, 'value' | 'onChange' | 'children'> {
  /**
   * Wider than Id, so it may also be a text that is not among the options.
   */
  value: string;
  options: readonly { id: Id; label: string; lang?: string }[];
  onChange: (id: Id) => void;
  placeholder?: string;
  /** Shown in place of the options if there are none. */
  emptyText?: string;
  listClassName?: string;
}

/** A select for one of several texts. */
export function ChoiceField<Id extends string>({
  value,
  options,
  onChange,
  placeholder,
  emptyText,
  listClassName,
  ...trigger
}: ChoiceFieldProps<Id>) {
  // The cast relies on the items: those that can be chosen carry an option's id, and the 'none'
  // row is disabled.
  return (
    <Select value={value} onValueChange={(id) => onChange(id as Id)}>
      <SelectTrigger {...trigger}>
        <SelectValue placeholder={placeholder} />
      </SelectTrigger>
      <SelectContent className={listClassName}>
        {options.map(({ id, label, lang }) => (
          <SelectItem key={id} value={id} lang={lang}>
            {label}
          </SelectItem>
        ))}
        {emptyText && options.length === 0 && (
          <SelectItem value="none" disabled>
            {emptyText}
          </SelectItem>
        )}
      </SelectContent>
    </Select>
  );
}
