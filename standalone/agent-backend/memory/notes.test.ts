/*
 * Runs the notes store on real records in a temporary folder that is created before each test and
 * removed after it. The helpers work on one user's scope and build each action from an entry that
 * an earlier call returned, so the version it carries decides whether the next change is accepted.
 * The tests cover conflicting changes, the size limit, consolidation and the settling of diverging
 * versions.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { MemoryEntry, MemoryEntryAction, MemoryScope } from '#api/memory.ts';
import { Records } from '#disk/records.ts';
import { plainRequest } from '../trial-tasks/plain-request.ts';
import { Notes } from './notes.ts';
import { TaskMemory } from './task-memory.ts';

const MINE: MemoryScope = { scope_type: 'user', scope_id: '7' };
const BY_USER = { created_by: 'user', source_trust: 'user_confirmed', confirmed_by_user: true };
const BY_AGENT = { created_by: 'agent', source_trust: 'model_inferred', confirmed_by_user: false };

let folder: string;
let records: Records;
let notes: Notes;
let count = 0;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quelix-notes-'));
  open();
});
afterEach(async () => {
  records.close();
  await rm(folder, { recursive: true });
});

function open(): void {
  records = new Records(join(folder, 'records'));
  notes = new Notes(records);
}

/**
 * The counter isn't reset between tests and each call gives a new id, so two calls of `add` with
 * the same text make two notes.
 */
const requestId = () => `request ${++count}`;
const add = (content: string, origin = BY_USER) =>
  notes.add(MINE, { content, kind: 'fact', request_id: requestId() }, origin);
/**
 * An entry from before a change still carries the old version, which is how the tests provoke a
 * conflict.
 */
const to = ({ version }: MemoryEntry): MemoryEntryAction => ({
  expected_version: version,
  request_id: requestId(),
  reason: '',
});
const contents = (withArchived = false) =>
  notes.list(MINE, { withArchived }).map(({ content }) => content);

test('of two changes to the same version one succeeds, and the other reports a conflict', () => {
  const first = add('Tea');
  // Kept in a constant so that the same request id can be sent twice. It spreads the whole note
  // because an edit replaces the other fields too.
  const edit = { ...first, ...to(first), content: 'Green tea' };
  const edited = notes.edit(first.memory_id, edit);
  expect(() => notes.archive(first.memory_id, to(first))).toThrow('changed in another window');
  // The page repeats the request when it got no answer.
  expect(notes.edit(first.memory_id, edit)).toEqual(edited);
  expect(contents()).toEqual(['Green tea']);

  const told = () => new TaskMemory(notes, plainRequest({ user_id: 7 })).brief().text;
  expect(told()).toContain('Green tea');
  notes.changeSettings(MINE, { expected_revision: 0, use_enabled: false });
  expect(told()).toBe('');
  expect(() => notes.changeSettings(MINE, { expected_revision: 0, capture_enabled: true })).toThrow(
    'changed in another window',
  );
  records.close();
  // Opens the same folder again, so the checks below read what was stored.
  open();
  expect(contents()).toEqual(['Green tea']);
  expect(notes.state(MINE)).toMatchObject({ revision: 1, use_enabled: false });
});

test('a full memory accepts no more notes until something is archived', () => {
  const { token_limit } = notes.state(MINE);
  const long = 'x'.repeat(8192);
  // 8192 ASCII bytes count as 2048 tokens, so 48 notes take 98,304 of the 100,000 tokens, and a
  // 49th would need 100,352.
  for (let left = token_limit; left >= 2048; left -= 2048) add(long);
  const last = notes.list(MINE)[0] as MemoryEntry;
  expect(() => add(long)).toThrow('full');
  const archived = notes.archive(last.memory_id, to(last));
  add(long);
  // Takes the version that archiving returned. With the one in `last`, the version check would
  // refuse first, with another message.
  expect(() => notes.restore(last.memory_id, to(archived))).toThrow('full');
  expect(notes.state(MINE).current_token_count).toBeLessThanOrEqual(token_limit);
  expect(contents(true).length).toBe(contents().length + 1);
});

test('consolidating archives only duplicates that agents wrote', () => {
  add('I like tea', BY_AGENT);
  add('I like  TEA', BY_AGENT);
  add('i like tea');
  add('i like tea');
  add('Coffee', BY_AGENT);
  notes.consolidate(MINE, requestId());
  expect(contents().sort()).toEqual(['Coffee', 'i like tea', 'i like tea']);
});

test.each([
  ['local', 'Tea'],
  ['cloud', 'Cocoa'],
] as const)('a note changed on two devices keeps the %s version', (decision, kept) => {
  const local_entry = add('Tea');
  // The cloud version has no `memory_id`, so settling has to find the note through the local one.
  const conflict = {
    ...MINE,
    reconciliation_id: 'c',
    local_entry,
    cloud_entry: { content: 'Cocoa' },
  };
  records.table('memory_conflicts').put('c', conflict);
  expect(notes.conflictsOf(MINE)).toHaveLength(1);
  notes.settle('c', decision);
  expect([contents(), notes.conflictsOf(MINE)]).toEqual([[kept], []]);
});
