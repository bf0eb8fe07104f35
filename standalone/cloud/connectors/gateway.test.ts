/*
 * Checks how accounts connect services, against a cloud that is started for each test with an
 * empty folder. `signUp` gives a function that acts for one user, and `connected` reads back which
 * services that user has, so the tests compare this list before and after each step. The last test
 * goes further and lets the agents' own `Connectors` fetch tools from the same cloud.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest';
import type { GatewayProvider } from '#api/connector-gateway.ts';
import { Connectors } from '../../agent-backend/work/tools/connectors/connectors-of-account.ts';
import { LongTexts } from '../../agent-backend/work/tools/long-results.ts';
import { startCloud } from '../server.ts';

let folder: string;
let cloud: Awaited<ReturnType<typeof startCloud>>;
let base: string;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quelix-gateway-'));
  cloud = await startCloud({ folder, port: 0, origins: ['https://page.test'], controlled: false });
  base = `http://127.0.0.1:${cloud.port}`;
});
afterEach(async () => {
  cloud.close();
  await rm(folder, { recursive: true });
});

async function signUp(email: string) {
  const user = { email, password: 'long enough' };
  const sent = { method: 'POST', body: JSON.stringify(user) };
  const { token } = await (await fetch(`${base}/api/v1/user/sign-up`, sent)).json();
  const headers = { Authorization: `Bearer ${token}` };
  const ask = async (method: string, path: string, body?: object) => {
    const sent = { method, headers, body: body && JSON.stringify(body) };
    const response = await fetch(`${base}/api/v1${path}`, sent);
    return { status: response.status, body: JSON.parse((await response.text()) || '{}') };
  };
  // The headers are attached to the function because the agents below need the user's token for
  // their own connection.
  return Object.assign(ask, { headers });
}

type User = Awaited<ReturnType<typeof signUp>>;

/**
 * Returns the names of the services that are connected and configured, and checks on the way that
 * the count in the answer fits its list.
 */
async function connected(user: User): Promise<string[]> {
  const { body } = await user('GET', '/connectors/providers');
  const providers: GatewayProvider[] = body.providers;
  expect(body.connected_count).toBe(providers.filter(({ connection }) => connection).length);
  return providers.flatMap(({ service, connection }) => (connection?.configured ? service : []));
}

test('an account is connected once, by the person who was sent to the consent page', async () => {
  const [ann, bob] = [await signUp('ann@example.test'), await signUp('bob@example.test')];
  const { body } = await ann('POST', '/connectors/oauth/authorizations', { service: 'notebook' });
  const address = body.authorization.authorizationUrl;
  // Sends what the form on the consent page would send. `fetch` doesn't set the origin of a page
  // here, so it is given by hand.
  const answer = (given: string, origin = base) =>
    fetch(address, {
      method: 'POST',
      headers: { Origin: origin },
      body: new URLSearchParams({ answer: given }),
    });

  expect(await (await fetch(address)).text()).toContain('May Quelix use your Notebook?');
  // The foreign answer must not use up the request either: the next one, from the right origin,
  // still succeeds.
  expect((await answer('yes', 'https://evil.test')).status).toBe(403);
  expect(await connected(ann)).toEqual([]);
  expect((await answer('yes')).status).toBe(200);
  // A consent can be answered once. The address is worthless afterwards, even for the same person.
  expect((await answer('yes')).status).toBe(404);
  expect(await connected(ann)).toEqual(['notebook']);
  expect(await connected(bob)).toEqual([]);

  expect((await ann('DELETE', '/connectors/connections/notebook')).status).toBe(204);
  expect(await connected(ann)).toEqual([]);
});

// Each row gives a service, a way to sign in, its values and the status. `notice_board` is refused
// both with a key that is too short and without one. `constructor` is a name that every plain
// object inherits, so a careless lookup would find something and not answer 404.
test.each([
  ['world_clock', 'no_auth', {}, 204],
  ['notice_board', 'api_key', { apiKey: 'our own key' }, 204],
  ['notice_board', 'api_key', { apiKey: 'short' }, 422],
  ['notice_board', 'no_auth', {}, 422],
  ['webhook', 'custom_credential', { address: 'javascript:alert()' }, 422],
  // This service needs the user's consent.
  ['notebook', 'oauth2', {}, 422],
  ['constructor', 'no_auth', {}, 404],
])('%s with %s and %j: %i', async (service, auth_type, values, status) => {
  const ann = await signUp('ann@example.test');
  const path = `/connectors/connections/${service}`;
  expect((await ann('PUT', path, { auth_type, values })).status).toBe(status);
  // A refused attempt must leave nothing behind, not even a connection that isn't configured.
  expect(await connected(ann)).toEqual(status === 204 ? [service] : []);
});

test('agents that are already at work get the tools of a service as soon as it is connected', async () => {
  const ann = await signUp('ann@example.test');
  const server = { url: `${base}/api/v1/connectors/mcp`, headers: ann.headers };
  const agents = new Connectors({}, { atFirst: 60_000, afterFailure: 0 });
  // Closes the connections even if an expectation fails before the end.
  onTestFinished(() => agents.close());
  // Asks the same `Connectors` again each time, as an agent at work does, so a change has to show
  // without a new start. The callbacks that use `expect.fail` make the test fail if listing the
  // tools calls them.
  const tools = () =>
    agents.tools(
      { ours: server },
      {
        ...{ session: '', longTexts: new LongTexts(folder, []), keepFile: expect.fail },
        ...{ isOurs: () => true, tell: expect.fail },
      },
    );
  const clock = '/connectors/connections/world_clock';

  expect(await tools()).toEqual({});
  await ann('PUT', clock, { auth_type: 'no_auth', values: {} });
  // Expects exactly one tool. Its name begins with `ours`, the key under which the server was
  // given, followed by the service.
  expect(Object.keys(await tools())).toEqual([expect.stringMatching(/^ours__world_clock_/)]);
  await ann('DELETE', clock);
  expect(await tools()).toEqual({});
});
