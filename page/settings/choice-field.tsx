/*
 * Wraps the kit's select so that a settings row can pass its options as plain data. It is
 * controlled: the caller holds the chosen id and gets the new one through onChange.
 */
import {
  Select,
  SelectContent,
  SelectItem,
  SelectTrigger,
  SelectValue,
} from '#page/kit/components/select.tsx';

interface ChoiceFieldProps<Id extends string> {
  'aria-label': string;
  placeholder?: string;
  value: Id;
  onChange: (id: Id) => void;
  /**
   * Each id is both the React key and the value of its item, so ids must not repeat. Set lang if a
   * label is written in another language than the page.
   */
  options: { id: Id; label: string; lang?: string }[];
}

/** A select in a settings row. */
export function ChoiceField<Id extends string>({
  placeholder,
  value,
  onChange,
  options,
  ...attributes
}: ChoiceFieldProps<Id>) {
  return (
    <Select value={value} onValueChange={(id) => onChange(id as Id)}>
      <SelectTrigger {...attributes} variant="secondary" wrapperClassName="w-full">
        <SelectValue placeholder={placeholder} />
      </SelectTrigger>
      <SelectContent>
        {options.map(({ id, label, lang }) => (
          <SelectItem key={id} value={id} lang={lang}>
            {label}
          </SelectItem>
        ))}
      </SelectContent>
    </Select>
  );
}
