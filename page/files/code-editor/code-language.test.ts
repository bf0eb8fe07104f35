/*
 * Checks which language a path leads to when names and extensions compete.
 */
import { expect, test } from 'vitest';
import { codeLanguageForPath } from './code-language.ts';

/**
 * 'build.txt' also ends in '.txt', and '.ts' belongs to two languages: the whole name wins, then
 * the earlier language.
 */
const LANGUAGES = [
  { id: 'plain', extensions: ['.txt'] },
  { id: 'docker', filenames: ['Dockerfile', 'build.txt'], extensions: ['.docker'] },
  { id: 'types', extensions: ['.TS', '.d.ts'] },
  { id: 'late', extensions: ['.ts'] },
];

test.each([
  ['', 'plaintext'],
  ['src/', 'plaintext'],
  ['src\\DOCKERFILE', 'docker'],
  ['a/build.txt', 'docker'],
  ['a/index.d.ts', 'types'],
  ['a/INDEX.ts', 'types'],
  ['.ts', 'plaintext'],
  ['notes', 'plaintext'],
])('the language of "%s" is %s', (path, language) => {
  expect(codeLanguageForPath(path, LANGUAGES)).toBe(language);
});
