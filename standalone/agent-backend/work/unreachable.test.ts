import { createServer } from 'node:https';
import { expect, onTestFinished, test } from 'vitest';
import { listenOnLoopback } from '#loopback/listen.ts';
import { findOutsideServices } from '../outside-services.ts';
import { CERTIFICATE } from '../trial-tasks/company-network.ts';
import { tryRemoteAgent } from './remote-agent.ts';
import { Connectors } from './tools/mcp-tools.ts';
import { searchTools } from './tools/web-search.ts';

const { signal } = new AbortController();
const how = { signal, print() {}, wrote() {} };

function search(address: string, config: Record<string, string>) {
  const services = { ...findOutsideServices({}), querit: address, queritWithoutKey: address };
  const { search_web } = searchTools({ QUERIT_ENABLED: 'true', ...config }, services);
  return search_web?.use({ query: 'tea' }, how);
}

test.each<[string, (address: string) => Promise<unknown> | undefined]>([
  ['search', (address) => search(address, { QUERIT_API_KEY: 'querit-key' })],
  ['search without a key', (address) => search(address, {})],
  ['hosted connectors', (url) => new Connectors().describe('tea', { url })],
  [
    'remote agents',
    (base_url) => tryRemoteAgent({ api_key: '', base_url, agent_name: 'Scout' }, signal),
  ],
])('%s names an unknown certificate as the reason', async (_, ask) => {
  const service = createServer(CERTIFICATE);
  const port = await listenOnLoopback(service);
  onTestFinished(() => void service.close());
  await expect(ask(`https://127.0.0.1:${port}`)).rejects.toThrow(
    /can't be reached \(self-signed certificate\)\.$/,
  );
});
