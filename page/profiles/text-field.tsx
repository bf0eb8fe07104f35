/*
 * Provides text inputs that report their value instead of an event, one for plain text and one for
 * lists.
 */
import { type ComponentProps, useState } from 'react';
import { Input } from '#page/kit/components/input.tsx';
import { splitCommaList } from './document.ts';

interface TextFieldProps extends ComponentProps<typeof Input> {
  onText: (text: string) => void;
}

export function TextField({ onText, ...input }: TextFieldProps) {
  // Callers can override the spell check, which comes before the spread, but not `onChange`, which
  // comes after it.
  return <Input spellCheck={false} {...input} onChange={({ target }) => onText(target.value)} />;
}

interface ListFieldProps extends Omit<TextFieldProps, 'value' | 'onText'> {
  entries: string[];
  onEntries: (entries: string[]) => void;
}

/** A list separated by commas. The field keeps the text as it was typed. */
export function ListField({ entries, onEntries, ...field }: ListFieldProps) {
  // Read at the first render alone. Deriving the text from `entries` each time would rewrite a
  // comma or space while it is being typed; in return, later changes from outside don't show until
  // the field is mounted anew.
  const [text, setText] = useState(() => entries.join(', '));
  return (
    <TextField
      {...field}
      value={text}
      onText={(typed) => {
        setText(typed);
        onEntries(splitCommaList(typed));
      }}
    />
  );
}
