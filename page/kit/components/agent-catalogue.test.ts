import { afterEach, expect, test } from 'vitest';
import { i18n } from '#page/foundation/texts/translation.ts';
import { brandIconFor, SLACK_ICON } from '../brand-icons/index.ts';
import { AGENT_TYPE_OPTIONS, normalizeAgentType } from './agent-catalogue.tsx';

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

test("only the single agent's name follows the language", async () => {
  i18n.addResource('de', 'translation', 'layout.workspace-session-single-agent', 'Einzelner');
  await i18n.changeLanguage('de');
  expect(AGENT_TYPE_OPTIONS.map(({ name }) => name)).toEqual([
    'Einzelner',
    'Developer Agent',
    'Browser Agent',
    'Document Agent',
    'Multi Modal Agent',
    'Social Media Agent',
  ]);
});

test('a service is known by its name in any case', () => {
  expect(brandIconFor(' Slack ')).toBe(SLACK_ICON);
  expect(brandIconFor('X(Twitter)')).toBe(brandIconFor('twitter'));
  expect(brandIconFor('Elsewhere')).toBeUndefined();
});
