import { expect, test } from 'vitest';
import { readCommandLine, readSettings } from './settings.ts';

test('an empty variable counts as not set', () => {
  const env = { QUELIX_PAGE_URL: 'http://localhost:5173', QUELIX_USER_DATA: '' };
  expect(readSettings(env)).toMatchObject({
    pageUrl: 'http://localhost:5173',
    userDataFolder: null,
  });
});

test('a link is found wherever the system puts it on the command line', () => {
  expect(readCommandLine(['--flag', 'QUELIX://oauth?code=1', '--enable-devtools'])).toEqual({
    developer: true,
    deepLink: 'QUELIX://oauth?code=1',
  });
  expect(readCommandLine(['https://example.com/?next=quelix://x'])).toEqual({
    developer: false,
    deepLink: null,
  });
});
