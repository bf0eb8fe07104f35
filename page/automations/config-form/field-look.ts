import type { TriggerConfigProperty } from '#api/automations.ts';
import { configText, labelOf } from './config-checks.ts';
import type { useConfigForm } from './use-config-form.ts';

export interface ConfigFieldProps {
  name: string;
  property: TriggerConfigProperty;
  value: unknown;
  onChange: (value: unknown) => void;
  disabled: boolean;
  isRequired: boolean;
  /** Set once the user has left the field. */
  fault: string | null;
  /** Checks a text before it becomes the value. */
  check: (text: string) => string | null;
  onTouch: () => void;
  form: ReturnType<typeof useConfigForm>;
}

/** The properties that all text fields share. */
export function fieldLook({ name, property, disabled, isRequired, fault }: ConfigFieldProps) {
  return {
    title: labelOf([name, property]),
    placeholder: configText(property['ui:placeholder']),
    note: fault ?? configText(property['ui:notice']) ?? property.description,
    state: fault ? ('error' as const) : undefined,
    required: isRequired,
    disabled,
  };
}
