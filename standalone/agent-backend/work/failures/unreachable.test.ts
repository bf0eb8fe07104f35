import { createServer as createProxy } from 'node:http';
import { createServer } from 'node:https';
import { expect, onTestFinished, test } from 'vitest';
import { openRoutes } from '#loopback/internet.ts';
import { listenOnLoopback } from '#loopback/listen.ts';
import { findOutsideServices } from '../../outside-services.ts';
import { CERTIFICATE } from '../../trial-tasks/company-network.ts';
import { Connectors } from '../tools/connectors/connectors-of-account.ts';
import { tryRemoteAgent } from '../tools/services/remote-agent.ts';
import { searchTools } from '../tools/services/web-search.ts';
import { unreachable } from './unreachable.ts';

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

test("an old password for the company's proxy is named as the reason", async () => {
  const proxy = createProxy().on('connect', (_, client) =>
    client.end('HTTP/1.1 407 Proxy Authentication Required\r\n\r\n'),
  );
  const port = await listenOnLoopback(proxy);
  onTestFinished(() => void proxy.close());
  const dispatcher = await openRoutes({}, `http://ann:old@127.0.0.1:${port}`);
  const { fetch } = await import('undici');
  const error = await fetch('https://tea.test', { dispatcher }).catch((reason) => reason);
  expect(unreachable('Tea', error).message).toBe(
    "Tea can't be reached (the proxy refuses the user name or password).",
  );
});
