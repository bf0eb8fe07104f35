/*
 * Checks `honestText` in both directions: a text that names another site is replaced by the real
 * address, and other texts come back unchanged.
 */
import { expect, test } from 'vitest';
import { honestText } from './honest-links.ts';

/**
 * `URL` puts a slash before the query, so the expected text differs from the target passed below.
 */
const REAL = 'http://evil.example/?k=secret';

test.each([
  ['https://bank.example/statement', REAL],
  ['Statement: https://bank.example/statement', `Statement: ${REAL}`],
  ['bank.example', REAL],
  ['www.bank.example/statement', REAL],
  ['ht\u200btps://ba\u00adnk.example', REAL],
  ['https:\\\\bank.example', REAL],
  ['https://evil.example.bank.example', REAL],
  ['https://bank.example@evil.example', REAL],
])('a link to another site that says "%s" says "%s"', (text, shown) => {
  expect(honestText(text, 'http://evil.example?k=secret')).toBe(shown);
});

// Subdomains match either way, endings such as md and tf count as files, and '#statement' can't be
// parsed as an address by itself.
test.each([
  ['https://bank.example/…', 'https://www.bank.example/statement?week=9'],
  ['bank.example', 'https://docs.bank.example/'],
  ['Your statement', 'https://bank.example/'],
  ['README.md', 'https://code.example/tea/README.md'],
  ['main.tf', 'https://code.example/tea/main.tf'],
  ['Array.prototype.map', 'https://docs.example/map'],
  ['https://bank.example', '#statement'],
])('"%s" stays as the text of a link to %s', (text, target) => {
  expect(honestText(text, target)).toBe(text);
});
