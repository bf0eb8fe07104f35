/*
 * Holds the rules for a schema of settings, free of React: which settings are credentials, how
 * they are grouped and labelled, which defaults are missing, and what is wrong with a value.
 * findConfigFaults walks the schema and asks findConfigFault about each setting, which first
 * handles missing values and then passes texts and numbers to a check of their own. A fault is a
 * translated message, and null means that nothing was found.
 */
import type { TriggerConfigProperty, TriggerConfigSchema } from '#api/automations.ts';
import { translate } from '#page/foundation/texts/translation.ts';

type Config = Record<string, unknown>;
type Property = [name: string, property: TriggerConfigProperty];

export interface ConfigFault {
  field: string;
  message: string;
}

/** The cloud stores credentials apart from the automation, once for each user. */
export function isCredential(property: TriggerConfigProperty): boolean {
  return Boolean(property.config_group && property['api:POST']);
}

/** Groups the visible settings, in the order of the schema. */
export function sectionsOf({ properties }: TriggerConfigSchema) {
  const shown: Property[] = Object.entries(properties).filter(([, { hidden }]) => !hidden);
  const isSwitch = (property: TriggerConfigProperty) => property['ui:widget'] === 'switch';
  // The three filters exclude one another, so a visible setting appears exactly once. A credential
  // with a switch widget still counts as a credential.
  return {
    credentials: shown.filter(([, one]) => isCredential(one)),
    configuration: shown.filter(([, one]) => !isCredential(one) && !isSwitch(one)),
    behavior: shown.filter(([, one]) => !isCredential(one) && isSwitch(one)),
  };
}

/** Returns the same record when nothing is missing. A value that was emptied stays empty. */
export function withDefaults(config: Config, { properties }: TriggerConfigSchema): Config {
  // Asks whether the key exists, not whether it has a value. With a default of 'a', {} gets 'a',
  // but { words: null } keeps its null.
  const missing = Object.entries(properties).filter(
    ([name, property]) => property.default !== undefined && !Object.hasOwn(config, name),
  );
  if (missing.length === 0) return config;
  return {
    ...config,
    ...Object.fromEntries(missing.map(([name, property]) => [name, property.default])),
  };
}

/** A text of the schema may be a key of the page's own texts. */
export function configText(text: string | undefined): string | undefined {
  // The cast satisfies the typed keys of translate. A text that is no key comes back unchanged
  // through defaultValue.
  return text && translate(text as 'triggers.name', { defaultValue: text });
}

export function labelOf([name, property]: Property): string {
  return configText(property['ui:label']) ?? property.title ?? name;
}

/** Credentials that the cloud has are not checked, because the form doesn't hold their text. */
export function findConfigFaults(
  schema: TriggerConfigSchema,
  config: Config,
  savedNames: ReadonlySet<string>,
): ConfigFault[] {
  return Object.entries(schema.properties).flatMap(([name, property]) => {
    // The config has no value for a saved credential, so a required one would otherwise be
    // reported as missing.
    if (isCredential(property) && savedNames.has(name)) return [];
    const message = findConfigFault(schema, name, config[name]);
    return message ? [{ field: name, message }] : [];
  });
}

export function findConfigFault(
  schema: TriggerConfigSchema,
  name: string,
  value: unknown,
): string | null {
  const property = schema.properties[name];
  if (!property) return null;
  const isEmpty = value === undefined || value === null || value === '';
  // An empty list is missing for a required field but isn't empty in the sense of the line above.
  // The values 0 and false are neither, so they satisfy a required field.
  const isMissing = isEmpty || (Array.isArray(value) && value.length === 0);
  if (isMissing && schema.required?.includes(name)) {
    const field = labelOf([name, property]);
    return translate('triggers.dynamic.validation.required', { field });
  }
  // An optional field may stay blank, so minLength or a pattern applies once there is some text.
  if (isEmpty) return null;
  if (typeof value === 'string') return findTextFault(property, value);
  if (typeof value === 'number') return findNumberFault(property, value);
  return null;
}

function findTextFault(property: TriggerConfigProperty, text: string): string | null {
  const { minLength: min, maxLength: max, pattern } = property;
  // The format is judged before the lengths and the pattern, and the first fault found is the one
  // returned.
  switch (property['ui:validation']) {
    case 'regex':
      if (!isPattern(text)) return translate('triggers.dynamic.validation.invalid-regex');
      break;
    case 'email':
      if (!/^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text)) {
        return translate('triggers.dynamic.validation.invalid-email');
      }
      break;
    case 'url':
      if (!URL.canParse(text)) return translate('triggers.dynamic.validation.invalid-url');
  }
  if (min && text.length < min) return translate('triggers.dynamic.validation.min-length', { min });
  if (max && text.length > max) return translate('triggers.dynamic.validation.max-length', { max });
  // A schema pattern that doesn't compile is ignored, since the user couldn't satisfy it. The
  // match isn't anchored: 'b' accepts 'ab', while '^x' doesn't.
  if (pattern && isPattern(pattern) && !new RegExp(pattern).test(text)) {
    return translate('triggers.dynamic.validation.pattern-mismatch');
  }
  return null;
}

/**
 * The constructor throws on a malformed pattern, and that is the whole test: '(' gives false.
 */
export function isPattern(text: string): boolean {
  try {
    new RegExp(text);
    return true;
  } catch {
    return false;
  }
}

function findNumberFault(property: TriggerConfigProperty, value: number): string | null {
  // A missing bound becomes infinite, so its comparison can't fail. Bounds are inclusive: with
  // minimum 1, 0 is a fault and 1 is not.
  const { minimum: min = -Infinity, maximum: max = Infinity } = boundsOf(property);
  if (value < min) return translate('triggers.dynamic.validation.min-value', { min });
  if (value > max) return translate('triggers.dynamic.validation.max-value', { max });
  return null;
}

export function boundsOf({ anyOf }: TriggerConfigProperty): { minimum?: number; maximum?: number } {
  // Takes the first numeric alternative, so [{ type: 'null' }, { type: 'integer', minimum: 1 }]
  // gives minimum 1. The empty object lets callers destructure without a check.
  return anyOf?.find(({ type }) => type === 'integer' || type === 'number') ?? {};
}
