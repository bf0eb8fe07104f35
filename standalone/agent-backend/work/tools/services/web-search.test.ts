import { afterEach, expect, test } from 'vitest';
import { findOutsideServices } from '../../../outside-services.ts';
import {
  type OutsideStandIn,
  startOutsideServices,
} from '../../../trial-tasks/outside-stand-in.ts';
import { searchTools } from './web-search.ts';

let outside: OutsideStandIn;
afterEach(() => outside.close());

async function search(config: Record<string, string>): Promise<unknown> {
  const { search_web } = searchTools(config, findOutsideServices(outside.env));
  const how = { signal: new AbortController().signal, print() {}, wrote() {} };
  // Errors become their message, so that the tests can compare them like results.
  return search_web?.use({ query: 'milk' }, how).catch(({ message }) => message);
}

const querit = { QUERIT_ENABLED: 'true' };
const google = { GOOGLE_API_KEY: 'google-key', SEARCH_ENGINE_ID: 'engine' };

test('Querit finds something without a key', async () => {
  outside = await startOutsideServices();
  expect(await search(querit)).toBe('Milk\nhttps://milk.test');
  // The MCP client also sends other messages, such as those that open the connection, so the call
  // has to be picked out.
  const call = outside.seen.map(({ body }) => body).find((body) => body.includes('tools/call'));
  expect(call).toContain('{"name":"querit_search","arguments":{"query":"milk"}}');
});

// The first refusal comes with status 200 and is recognized by its `error_code`. The key in its
// message must be replaced. The last one has status 403, but gets Google's own advice instead of
// the hint about the key.
test.each([
  [
    'a wrong key',
    { ...querit, QUERIT_API_KEY: 'querit-key' },
    { '/v1/search': [200, { error_code: 401, error_msg: 'Unknown key querit-key' }] },
    'Querit refused the request: Unknown key …\nCheck the key in Settings > Connectors.',
  ],
  [
    'too many searches without a key',
    querit,
    { '/mcp': [429, {}] },
    /^Querit refused the request: HTTP 429\nWithout a key, .* You can enter one in Settings/,
  ],
  [
    'the end of a service',
    google,
    { '/customsearch/v1': [403, { error: { status: 'PERMISSION_DENIED', message: 'No access' } }] },
    /^Google refused the request: No access\nGoogle's search is closed to new customers/,
  ],
] as const)('the user reads what to do about %s', async (_, config, refusals, told) => {
  outside = await startOutsideServices(refusals as never);
  expect(await search(config)).toMatch(told);
});
