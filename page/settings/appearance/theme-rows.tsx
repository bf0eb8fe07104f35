/*
 * Two rows for editing a theme: one for a colour, one for the contrast. Both are controlled, so
 * the parent holds the value and gets each change through onChange. A colour can be typed, in
 * which case every keystroke is passed on as it is, or picked in a popover, where ColorChoice
 * keeps a draft that reaches the parent only when its form is submitted. Text that isn't a colour
 * yet stays in the field, and the swatch and the picker have their own fallbacks for it.
 */
import { type CSSProperties, useId, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#page/kit/components/button.tsx';
import { FOCUS_RING_CLASS, joinClassNames } from '#page/kit/components/class-names.ts';
import { Input } from '#page/kit/components/input.tsx';
import {
  Popover,
  PopoverClose,
  PopoverContent,
  PopoverTrigger,
} from '#page/kit/components/popover.tsx';
import { TooltipSimple } from '#page/kit/components/tooltip.tsx';
import { normalizeHexColor } from './hsv.ts';
import { HsvColorPicker } from './hsv-color-picker.tsx';

/**
 * Where the picker starts while the typed text isn't a colour. It is handed only to the picker, so
 * it reaches the parent only if the user applies it.
 */
const DEFAULT_PICKER_COLOR = '#6366f1';
const ROW_CLASS = 'flex min-h-control-md items-start justify-between gap-ds-16';
const LABEL_CLASS = 'font-semibold text-ds-ink-default-default text-ds-text-body-large leading-8';

interface ThemeColorRowProps {
  label: string;
  /** As typed. */
  value: string;
  /**
   * Gets unfinished text as well, so the receiver has to check it before using it as a colour.
   */
  onChange: (text: string) => void;
}

export function ThemeColorRow({ label, value, onChange }: ThemeColorRowProps) {
  const { t } = useTranslation();
  const [isOpen, setIsOpen] = useState(false);
  // Null while the text is incomplete. The field then shows the format hint and the swatch loses
  // its inline background, which leaves the muted one of its class.
  const color = normalizeHexColor(value);
  const pickLabel = t('setting.pick-color', { color: label });
  return (
    <div className={ROW_CLASS}>
      <span className={LABEL_CLASS}>{label}</span>
      <div className="flex min-w-0 items-start gap-ds-8">
        <div className="w-40 min-w-0">
          <Input
            size="sm"
            dir="ltr"
            spellCheck={false}
            aria-label={label}
            className="font-mono"
            note={color ? undefined : t('setting.hex-color-format')}
            value={value}
            onChange={(event) => onChange(event.target.value)}
          />
        </div>
        <Popover open={isOpen} onOpenChange={setIsOpen}>
          <TooltipSimple content={pickLabel}>
            <PopoverTrigger asChild>
              <button
                type="button"
                aria-label={pickLabel}
                className={joinClassNames(
                  'size-control-md shrink-0 cursor-pointer rounded-field border border-ds-hairline-strong-default border-solid bg-ds-neutral-muted-default forced-color-adjust-none',
                  FOCUS_RING_CLASS,
                )}
                style={{ background: color ?? undefined }}
              />
            </PopoverTrigger>
          </TooltipSimple>
          <PopoverContent side="top" align="end" sideOffset={8} className="w-64 p-ds-12">
            <ColorChoice
              label={label}
              value={color ?? DEFAULT_PICKER_COLOR}
              onApply={(chosen) => {
                // The picked colour takes the same way as typed text, so the parent needs no
                // second handler. The popover is controlled, and a submit doesn't close it, hence
                // the explicit close.
                onChange(chosen);
                setIsOpen(false);
              }}
            />
          </PopoverContent>
        </Popover>
      </div>
    </div>
  );
}

interface ColorChoiceProps {
  label: string;
  /**
   * Has to be a complete colour, since it goes to the picker. The caller puts the default in place
   * of invalid text.
   */
  value: string;
  onApply: (color: string) => void;
}

function ColorChoice({ label, value, onApply }: ColorChoiceProps) {
  const { t } = useTranslation();
  // The draft. It starts at the value given on mounting and doesn't follow later changes of it.
  // Cancel leaves without calling onApply, so the parent's text stays untouched.
  const [color, setColor] = useState(value);
  return (
    <form
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and reload the page.
        event.preventDefault();
        // If the user hasn't moved the picker, this applies the starting colour, which can be the
        // default one.
        onApply(color);
      }}
      className="flex flex-col gap-ds-12"
    >
      <h3 className="font-semibold text-ds-ink-default-default text-ds-text-base">{label}</h3>
      <HsvColorPicker aria-label={label} value={value} onChange={setColor} />
      <div className="flex justify-end gap-ds-8">
        <PopoverClose asChild>
          <Button type="button" variant="ghost" size="sm">
            {t('layout.cancel')}
          </Button>
        </PopoverClose>
        <Button size="sm">{t('setting.apply')}</Button>
      </div>
    </form>
  );
}

interface ThemeContrastRowProps {
  /** 0 to 100. */
  value: number;
  /**
   * Gets a number, not the input's string, because the slider's valueAsNumber is passed on.
   */
  onChange: (value: number) => void;
}

export function ThemeContrastRow({ value, onChange }: ThemeContrastRowProps) {
  const { t } = useTranslation();
  // Ties the label to the slider. A generated id stays unique even if the row is rendered more
  // than once.
  const id = useId();
  return (
    <div className={ROW_CLASS}>
      <label htmlFor={id} className={LABEL_CLASS}>
        {t('setting.theme-contrast')}
      </label>
      <div className="flex h-control-md min-w-0 items-center gap-ds-12">
        <input
          id={id}
          type="range"
          min={0}
          max={100}
          value={value}
          onChange={(event) => onChange(event.target.valueAsNumber)}
          style={{ '--filled': `${value}%` } as CSSProperties}
          // Beside some accents the browser's own slider would be black.
          className={joinClassNames(
            'h-1.5 w-40 min-w-0 cursor-pointer appearance-none rounded-full bg-ds-neutral-muted-default bg-[image:linear-gradient(var(--ds-accent-default-default)_0_0)] bg-[length:var(--filled)_100%] bg-no-repeat rtl:bg-right',
            '[&::-webkit-slider-thumb]:size-4 [&::-webkit-slider-thumb]:appearance-none [&::-webkit-slider-thumb]:rounded-full [&::-webkit-slider-thumb]:bg-ds-accent-default-default',
            FOCUS_RING_CLASS,
          )}
        />
        <span className="w-8 shrink-0 text-end text-ds-ink-muted-default text-ds-text-base tabular-nums">
          {value}
        </span>
      </div>
    </div>
  );
}
