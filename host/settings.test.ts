/*
 * Checks how environment variables and command line parameters are read, and that writeCommandLine
 * and readCommandLine agree with each other.
 */
import { expect, test } from 'vitest';
import { readCommandLine, readSettings, writeCommandLine } from './settings.ts';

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
    failedUpdate: null,
  });
  // Only a parameter that begins with the scheme counts, not one that contains it.
  expect(readCommandLine(['https://example.com/?next=quelix://x'])).toEqual({
    developer: false,
    deepLink: null,
    failedUpdate: null,
  });
});

// The version ends at the first space and the rest is joined again, so a reason keeps its spaces.
test.each([
  { developer: true, failedUpdate: { version: '1.2.0', reason: 'No display, no window' } },
  { developer: false, failedUpdate: { version: '1.2.0', reason: '' } },
])('the application starts again with %o', (again) => {
  expect(readCommandLine(writeCommandLine(again))).toEqual({ deepLink: null, ...again });
});
