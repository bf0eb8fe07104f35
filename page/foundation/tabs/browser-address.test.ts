/*
 * Passes typed text through the real address functions and compares whole results, so the refusals
 * also depend on the wording that `translate` returns.
 */
import { expect, test } from 'vitest';
import { buildSettings } from '../build-settings.ts';
import { canonicalBrowserUrl, normalizeBrowserUrl } from './browser-address.ts';

/**
 * The result is compared with `url.href`, so the search address must be one that URL parsing
 * leaves unchanged.
 */
const search = (words: string) => buildSettings.webSearchUrl + encodeURIComponent(words);
const OTHER_SCHEME = 'Only HTTP and HTTPS URLs are supported';

// 172.20 gets http because only 172.16 to 172.31 count as local, and its port 80 vanishes as the
// default of http.
test.each([
  [' example.com ', 'https://example.com/'],
  ['HTTP://example.com/a b', 'http://example.com/a%20b'],
  ['localhost:3000/x', 'http://localhost:3000/x'],
  ['192.168.1.5', 'http://192.168.1.5/'],
  ['172.20.0.1:80', 'http://172.20.0.1/'],
  ['172.32.0.1', 'https://172.32.0.1/'],
  ['[::1]:8080', 'http://[::1]:8080/'],
  ['10.example.com', 'https://10.example.com/'],
  ['build-box:8080/job', 'https://build-box:8080/job'],
  ['localhost.example.com', 'https://localhost.example.com/'],
  ['en.wikipedia.org/wiki/Help:Contents', 'https://en.wikipedia.org/wiki/Help:Contents'],
  ['a.com?from=https://b.com', 'https://a.com/?from=https://b.com'],
  ['weather', search('weather')],
  ['what is a.b?', search('what is a.b?')],
  ['note: buy milk', search('note: buy milk')],
])('%s means %s', (typed, url) => {
  expect(normalizeBrowserUrl(typed)).toEqual({ ok: true, url });
});

test.each([
  ['  ', 'URL is required'],
  ['file:///etc/passwd', OTHER_SCHEME],
  ['javascript:alert(1)', OTHER_SCHEME],
  ['ftp://a b', OTHER_SCHEME],
  ['https://', 'Invalid URL'],
])('%s is refused: %s', (typed, error) => {
  expect(normalizeBrowserUrl(typed)).toEqual({ ok: false, error });
});

test('a slash at the end of a path does not make it another page', () => {
  expect(canonicalBrowserUrl('a.com/b/?q=1')).toBe(canonicalBrowserUrl('https://a.com/b?q=1'));
  // The root path keeps its slash; only longer paths lose theirs.
  expect(canonicalBrowserUrl('a.com')).toBe('https://a.com/');
  expect(canonicalBrowserUrl('mailto:me')).toBeNull();
});
