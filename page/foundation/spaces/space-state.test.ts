/*
 * Checks the pure functions behind the page's Spaces: who sees what, how sessions from the cloud
 * merge, when a sync is due, and which Space is active. Each test builds its state through
 * `stateWith`, so the setup runs the same upserts that the page uses. Results are compared by
 * value, and by identity where an unchanged object must survive. One test sets the clock and puts
 * it back at its end.
 */
import { describe, expect, test, vi } from 'vitest';
import { applyHistoryDisplayNames } from './history-names.ts';
import { isDisposablePlaceholderSpace } from './listed-spaces.ts';
import type { ProjectMeta, Space } from './space-records.ts';
import {
  freshSpaceState,
  pickActiveSpaceId,
  resetForUser,
  type SpaceState,
  shouldSyncProjects,
  upsertProjectMetas,
  upsertSpaces,
} from './space-state.ts';
import { listVisibleSpaceProjects } from './visible-projects.ts';

/**
 * Belongs to user 7 unless told otherwise. `more` is spread last, so it can replace any field,
 * also with undefined.
 */
function space(id: string, more: Partial<Space> = {}): Space {
  const status = 'active';
  const known = { id, name: id, userId: 7, status, sourceType: 'blank', updatedAt: 1 } as const;
  return {
    ...known,
    rootPath: null,
    rootFingerprint: null,
    schemaVersion: 2,
    createdAt: 1,
    ...more,
  };
}

function project(id: string, more: Partial<ProjectMeta> = {}): ProjectMeta {
  const times = { createdAt: 1, updatedAt: 1 };
  return {
    id,
    spaceId: 'a',
    name: id,
    mode: null,
    workdirMode: null,
    status: 'active',
    ...times,
    ...more,
  };
}

/**
 * Names no synced Space, so `projectsSyncedAt` stays empty and each test decides itself what was
 * synced.
 */
function stateWith(spaces: Space[], projects: ProjectMeta[] = []): SpaceState {
  return upsertProjectMetas(upsertSpaces(freshSpaceState(), spaces), projects);
}

// The number 7 and the text '7' are the same user. Without a user, Spaces with no `userId` and
// those of 'local' show.
test.each<[number | null, string[]]>([
  [7, ['number', 'text']],
  [8, ['other']],
  [null, ['nobody', 'local']],
])('user %s sees only what is theirs', (userId, expected) => {
  const state = stateWith(
    [
      space('number'),
      space('text', { userId: '7' }),
      space('other', { userId: 8 }),
      space('nobody', { userId: undefined }),
      space('local', { userId: 'local' }),
    ],
    ['number', 'other', 'nobody'].map((spaceId) => project(`in ${spaceId}`, { spaceId })),
  );
  // The active Space belongs to user 7, so for the other two another has to be picked from their
  // own.
  const own = resetForUser({ ...state, activeSpaceId: 'number' }, userId);
  expect(Object.keys(own.spaces)).toEqual(expected);
  expect(Object.keys(own.projectIdIndex)).toEqual([`in ${expected[0]}`]);
  expect(expected).toContain(own.activeSpaceId);
});

