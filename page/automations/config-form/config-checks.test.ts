/*
 * Pins down how trigger settings are checked and laid out. A table gives one property and one
 * value per row, with the message or null that must come back, and two further tests run a whole
 * schema through the required check, the sections and the defaults. The expected messages are the
 * English texts, so they depend on the translations as well as on the rules.
 */
import { expect, test } from 'vitest';
import type { TriggerConfigProperty, TriggerConfigSchema } from '#api/automations.ts';
import { findConfigFault, findConfigFaults, sectionsOf, withDefaults } from './config-checks.ts';

/**
 * Both keys are needed to make a property a credential; with one alone it would land in the
 * configuration section.
 */
const TOKEN = { config_group: 'slack', 'api:POST': 'configs' };

test.each<[string, TriggerConfigProperty, unknown, string | null]>([
  ['no pattern', { 'ui:validation': 'regex' }, '(', 'Invalid regular expression pattern'],
  ['no address', { 'ui:validation': 'email' }, 'ann@home', 'Invalid email address'],
  ['an address', { 'ui:validation': 'email' }, 'ann@home.test', null],
  ['no link', { 'ui:validation': 'url' }, 'home.test', 'Invalid URL format'],
  ['a short text', { minLength: 3 }, 'ab', 'Must be at least 3 characters'],
  ['a long text', { maxLength: 1 }, 'ab', 'Must be no more than 1 characters'],
  ['another text', { pattern: '^x' }, 'ab', 'Value does not match required pattern'],
  ['a broken pattern', { pattern: '(' }, 'ab', null],
  ['a low number', { anyOf: [{ type: 'integer', minimum: 1 }] }, 0, 'Must be at least 1'],
  ['nothing', { minLength: 3 }, '', null],
])('%s', (_, property, value, message) => {
  // The property isn't required here, so an empty text passes despite minLength 3.
  expect(findConfigFault({ properties: { x: property } }, 'x', value)).toBe(message);
});

test('required fields must be filled in, also hidden ones', () => {
  const schema: TriggerConfigSchema = {
    properties: { token: { ...TOKEN, title: 'Token' }, secret: { hidden: true }, days: {} },
    required: ['token', 'secret', 'days'],
  };
  // The empty array in days counts as missing, just like the absent token and secret.
  const faults = (saved: string[]) =>
    findConfigFaults(schema, { days: [] }, new Set(saved)).map(({ message }) => message);
  expect(faults([])).toEqual(['Token is required', 'secret is required', 'days is required']);
  expect(faults(['token'])).toEqual(['secret is required', 'days is required']);
});

test('a schema is shown in sections, with its defaults', () => {
  const schema: TriggerConfigSchema = {
    properties: {
      words: { default: 'a' },
      isQuiet: { 'ui:widget': 'switch', default: true },
      token: TOKEN,
      inner: { hidden: true },
    },
  };
  const names = Object.values(sectionsOf(schema)).map((all) => all.map(([name]) => name));
  expect(names).toEqual([['token'], ['words'], ['isQuiet']]);
  // The null in words is a value of its own, so its default 'a' isn't put back.
  expect(withDefaults({ words: null }, schema)).toEqual({ words: null, isQuiet: true });
});
