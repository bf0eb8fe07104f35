import { CalendarDays } from 'lucide-react';
import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Input, type InputProps } from '#page/kit/components/input.tsx';
import { readDate, writeDate } from './written-date.ts';

interface DateInputProps
  extends Pick<InputProps, 'title' | 'required' | 'optional' | 'state' | 'note'> {
  /** "yyyy-MM-dd", as are all others; empty for none. */
  value: string;
  min: string;
  onChange: (date: string) => void;
}

/** A date as the page's language writes it: the browser's own field follows the browser's language. */
export function DateInput({ value, min, onChange, state, ...field }: DateInputProps) {
  const { t } = useTranslation();
  /** What is being typed, or can't be understood. */
  const [draft, setDraft] = useState<string | null>(null);
  const [isTyping, setIsTyping] = useState(false);
  const calendar = useRef<HTMLInputElement>(null);
  const isInvalid = Boolean(draft) && !isTyping;

  function choose(date: string): void {
    setDraft(null);
    onChange(date);
  }

  return (
    <div className="relative">
      <Input
        {...field}
        state={isInvalid ? 'error' : state}
        inputMode="numeric"
        autoComplete="off"
        placeholder={writeDate(min)}
        value={draft ?? writeDate(value)}
        onChange={({ target }) => {
          setDraft(target.value);
          onChange(readDate(target.value));
        }}
        onFocus={() => setIsTyping(true)}
        onBlur={() => {
          setIsTyping(false);
          if (value || !draft?.trim()) setDraft(null);
        }}
        backIcon={<CalendarDays aria-hidden />}
        backIconAriaLabel={t('triggers.open-calendar')}
        onBackIconClick={() => calendar.current?.showPicker()}
      />
      <input
        ref={calendar}
        type="date"
        aria-hidden
        tabIndex={-1}
        className="pointer-events-none absolute end-0 bottom-0 size-px opacity-0"
        min={min}
        value={value}
        onChange={({ target }) => choose(target.value)}
      />
    </div>
  );
}
