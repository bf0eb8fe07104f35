import { expect, test } from 'vitest';
import { choosePreviewMode, normalizePreviewType } from './preview-limits.ts';

const MIB = 1_048_576;

test.each([
  ['csv', null, 'bounded-csv', 2 * MIB],
  ['.TSV', 900 * MIB, 'bounded-csv', 2 * MIB],
  ['pdf', 100 * MIB, 'range-pdf', 100 * MIB],
  ['pdf', 100 * MIB + 1, 'too-large', 100 * MIB],
  ['pdf', null, 'metadata-unavailable', 100 * MIB],
  ['mp4', null, 'stream-media', null],
  ['png', 25 * MIB, 'stream-media', 25 * MIB],
  ['png', 25 * MIB + 1, 'too-large', 25 * MIB],
  ['png', null, 'metadata-unavailable', 25 * MIB],
  ['html', MIB, 'full', MIB],
  ['html', MIB + 1, 'bounded-text', MIB],
  ['html', null, 'bounded-text', MIB],
  ['htm', 1, 'bounded-text', MIB],
  ['md', 0, 'full', MIB],
  ['docx', 20 * MIB, 'full', 20 * MIB],
  ['docx', null, 'metadata-unavailable', 20 * MIB],
  ['application/vnd.ms-excel', 1, 'bounded-text', MIB],
  ['', 1, 'bounded-text', MIB],
])('a file of type "%s" with %s bytes is %s', (type, size, outcome, limit) => {
  const mode = choosePreviewMode(type, { size });
  expect('reason' in mode ? mode.reason : mode.mode).toBe(outcome);
  expect(mode.limit).toBe(limit);
});

test('a PDF that can only be fetched whole is blocked, for its size first', () => {
  const reason = (size: number) => choosePreviewMode('pdf', { size, supportsRanges: false });
  expect(reason(1)).toMatchObject({ mode: 'blocked', reason: 'unsupported' });
  expect(reason(101 * MIB)).toMatchObject({ mode: 'blocked', reason: 'too-large' });
});

test.each([
  [' .PDF ', 'pdf'],
  ['application/pdf', 'pdf'],
  ['application/csv; charset=utf-8', 'csv'],
  ['text/csv', 'csv'],
  ['text/html', 'txt'],
  ['image/png', 'image/png'],
])('the type "%s" counts as "%s"', (type, key) => {
  expect(normalizePreviewType(type)).toBe(key);
});
