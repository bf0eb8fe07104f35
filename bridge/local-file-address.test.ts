/*
 * Checks that a path comes back unchanged from either address, and which addresses name no local
 * file.
 */
import { expect, test } from 'vitest';
import { localFilePath, toLocalFileTwin, toLocalFileUrl } from './local-file-address.ts';

// The backslash in `a\b.png` survives because that path starts with a slash; otherwise it would
// become a slash.
test.each([
  '/home/me/a file #1 100%?.html',
  '/home/me/ä+b&path=c',
  '/home/me/a\\b.png',
  'C:/data/report.pdf',
  '//server/share/x',
])('the path %s survives both addresses', (path) => {
  expect(localFilePath(toLocalFileUrl(path))).toBe(path);
  expect(localFilePath(toLocalFileTwin(path))).toBe(path);
});

test('a path of the other kind is written the same way', () => {
  expect(toLocalFileUrl('C:\\data\\report.pdf')).toBe(
    'localfile://preview/?path=C%3A%2Fdata%2Freport.pdf',
  );
  expect(toLocalFileUrl('HTTPS://example.test/a.png')).toBe('HTTPS://example.test/a.png');
});

// An unknown host counts as the first folder, so `Users` returns to the path. `%ff` isn't valid
// UTF-8 and gives null, as does a host that merely begins like the twin's.
test.each([
  ['localfile://preview/home/me/My%20Project/a.png', '/home/me/My Project/a.png'],
  ['localfile://preview/C:/out/a.png', 'C:/out/a.png'],
  ['localfile://Users/me/a.png', '/Users/me/a.png'],
  ['https://localfile.app.internal/?path=%2Fa.pdf#page=2', '/a.pdf'],
  ['localfile://preview/%ff', null],
  ['https://localfile.app.internal.test/?path=%2Fa', null],
  ['file:///etc/passwd', null],
  ['no address', null],
])('%s names %s', (address, path) => {
  expect(localFilePath(address)).toBe(path);
});
