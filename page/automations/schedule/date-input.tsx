/*
 * Joins a text field to a calendar in a popover; both give their date to `onChange`. While the
 * user types, a draft keeps the text as it was typed, so that it isn't rewritten under the cursor.
 * Leaving the field drops the draft, and the text comes from `value` again.
 */
import { CalendarDays } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { IconButton } from '#page/kit/components/icon-button.tsx';
import { Input, type InputProps } from '#page/kit/components/input.tsx';
import { Popover, PopoverContent, PopoverTrigger } from '#page/kit/components/popover.tsx';
import { Calendar, focusDay } from './calendar.tsx';
import { isDay } from './schedule.ts';
import { readDate, writeDate } from './written-date.ts';

interface DateInputProps
  extends Pick<InputProps, 'title' | 'placeholder' | 'required' | 'optional' | 'state' | 'note'> {
  /** "yyyy-MM-dd", like `min`; empty for none. What was typed, if it isn't a date. */
  value: string;
  min: string;
  onChange: (date: string) => void;
}

/** A date in the format of the page's language. The browser's own date field uses the browser's language. */
export function DateInput({ value, min, onChange, state, ...field }: DateInputProps) {
  const { t } = useTranslation();
  /** Text that is being typed. */
  const [draft, setDraft] = useState<string | null>(null);
  const [isOpen, setIsOpen] = useState(false);
  // A half-typed date isn't called wrong: this waits until the draft is gone.
  const isInvalid = draft === null && value !== '' && !isDay(value);

  function choose(date: string): void {
    // A draft takes precedence over `value` and would hide the chosen date.
    setDraft(null);
    setIsOpen(false);
    onChange(date);
  }

  return (
    <Input
      {...field}
      state={isInvalid ? 'error' : state}
      autoComplete="off"
      value={draft ?? writeDate(value)}
      onChange={({ target }) => {
        setDraft(target.value);
        // Text that can't be read is passed on instead of an empty value, so that `isInvalid`
        // finds it after the blur.
        onChange(readDate(target.value) || target.value.trim());
      }}
      onBlur={() => setDraft(null)}
      trailingButton={
        <Popover open={isOpen} onOpenChange={setIsOpen}>
          <PopoverTrigger asChild>
            <IconButton label={t('triggers.open-calendar')} buttonRadius="full">
              <CalendarDays aria-hidden />
            </IconButton>
          </PopoverTrigger>
          <PopoverContent
            align="end"
            className="w-fit"
            onOpenAutoFocus={(event) => {
              // Otherwise the popover would focus its first button, which turns the month back.
              event.preventDefault();
              focusDay(event.currentTarget as HTMLElement);
            }}
          >
            <Calendar value={isDay(value) ? value : ''} min={min} onChoose={choose} />
          </PopoverContent>
        </Popover>
      }
    />
  );
}
