/*
 * Tests the order of the connector list, its filters and the choice of recommended services. The
 * first two tests build rows from the same small lists, with and without a gateway, and compare
 * only names.
 */
import { expect, test } from 'vitest';
import type { UserConnector } from '#api/cloud.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { recommendProviders } from '../gateway/find-provider.ts';
import { buildConnectorRows, filterRows } from './connector-rows.ts';

const builtIn = ['Search', 'Slack', 'Notion', 'Lark'].map((key) => ({
  key,
  name: key,
  env_vars: [],
  desc: '',
}));
/**
 * By default a local server that is switched on; `type: 2` makes it remote and `status: 2`
 * inactive.
 */
const server = (id: number, mcp_name: string, more: Partial<UserConnector> = {}) =>
  ({ id, mcp_name, type: 1, status: 1, ...more }) as UserConnector;
const lists = {
  providers: [{ service: 'mail', displayName: 'Mail' }],
  builtIn,
  installed: { Slack: true, Lark: true },
  servers: [server(1, 'off', { status: 2 }), server(2, 'tea', { type: 2 }), server(3, 'coffee')],
};

// Slack is installed but listed only without the gateway, and Mail only with it. Notion isn't
// installed, so it is in neither list; the web search appears regardless.
test('custom connectors come first, then the cloud’s, the built-in ones and the web search', () => {
  const names = (hasGateway: boolean) =>
    buildConnectorRows({ ...lists, hasGateway }).map(({ name }) => name);
  expect(names(true)).toEqual(['Coffee', 'Tea', 'Off', 'Mail', 'Lark', 'Search']);
  expect(names(false)).toEqual(['Coffee', 'Tea', 'Off', 'Lark', 'Slack', 'Search']);
});

// " CLOUD " finds Mail by its kind, not its name, whatever the case and outer spaces. Several
// filters must all match.
test.each([
  [{ search: ' CLOUD ' }, ['Mail']],
  [{ kind: 'local' }, ['Coffee', 'Off']],
  [{ kind: 'local', status: 'inactive' }, ['Off']],
  [{ status: 'inactive' }, ['Off', 'Search']],
] as const)('%j finds %j', (filters, names) => {
  const rows = buildConnectorRows({ ...lists, hasGateway: true });
  const found = filterRows(rows, { search: '', kind: 'all', status: 'all', ...filters }, translate);
  expect(found.map(({ name }) => name)).toEqual(names);
});

// Seven of the eight aren't connected and six are returned, so "f" drops out.
test('popular services are recommended first, connected ones never', () => {
  const names = ['a', 'b', 'Google Drive', 'c', 'd', 'e', 'f', 'SLACK'];
  const catalogue = names.map((displayName, index) => ({
    service: `service ${index}`,
    displayName,
    connection: { configured: displayName === 'a' },
  }));
  expect(recommendProviders(catalogue).map(({ displayName }) => displayName)).toEqual([
    'SLACK',
    'Google Drive',
    'b',
    'c',
    'd',
    'e',
  ]);
});
