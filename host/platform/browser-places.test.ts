/*
 * Builds small trees of empty files in a temporary folder and passes `findBrowserPath` an
 * environment that points into them. The environment is a literal, so the PATH of the machine
 * doesn't count. The folder is made anew before each test and deleted after it, and results are
 * compared with the paths that `install` returned.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { profilesPlace } from '#browsers/snap.mjs';
import { findBrowserPath } from './browser-places.mjs';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'browser-places-'));
});
afterEach(() => rmSync(folder, { recursive: true }));

/**
 * Executable by default, because a file without that permission isn't accepted as a program.
 */
function install(path: string, mode = 0o755) {
  const file = join(folder, path);
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, '', { mode });
  return file;
}

test('takes the preferred browser on the PATH, whichever folder comes first', () => {
  install('a/google-chrome');
  const chromium = install('b/chromium');
  // Names are tried before folders, so `chromium` in the second folder beats `google-chrome` in
  // the first. The empty entry between the colons is dropped; joined with a name, it would mean
  // the working directory.
  const env = { PATH: `${folder}/a::${folder}/b` };
  expect(findBrowserPath({ env, platform: 'linux' })).toBe(chromium);
});

test('a snap comes last, and its profiles are where it may write', () => {
  install('usr/bin/snap');
  mkdirSync(join(folder, 'snap/bin'), { recursive: true });
  const snap = join(folder, 'snap/bin/chromium');
  symlinkSync(join(folder, 'usr/bin/snap'), snap);
  const script = install('a/chromium-browser');
  writeFileSync(script, '#!/bin/sh\nexec /snap/bin/chromium "$@"');
  const find = (PATH: string) => findBrowserPath({ env: { PATH }, platform: 'linux' });
  const edge = install('b/microsoft-edge');
  // The snap is found first, but Edge is the first find that isn't one.
  expect(find(`${folder}/snap/bin:${folder}/a:${folder}/b`)).toBe(edge);

  const places = [snap, script, edge].map((browser) =>
    profilesPlace(browser, '/home/ann/.config/quelix/profiles', '/home/ann'),
  );
  const inSnap = '/home/ann/snap/chromium/common/home/ann/.config/quelix/profiles';
  expect(places).toEqual([inSnap, inSnap, '/home/ann/.config/quelix/profiles']);
});

test("programs that can't be run are skipped", () => {
  install('a/chromium', 0o644);
  // A folder passes the check for the execute permission, so only the check for a regular file
  // rules it out.
  mkdirSync(join(folder, 'b/chromium'), { recursive: true });
  const chrome = install('b/google-chrome');
  const env = { PATH: `${folder}/a:${folder}/b` };
  expect(findBrowserPath({ env, platform: 'linux' })).toBe(chrome);
});

test('the setting overrides everything else', () => {
  install('bin/chromium');
  const own = install('own/my-browser');
  const find = (QUELIX_BROWSER: string) =>
    findBrowserPath({
      env: { PATH: `${folder}/bin:${folder}/own`, QUELIX_BROWSER },
      platform: 'linux',
    });
  expect(find(own)).toBe(own);
  expect(find('my-browser')).toBe(own);
  // Null although `bin/chromium` is on the PATH: a setting that leads nowhere has no fallback.
  expect(find(`${folder}/missing`)).toBeNull();
  expect(find('missing')).toBeNull();
});

test.each([
  ['win32', 'Google/Chrome/Application/chrome.exe', 'LOCALAPPDATA'],
  ['win32', 'Microsoft/Edge/Application/msedge.exe', 'ProgramFiles(x86)'],
  ['darwin', 'Applications/Google Chrome.app/Contents/MacOS/Google Chrome', 'HOME'],
])('knows the usual place on %s: %s', (platform, place, variable) => {
  // Without a PATH, only the usual places below the given variable can lead to this file.
  const browser = install(place);
  expect(findBrowserPath({ env: { [variable]: folder }, platform })).toBe(browser);
});
