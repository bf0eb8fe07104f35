import { expect, test } from 'vitest';
import { findFolders } from '#host/folders.ts';
import { backendEnvironment } from './environment.ts';

const folders = findFolders({ platform: 'linux', env: {}, home: '/home/me' });

test("the backend gets the host's values, never those from the host's own environment", () => {
  const env = backendEnvironment(
    {
      Path: '/usr/bin',
      QUELIX_BROKER_URL: 'http://elsewhere',
      http_proxy: 'http://old.test',
      no_proxy: 'intranet.test',
    },
    {
      port: 5003,
      secrets: { capability: 'secret' },
      folders,
      surroundings: { pageOrigin: 'https://page.test', proxy: 'http://new.test' },
    },
  );
  expect(env).toEqual({
    Path: '/home/me/.quelix/bin:/usr/bin',
    QUELIX_BACKEND_PORT: '5003',
    QUELIX_PAGE_ORIGINS: 'https://page.test',
    QUELIX_LOCAL_CAPABILITY: 'secret',
    QUELIX_HOME: '/home/me/.quelix',
    QUELIX_DATA: '/home/me/quelix',
    HTTP_PROXY: 'http://new.test',
    http_proxy: 'http://new.test',
    HTTPS_PROXY: 'http://new.test',
    https_proxy: 'http://new.test',
    NO_PROXY: 'intranet.test,localhost,127.0.0.1,::1',
    no_proxy: 'intranet.test,localhost,127.0.0.1,::1',
    NODE_USE_ENV_PROXY: '1',
    NODE_USE_SYSTEM_CA: '1',
  });
});
