/*
 * Checks how agent types are normalized, that the names in the picker's options follow the
 * language, and that pictures of services are found in any case.
 */
import { afterEach, expect, test } from 'vitest';
import { i18n } from '#page/foundation/texts/translation.ts';
import { brandIconFor, SLACK_ICON } from '../brand-icons/index.ts';
import { AGENT_TYPE_OPTIONS, normalizeAgentType } from './agent-catalogue.tsx';

// The language belongs to the shared `i18n` instance, so the change to German would otherwise
// carry over to later tests.
afterEach(() => i18n.changeLanguage('en-US'));

test.each([
  [' Single_Agent ', 'single_agent'],
  ['Agents.SINGLE_agent', 'single_agent'],
  [' developer_agent ', 'developer_agent'],
  ['My Worker', 'My Worker'],
  [null, ''],
])('the type %j is %j', (value, type) => {
  expect(normalizeAgentType(value)).toBe(type);
});

test("the agents' names follow the language", async () => {
  // Reads the option anew at each call; index 1 follows the single agent.
  const name = () => AGENT_TYPE_OPTIONS[1]?.name;
  expect(name()).toBe('Developer Agent');
  i18n.addResource('de', 'translation', 'layout.developer-agent', 'Entwickler');
  await i18n.changeLanguage('de');
  expect(name()).toBe('Entwickler');
});

test('a service is known by its name in any case', () => {
  expect(brandIconFor(' Slack ')).toBe(SLACK_ICON);
  expect(brandIconFor('X(Twitter)')).toBe(brandIconFor('twitter'));
  expect(brandIconFor('Elsewhere')).toBeUndefined();
});