describe('a session from the cloud', () => {
  const shown = { metadata: { historyDisplayName: ' Fix login ' } };

  // The session's id is 12, so 'Project 12' is a placeholder and gives way to the name from its
  // history, while 'Project 13' counts as a real name.
  test.each<[string, Partial<ProjectMeta> | null, Partial<ProjectMeta>, string]>([
    ['keeps the name that the user gave', { name: 'Report' }, { name: 'New Project' }, 'Report'],
    ['takes the new name', { name: 'Report' }, { name: 'Summary' }, 'Summary'],
    ['goes by its history', null, { name: 'Project 12', ...shown }, 'Fix login'],
    ['goes by its own name first', null, { name: 'Project 13', ...shown }, 'Project 13'],
  ])('%s', (_, earlier, incoming, expected) => {
    // The earlier record has metadata and the incoming one has none, which shows that a sync
    // without metadata doesn't erase it.
    const known = earlier ? [project('12', { metadata: { historyId: 'h' }, ...earlier })] : [];
    const state = stateWith([space('a')], known);
    const sync = { syncedSpaceId: 'a', replaceSpace: true };
    const synced = upsertProjectMetas(state, [project('12', incoming)], sync);
    expect(synced.projectsBySpaceId.a?.['12']?.name).toBe(expected);
    if (earlier) expect(synced.projectsBySpaceId.a?.['12']?.metadata).toEqual({ historyId: 'h' });
  });

  test('stays in one Space, and leaves with the sync that lacks it', () => {
    const state = stateWith(
      [space('a'), space('b')],
      [project('gone'), project('moved'), project('other', { spaceId: 'b' })],
    );
    // The answer for Space a lacks 'gone', which is removed, and says that 'moved' is now in b. It
    // must leave a and enter b in one step.
    const synced = upsertProjectMetas(state, [project('moved', { spaceId: 'b' })], {
      syncedSpaceId: 'a',
      replaceSpace: true,
    });
    expect(synced.projectIdIndex).toEqual({ moved: 'b', other: 'b' });
    // Space a keeps an empty record rather than none: its sessions are known, and there are none.
    expect(Object.keys(synced.projectsBySpaceId.a ?? {})).toEqual([]);
    expect(Object.keys(synced.projectsBySpaceId.b ?? {})).toEqual(['other', 'moved']);
  });

  test('that is unchanged leaves the state as it is', () => {
    const state = stateWith(
      [space('a')],
      [project('1', { metadata: { modelSelection: { id: 1 } } })],
    );
    // The clone has equal content but new objects, as a fresh answer would. Only a comparison by
    // content can find it unchanged.
    const synced = upsertProjectMetas(
      state,
      structuredClone([...Object.values(state.projectsBySpaceId.a ?? {})]),
      {
        syncedSpaceId: 'a',
        replaceSpace: true,
      },
    );
    // `toBe` rather than `toEqual`: the same object must come back, or components would render
    // again. The time of the sync may still change.
    expect(synced.projectsBySpaceId).toBe(state.projectsBySpaceId);
    expect(listVisibleSpaceProjects(synced.projectsBySpaceId, 'a')).toBe(
      listVisibleSpaceProjects(state.projectsBySpaceId, 'a'),
    );
  });

  // The limit includes the dots: 81 letters become 77 and '...', while 80 fit as they are.
  test.each([
    [80, 80],
    [81, 80],
  ])('without a name goes by its last prompt of %s letters, cut to %s', (given, kept) => {
    const history = { project_id: '1', project_name: 'Project 1', last_prompt: 'x'.repeat(given) };
    const [named] = applyHistoryDisplayNames([{ id: '1', name: '' } as never], [history as never]);
    expect(named?.name).toHaveLength(kept);
    expect(named?.name.endsWith('...')).toBe(given > kept);
    expect(named?.metadata.historyDisplayName).toBe(named?.name);
  });
});

// Without a nameless session the limit is 5 minutes, so 30 s is recent and 360 s is too old. A
// placeholder name lowers it to 10 s, and then 30 s is too old.
test.each<[string, number | undefined, string, boolean]>([
  ['never synced', undefined, 'Report', true],
  ['synced 30 s ago', 30, 'Report', false],
  ['synced 30 s ago, with a session that has no name yet', 30, 'new project', true],
  ['synced 6 min ago', 360, 'Report', true],
])('a Space %s', (_, secondsAgo, name, expected) => {
  vi.setSystemTime(1_000_000);
  const state = stateWith([space('a')], [project('1', { name })]);
  if (secondsAgo) state.projectsSyncedAt = { a: 1_000_000 - secondsAgo * 1000 };
  expect(shouldSyncProjects(state, 'a')).toBe(expected);
  vi.useRealTimers();
});

// Each row changes one thing about a Space that may be thrown away. The last value names the Space
// that was synced, by default the empty one itself.
test.each<[string, Partial<Space>, boolean, string?]>([
  ['made by the page and never used', {}, true],
  ['whose sessions aren’t known yet', {}, false, 'other'],
  ['with a name', { name: 'Notes' }, false],
  ['with a folder', { rootPath: '/notes' }, false],
  [
    'that the user made',
    { metadata: { createdFrom: 'home_hub', autoCreatedPlaceholder: true } },
    false,
  ],
  ['that is archived', { status: 'archived' }, false],
])('an empty Space %s', (_, more, isDisposable, syncedSpaceId = 'empty') => {
  // `more` replaces this metadata as a whole, so the row with metadata of its own repeats the flag
  // and differs only in `createdFrom`.
  const metadata = { createdFrom: 'top_bar', autoCreatedPlaceholder: true };
  const empty = space('empty', { name: 'Untitled Space', metadata, ...more });
  // A sync without sessions still enters the Space into `projectsBySpaceId`. When 'other' was
  // synced, 'empty' has no entry, and its sessions count as unknown.
  const { projectsBySpaceId } = upsertProjectMetas(stateWith([empty]), [], { syncedSpaceId });
  expect(isDisposablePlaceholderSpace(empty, projectsBySpaceId)).toBe(isDisposable);
});

// The legacy Space was used last, at 9, yet loses to 'new' at 5. In the last row 'new' is excluded
// and still wins: the exclusion only stops a Space from being kept as the current one.
test.each([
  ['old', undefined, 'old'],
  ['archived', undefined, 'new'],
  ['old', 'old', 'new'],
  [null, 'new', 'new'],
])('from %s, without %s, the user gets to %s', (current, excluded, expected) => {
  const { spaces } = stateWith([
    space('old'),
    space('new', { updatedAt: 5 }),
    space('legacy', { updatedAt: 9, sourceType: 'legacy' }),
    space('archived', { updatedAt: 9, status: 'archived' }),
  ]);
  expect(pickActiveSpaceId(spaces, current, excluded)).toBe(expected);
});
