/*
 * Picks the input for one setting from its schema and translates between that input and the
 * untyped config value. Each input here shows a neutral state when the value has an unexpected
 * type, and reports edits through onChange. The text and number inputs also call onTouch on blur,
 * which lets the form start showing their faults.
 */
import { useId } from 'react';
import { Input } from '#page/kit/components/input.tsx';
import { Switch } from '#page/kit/components/switch.tsx';
import { NumberInput } from '../number-input.tsx';
import { boundsOf, configText, isCredential, labelOf } from './config-checks.ts';
import { CredentialField } from './credential-field.tsx';
import { type ConfigFieldProps, fieldLook } from './field-look.ts';
import { MultiSelectField } from './multi-select-field.tsx';
import { MultiTextField } from './multi-text-field.tsx';

/** The field for one setting of a schema. */
export function ConfigField(props: ConfigFieldProps) {
  // Comes before the widget, because a credential is saved through form.saveCredential and not
  // through onChange.
  if (isCredential(props.property)) return <CredentialField {...props} />;
  switch (props.property['ui:widget']) {
    case 'switch':
      return <SwitchField {...props} />;
    case 'multi-select':
      return <MultiSelectField {...props} />;
    case 'multi-text-input':
      return <MultiTextField {...props} />;
    case 'number-input':
      return <NumberField {...props} />;
    // A missing or unknown widget falls back to plain text.
    default:
      return <TextField {...props} />;
  }
}

/**
 * Clearing the input reports null. The key stays in the config, so withDefaults doesn't bring the
 * default back.
 */
function TextField(props: ConfigFieldProps) {
  const { value, onChange, onTouch } = props;
  return (
    <Input
      {...fieldLook(props)}
      value={typeof value === 'string' ? value : ''}
      onChange={({ target }) => onChange(target.value || null)}
      onBlur={onTouch}
    />
  );
}

function NumberField(props: ConfigFieldProps) {
  const { property, value, onChange, onTouch } = props;
  // The same bounds that findNumberFault uses, so the input and the check agree.
  const { minimum, maximum } = boundsOf(property);
  return (
    <NumberInput
      {...fieldLook(props)}
      min={minimum}
      max={maximum}
      value={typeof value === 'number' ? value : null}
      onChange={onChange}
      onBlur={onTouch}
    />
  );
}

/**
 * Lays out its own label and notice instead of using fieldLook, and shows no fault. While the
 * value is null or undefined the switch shows the default, but a stored false wins over a default
 * of true.
 */
function SwitchField({ name, property, value, onChange, disabled, isRequired }: ConfigFieldProps) {
  const id = useId();
  const notice = configText(property['ui:notice']);
  return (
    <div className="flex items-center justify-between gap-ds-12">
      <div className="min-w-0">
        <label htmlFor={id} className="font-bold text-ds-text-meta">
          {labelOf([name, property])}
          {isRequired && ' *'}
        </label>
        {notice && <p className="text-ds-ink-muted-default text-ds-text-meta">{notice}</p>}
      </div>
      <Switch
        id={id}
        size="sm"
        disabled={disabled}
        checked={Boolean(value ?? property.default)}
        onCheckedChange={onChange}
      />
    </div>
  );
}
