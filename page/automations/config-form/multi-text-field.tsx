/*
 * Collects a list of texts: the user types one, and Enter, the button or leaving the field adds it
 * as a chip. The unfinished text lives here, while the list belongs to the form's config.
 */
import { Plus } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { IconButton } from '#page/kit/components/icon-button.tsx';
import { Input } from '#page/kit/components/input.tsx';
import { isPattern } from './config-checks.ts';
import { type ConfigFieldProps, fieldLook } from './field-look.ts';
import { ValueChips } from './value-chips.tsx';

export function MultiTextField(props: ConfigFieldProps) {
  const { t } = useTranslation();
  const { property, value, onChange, onTouch, disabled } = props;
  const [text, setText] = useState('');
  // Bad patterns are caught here, entry by entry, because findConfigFault doesn't look inside
  // lists. The next edit clears the mark.
  const [isBroken, setIsBroken] = useState(false);
  const values: string[] = Array.isArray(value) ? value : [];
  const fault = isBroken ? t('triggers.dynamic.validation.invalid-regex') : props.fault;

  function add(): void {
    const added = text.trim();
    // Leaving the field also ends up here, so a blank text must change nothing.
    if (!added) return;
    if (property['ui:validation'] === 'regex' && !isPattern(added)) {
      // The text stays in the input, so the user can correct it.
      setIsBroken(true);
      return;
    }
    // A duplicate isn't added, but the input is still emptied: ' ab ' with ['ab'] leaves the list
    // as it is. Uniqueness matters because the chips use the values as keys and remove filters by
    // value.
    if (!values.includes(added)) onChange([...values, added]);
    setText('');
    onTouch();
  }
  function remove(removed: string): void {
    const rest = values.filter((one) => one !== removed);
    onChange(rest.length > 0 ? rest : null);
  }

  return (
    <div className="flex flex-col gap-ds-6">
      <Input
        {...fieldLook({ ...props, fault })}
        value={text}
        onChange={({ target }) => {
          setText(target.value);
          setIsBroken(false);
        }}
        onEnter={add}
        // Otherwise a text that was typed but not added would be lost when the form is saved.
        onBlur={add}
        trailingButton={
          <IconButton label={t('triggers.add')} disabled={disabled || !text.trim()} onClick={add}>
            <Plus aria-hidden />
          </IconButton>
        }
      />
      <ValueChips values={values} disabled={disabled} onRemove={remove} />
    </div>
  );
}
