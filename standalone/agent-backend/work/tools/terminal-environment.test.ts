import { expect, test, vi } from 'vitest';
import { userVariables } from './terminal-environment.ts';

vi.mock(import('node:os'), async (load) => ({
  ...(await load()),
  userInfo() {
    throw new Error('uv_os_get_passwd returned ENOENT');
  },
}));

test('agents find programs for a user whom the system does not know', async () => {
  vi.stubEnv('SHELL', '');
  // Without the developer's own settings, the shell answers at once.
  vi.stubEnv('HOME', '/nowhere');
  expect(await userVariables()).toHaveProperty('PATH');
});
