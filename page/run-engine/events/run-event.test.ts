/*
 * Checks how raw journal events become canonical ones, and the helpers for times, redaction and
 * JSON comparison. The tables pair an input with the fields, error or text expected of it.
 */
import { expect, test } from 'vitest';
import { isSameJson } from '#page/foundation/json-value.ts';
import { normalizeLocalRunEvent, normalizeRunEvent, toIsoTime } from './run-event.ts';
import { redactRunPayload } from './secrets-in-events.ts';

/**
 * Has no project id: the local reader fills it in, while normalizeRunEvent refuses the same object
 * below.
 */
const wire = { event_id: 'e', run_id: 'r', event_type: 'run.completed' };

test.each([
  [{ sequence: 7 }, { runSequence: 7 }],
  [{ sequence: 7, run_sequence: 8 }, { runSequence: 8 }],
  [{ sequence: '7' }, { runSequence: 1 }],
  [{ project_id: 'other' }, { projectId: 'other' }],
  [{ payload: ['list'] }, { payload: {} }],
  [{ origin: 'moon' }, { origin: undefined }],
])('an event of the journal with %o is read as %o', (given, expected) => {
  // Passing text rather than an object also covers the JSON parsing.
  const text = JSON.stringify({ ...wire, ...given });
  expect(normalizeLocalRunEvent(text, 'p')).toMatchObject({ projectId: 'p', ...expected });
});

test.each([
  ['{', 'Transport message is not valid JSON'],
  [[], 'Transport message must be an object'],
  [wire, 'Canonical event requires event_id, project_id and run_id'],
])('%o is refused', (raw, reason) => {
  expect(() => normalizeRunEvent(raw)).toThrow(reason);
});

// The first two are the same instant in seconds and in milliseconds, told apart by size.
// Unreadable text falls back to the epoch.
test.each([
  [1_700_000_000, '2023-11-14T22:13:20.000Z'],
  [1_700_000_000_000, '2023-11-14T22:13:20.000Z'],
  ['2023-11-14T23:13:20+01:00', '2023-11-14T22:13:20.000Z'],
  ['soon', '1970-01-01T00:00:00.000Z'],
])('the time %o is %s', (time, iso) => {
  expect(toIsoTime(time)).toBe(iso);
});

test('listeners get no secrets and no endless payloads', () => {
  const deep = { a: { b: { c: { d: { e: { f: { g: 1 } } } } } } };
  // `keyboard` contains "key" but must stay readable, while case and hyphens don't hide `API-Key`.
  const secrets = { 'API-Key': 'x', access_token: 'x', nested: { apikey: 'x' }, keyboard: 'de' };
  expect(redactRunPayload(secrets)).toEqual({
    'API-Key': '[REDACTED]',
    access_token: '[REDACTED]',
    nested: { apikey: '[REDACTED]' },
    keyboard: 'de',
  });
  expect(redactRunPayload(deep)).toEqual({ a: { b: { c: { d: { e: { f: '[TRUNCATED]' } } } } } });
  expect(redactRunPayload(Array(150).fill(1))).toHaveLength(100);
});

// The order of keys doesn't matter, but that of list items does.
test.each([
  [{ a: 1, b: [2, { c: null }] }, { b: [2, { c: null }], a: 1 }, true],
  [[2, 3], [3, 2], false],
  [{ a: 1 }, { a: 1, b: 2 }, false],
  [{}, [], false],
])('%o and %o say the same: %s', (a, b, isSame) => {
  expect(isSameJson(a, b)).toBe(isSame);
});
