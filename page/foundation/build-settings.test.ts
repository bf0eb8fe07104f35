/*
 * Checks how host, build and default settings are merged, and which differences between settings
 * change the key derived from them.
 */
import { expect, test } from 'vitest';
import { readBuildSettings } from './build-settings.ts';
import { getApiEnvironmentKey } from './environment-key.ts';

test('settings of the host override those of the build, which override the defaults', () => {
  const build = {
    MODE: 'production',
    VITE_QUELIX_CLOUD_BASE_URL: 'https://build.example',
    VITE_QUELIX_WEBSITE_BASE_URL: 'https://site.example',
    VITE_QUELIX_IS_CODEX_SUBSCRIPTION_ENABLED: 'false',
  };
  // Only cloudBaseUrl is in both sources, so it alone shows the host winning.
  const settings = readBuildSettings({ cloudBaseUrl: 'https://host.example' }, build);
  // The text 'false' must become a boolean; the proxy address and the remote control flag, set
  // nowhere, show the defaults.
  expect(settings).toMatchObject({
    buildMode: 'production',
    cloudBaseUrl: 'https://host.example',
    websiteBaseUrl: 'https://site.example',
    isCodexSubscriptionEnabled: false,
    isRemoteControlAndPluginImportEnabled: true,
    proxyBaseUrl: '',
  });
});

test('the key of the services changes with them, not with the way they are written', () => {
  const key = (written: object) => getApiEnvironmentKey(readBuildSettings(written, { MODE: 'x' }));
  expect(key({})).toBe('mode:x|local:|base:|proxy:|backend:|stack:');
  // Trimming and lower-casing turn ' AB ' into 'ab', and the address loses its closing slash.
  expect(key({ authenticationProjectId: ' AB ', cloudBaseUrl: 'https://a.b/' })).toBe(
    key({ authenticationProjectId: 'ab', cloudBaseUrl: 'https://a.b' }),
  );
  expect(key({ cloudBaseUrl: 'https://a.b' })).not.toBe(key({ cloudBaseUrl: 'https://a.c' }));
});
