/*
 * Checks how queries of former addresses become queries of the home page, by calling the functions
 * of `old-addresses.ts` directly, with no router involved. Expected and actual queries are both
 * parsed and sorted before they are compared, so the cases fix which parameters come out but not
 * their order.
 */
import { expect, test } from 'vitest';
import { legacyRouteTarget, type OldPage, settingsRouteQuery } from './old-addresses.ts';

// In the row with `spaceId=+`, the plus decodes to a space, so that blank value is passed over for
// `space_id=a`, which also wins over the `b` in the state. The last row names no Space anywhere,
// and its `spaceTab` is dropped.
test.each<[OldPage, query: string, state: object | null, target: string]>([
  ['history', 'tab=agents&section=memory', null, 'section=settings&tab=memory'],
  ['history', 'tab=agents&section=cookies', null, 'section=settings&tab=models'],
  ['history', 'tab=mcp_tools', null, 'section=settings&tab=connectors'],
  ['history', 'tab=browser&browserSection=extension', null, 'section=settings&tab=browser-plugins'],
  ['history', 'tab=browser', null, 'section=settings&tab=browser-connections'],
  ['history', 'tab=projects&section=models&x=1', null, 'section=spaces&x=1'],
  [
    'workspace-bundle-install',
    'handle=h',
    null,
    'handle=h&section=spaces&legacyWorkflow=workspace-bundle',
  ],
  ['agent-plugin-import', '', null, 'section=spaces&legacyWorkflow=agent-plugin'],
  [
    'workspace-configuration',
    'spaceId=+&space_id=a',
    { spaceId: 'b' },
    'section=spaces&space_id=a&spaceId=a&spaceTab=workspace-profile',
  ],
  [
    'workspace-configuration',
    '',
    { targetSpaceId: 'b' },
    'section=spaces&spaceId=b&spaceTab=workspace-profile',
  ],
  ['workspace-configuration', 'spaceTab=files', null, 'section=spaces'],
])('an old link to %s?%s leads to the home page', (page, query, state, target) => {
  const { search } = legacyRouteTarget(page, { search: query, state: state as never }, null);
  expect(sorted(search)).toEqual(sorted(target));
});

test('an old link to the configuration means the active Space when it names none', () => {
  const location = { search: '', state: null };
  expect(legacyRouteTarget('workspace-configuration', location, 'now').search).toContain(
    'spaceId=now',
  );
});

test.each([
  ['', 'section=settings'],
  ['section=memory', 'section=settings&tab=memory'],
  ['section=settings', 'section=settings'],
  ['section=nonsense&tab=models', 'section=settings&tab=models'],
  ['section=spaces', 'section=spaces'],
])('/settings?%s shows %s', (query, target) => {
  expect(sorted(settingsRouteQuery(query))).toEqual(sorted(target));
});

/**
 * Sorts by name and keeps repeated parameters, so a value that was appended instead of replaced
 * would make a case fail.
 */
function sorted(query: string): [string, string][] {
  const parameters = new URLSearchParams(query);
  parameters.sort();
  return [...parameters];
}
