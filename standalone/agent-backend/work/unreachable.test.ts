import { createServer } from 'node:https';
import { expect, onTestFinished, test } from 'vitest';
import { listenOnLoopback } from '#loopback/listen.ts';
import { findOutsideServices } from '../outside-services.ts';
import { tryRemoteAgent } from './remote-agent.ts';
import { Connectors } from './tools/mcp-tools.ts';
import { searchTools } from './tools/web-search.ts';

/** From an authority that only this test knows, like those of companies. */
const CERTIFICATE = {
  key: `-----BEGIN PRIVATE KEY-----
MIGHAgEAMBMGByqGSM49AgEGCCqGSM49AwEHBG0wawIBAQQgart8OM0Bv8xD13Zs
5Tx4lkwvxOSd+sX24+ALgCSlihahRANCAARMdaIB2tV05g0sYS8iNeW4fEfOQExu
SM5IOdefxu4k4CAAjYcHIVKNDlpvvRuCpjpA9siVY8uRXFr2Vh4uIs7A
-----END PRIVATE KEY-----`,
  cert: `-----BEGIN CERTIFICATE-----
MIIBfDCCASOgAwIBAgIUSp/jiweKtLmsBTL/hIdZ/lpYw4kwCgYIKoZIzj0EAwIw
EzERMA8GA1UEAwwIdGVhLnRlc3QwIBcNMjYxMjI3MTk0MjE3WhgPMjEyNjEyMDMx
OTQyMTdaMBMxETAPBgNVBAMMCHRlYS50ZXN0MFkwEwYHKoZIzj0CAQYIKoZIzj0D
AQcDQgAETHWiAdrVdOYNLGEvIjXluHxHzkBMbkjOSDnXn8buJOAgAI2HByFSjQ5a
b70bgqY6QPbIlWPLkVxa9lYeLiLOwKNTMFEwHQYDVR0OBBYEFPepdip6rLcU7jsN
GqGoEZS8Rg1kMB8GA1UdIwQYMBaAFPepdip6rLcU7jsNGqGoEZS8Rg1kMA8GA1Ud
EwEB/wQFMAMBAf8wCgYIKoZIzj0EAwIDRwAwRAIgOOKjXozaKLp5Jg+Tt5kNBFTp
MYXZ+0Xf6+Z/6Iv38goCIBYpHP6BHKi05rDYnGSquMGe3aYiyCzgtc6TQckdynH2
-----END CERTIFICATE-----`,
};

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
