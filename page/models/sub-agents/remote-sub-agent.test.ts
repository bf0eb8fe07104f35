/*
 * Checks loading, storing, merging and fault finding against faked services. The first two tests
 * keep the agent in a plain array that plays the cloud, so they can assert what ends up stored and
 * how often. The last one runs `findFault` over a complete form with one field spoilt at a time.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { heldAnswer, startServices } from '#page/testing/services.ts';
import { findFault, loadRemoteSubAgent, storeRemoteSubAgent } from './remote-sub-agent.ts';
import { openSubAgentSettings } from './sub-agent-settings.ts';

afterEach(() => vi.unstubAllGlobals());

const PATH = '/api/v1/remote-sub-agent-providers';

/** A cloud that keeps the agent. */
function keepAgents() {
  // The tests hold this same array, so pushing to it or changing an entry acts as a save made
  // elsewhere.
  const items: Record<string, unknown>[] = [];
  const services = startServices({
    [`GET ${PATH}` as const]: () => ({ items }),
    [`POST ${PATH}` as const]: ({ body }: { body?: object }) => {
      items.push({ ...body, id: 7 });
      return { id: 7 };
    },
    // Changes the first entry whatever the id, which is enough as long as a test keeps a single
    // agent.
    [`PUT ${PATH}/{providerId}` as const]: ({ body }: { body?: object }) => {
      Object.assign(items[0] ?? {}, body);
      return {};
    },
    'POST /remote-sub-agent/validate': { is_valid: true, message: '' },
  });
  vi.spyOn(console, 'error').mockImplementation(() => {});
  return { items, services };
}

test('an agent of which only the answer was lost is saved all the same', async () => {
  const { items, services } = keepAgents();
  // Stores the agent and then fails, as when the connection breaks before the answer arrives.
  // Storing must find that entry and not create a second, hence the length of 1 below.
  services.answer(`POST ${PATH}`, ({ body }) => {
    items.push({ ...body, id: 7 });
    throw new TypeError('Failed to fetch');
  });
  const form = { ...(await loadRemoteSubAgent()), apiKey: 'sk', agentName: 'scout' };
  expect(await storeRemoteSubAgent(form)).toEqual({ ...form, provider_id: 7 });
  expect(items).toHaveLength(1);
});

test('a save keeps what another tab has changed, and what is typed until the user returns', async () => {
  const { items, services } = keepAgents();
  const settings = openSubAgentSettings();
  await settings.getState().load();
  settings.getState().change({ apiKey: 'sk', agentName: 'scout' });
  await settings.getState().save();

  // Acts as another tab. The form still has 'sk', which the user hasn't touched since the last
  // save, so the merge has to take 'newer'.
  Object.assign(items[0] ?? {}, { api_key: 'newer' });
  const tried = heldAnswer();
  // Holds the validation open, so that the typing and the leaving below fall in the middle of the
  // save.
  services.answer('POST /remote-sub-agent/validate', () => tried.promise);
  settings.getState().change({ agentName: 'ranger' });
  const saving = settings.getState().save();
  settings.getState().change({ pollIntervalSeconds: '9' });
  // Leaving during a save must keep the store, so opening the page again gives the very same one.
  settings.getState().dispose();
  expect(openSubAgentSettings()).toBe(settings);
  tried.give({ is_valid: true });
  await saving;
  expect(items).toMatchObject([{ api_key: 'newer', agent_name: 'ranger' }]);
  const { form } = settings.getState();
  expect(form).toMatchObject({ apiKey: 'newer', agentName: 'ranger', pollIntervalSeconds: '9' });
});

// The first row shows that the defaults for the host and both durations pass. A blank ' ' counts
// as missing, and '' is no duration because it converts to 0.
test.each([
  [{}, null],
  [{ agentName: ' ' }, 'setting.remote-sub-agent-required-fields'],
  [{ maxWallTimeSeconds: '-5' }, 'setting.remote-sub-agent-wrong-seconds'],
  [{ pollIntervalSeconds: 'abc' }, 'setting.remote-sub-agent-wrong-seconds'],
  [{ pollIntervalSeconds: '' }, 'setting.remote-sub-agent-wrong-seconds'],
])('what is wrong with %o: %s', async (change, expected) => {
  startServices({ [`GET ${PATH}` as const]: { items: [] } });
  const form = { ...(await loadRemoteSubAgent()), apiKey: 'sk', agentName: 'scout' };
  expect(findFault({ ...form, ...change })).toBe(expected);
});
