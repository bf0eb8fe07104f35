import { afterEach, expect, test, vi } from 'vitest';
import { startServices } from '#page/testing/services.ts';
import { findFault, loadRemoteSubAgent, storeRemoteSubAgent } from './remote-sub-agent.ts';

afterEach(() => vi.unstubAllGlobals());

const PATH = '/api/v1/remote-sub-agent-providers';

test('a stored agent is updated rather than created again, even after a lost answer', async () => {
  const items: { id: number }[] = [];
  const services = startServices({
    [`GET ${PATH}` as const]: () => ({ items }),
    [`POST ${PATH}` as const]: ({ body }: { body?: object }) => {
      items.push({ ...body, id: 7 });
      throw new TypeError('Failed to fetch');
    },
    [`PUT ${PATH}/{providerId}` as const]: { id: 7 },
  });
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const form = { ...(await loadRemoteSubAgent()), apiKey: 'sk', agentName: 'scout' };
  await expect(storeRemoteSubAgent(form)).rejects.toThrow();
  expect(await storeRemoteSubAgent(form)).toEqual({ ...form, provider_id: 7 });
  expect(services.names.at(-1)).toBe(`PUT ${PATH}/7`);
});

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
