/*
 * Tests scanChanges against its three sources: versions kept in Git, backup copies beside the
 * files, and overlays not yet applied. The first test runs real Git commands and takes their
 * output as the truth for statuses, line counts and texts. The other two use a fake host built
 * from a map of paths to contents, and check how each local file is classified. All start from the
 * same place object and override only what their case needs.
 */
import { Buffer } from 'node:buffer';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import type { Overlay } from '#api/cloud.ts';
import type { FileBackups } from '#bridge/records.ts';
import { authStore } from '#page/foundation/account/auth-store.ts';
import { setConnectionConfig } from '#page/foundation/requests/connection.ts';
import { startServices } from '#page/testing/services.ts';
import {
  app,
  folder,
  git,
  prepareTrialSpace,
  run,
  USER,
  write,
} from '../../../standalone/agent-backend/versions/trial-space.ts';
import { readLocalSides } from './read-sides.ts';
import type { ReviewFile } from './review-file.ts';
import { type ReviewPlace, scanChanges } from './scan-changes.ts';

prepareTrialSpace();
// Takes the replaced fetch away again, so that one test's routing doesn't reach the next.
afterEach(() => vi.unstubAllGlobals());

const place: ReviewPlace = {
  runId: 'r1',
  projectId: 'p1',
  spaceId: 's1',
  spaceRoot: '/space',
  user: USER,
  hasOverlays: false,
  taskFilePaths: [],
  editedFilePaths: [],
};

/** The local files of a computer, by path. */
function hostWith(files: Record<string, string>) {
  // Backups are recognised by name: the full path, a dot, anything, then .bak.
  const backupsOf = (path: string) =>
    Object.keys(files).filter((one) => one.startsWith(`${path}.`) && one.endsWith('.bak'));
  // Counts characters, which equals bytes for the plain ASCII contents used here.
  const sizeOf = (path: string) => files[path]?.length ?? 0;
  const desktopApi = {
    // A missing file reports null as its size, which keeps it apart from an empty one with 0.
    reviewListBackups: async (paths: string[]): Promise<FileBackups[]> =>
      paths.map((path) => ({
        path,
        exists: path in files,
        size: path in files ? sizeOf(path) : null,
        backups: backupsOf(path).map((backup) => ({ path: backup, size: sizeOf(backup) })),
      })),
    readFile: async (path: string) => {
      const data = Buffer.from(files[path] ?? '');
      return { success: true as const, data, size: data.length };
    },
  };
  // Only two methods are faked, hence the cast. The added type keeps desktopApi from being
  // optional, so that a test can pass it straight to readLocalSides.
  return { desktopApi } as unknown as Parameters<typeof scanChanges>[1] & {
    desktopApi: typeof desktopApi;
  };
}

test('shows exactly the files, lines and texts that Git finds', async () => {
  authStore.setState(USER);
  setConnectionConfig({ backendEndpoint: 'http://localhost:5001' });
  // Requests go to the backend app in this process, with no server listening. Only path and query
  // are passed on; the host name plays no part.
  vi.stubGlobal('fetch', async (address: string, init: RequestInit) => {
    const { pathname, search } = new URL(address);
    return app.request(pathname + search, init);
  });
  await write({ 'old.txt': 'one\r\ntwo\r\n', 'gone.txt': 'gone\n', 'kept.txt': 'same\n' });
  git('init', '-b', 'main');
  git('add', '.');
  git('commit', '-m', 'First');
  // Returning true says that a new scan will follow.
  const lookAgain = vi.fn(() => true);
  let atFirst: ReviewFile[] = [];
  await run(
    'r1',
    () => rm(join(folder, 'gone.txt')),
    async () => {
      atFirst = (await scanChanges(place, {}, undefined, lookAgain)).files;
      await write({
        'old.txt': '\uFEFFone\n2\n',
        'new folder/ä "b".md': '# New\n',
        'picture.png': Buffer.from([137, 80, 0, 1]),
      });
    },
  );
  // An agent has written since, and the user looks at another file.
  void atFirst[0]?.loadContent?.();
  // The load above can't be awaited: once lookAgain has returned true, its promise never settles.
  // A call to lookAgain is the sign that the request was answered with 409.
  await expect.poll(() => lookAgain.mock.calls).toHaveLength(1);
  // Stages the new files too, as diff --cached compares the index with HEAD and leaves out
  // untracked ones.
  git('add', '.');

  const { files, totals, reviewIdentity } = await scanChanges(place, {}, undefined);
  const { baseCommit = '' } = reviewIdentity ?? {};
  // With -z, entries end in a NUL and paths come unquoted, which the name with a space, umlaut and
  // quotation marks needs. Without renames, a deletion and an addition remain two entries.
  const diff = (...options: string[]) =>
    git('diff', '--cached', '--no-renames', '-z', ...options).split('\0');
  const letters = { added: 'A', modified: 'M', deleted: 'D' };
  const statuses = files.map(({ status, path }) => `${letters[status]} ${path}`);
  const found = diff('--name-status');
  // Status and path alternate in the output: "M", "old.txt" becomes "M old.txt" at the odd index.
  // The empty string after the last NUL has an even index and drops out.
  expect(statuses.sort()).toEqual(
    found.flatMap((one, at) => (at % 2 ? `${found[at - 1]} ${one}` : [])).sort(),
  );
  const counts = diff('--numstat').map((line) => line.split('\t').map(Number));
  // Binary files have "-" in both columns, which becomes NaN and counts as 0. Here old.txt gives 2
  // and 2, gone.txt 0 and 1, the new text 1 and 0: 3 added, 3 removed.
  const sum = (column: number) => counts.reduce((all, line) => all + (line[column] || 0), 0);
  expect(totals).toEqual({ added: sum(0), removed: sum(1) });

  // An empty commit makes ":path", Git's name for the staged version. A side that doesn't exist
  // isn't asked for, as git show would fail.
  const textIn = (commit: string, path: string, isThere: boolean) =>
    isThere ? git('show', `${commit}:${path}`) : '';
  for (const { path, status, binary, loadContent, loadPreview } of files) {
    if (binary) {
      const bytes = await (await loadPreview?.('after'))?.arrayBuffer();
      expect([...new Uint8Array(bytes ?? new ArrayBuffer())]).toEqual([137, 80, 0, 1]);
      await expect(loadContent?.()).rejects.toMatchObject({ problem: 'binary' });
    } else {
      expect(await loadContent?.()).toEqual({
        original: textIn('HEAD', path, status !== 'added'),
        modified: textIn('', path, status !== 'deleted'),
      });
    }
  }

  // The files go on changing after the review was opened.
  const other = { baseCommit, targetCommit: 'other' };
  // The base is the same and only the target differs, which is enough to make the review stale.
  expect(await scanChanges(place, {}, other)).toMatchObject({ stale: true, files: [] });
  const forgotten = { ...place, runId: 'unknown' };
  // A pinned review of an unknown run is stale and never falls back to local files. Unpinned, it
  // does fall back, and the empty host then leads to desktopOnly.
  expect(await scanChanges(forgotten, {}, other)).toMatchObject({ stale: true });
  expect(await scanChanges(forgotten, {}, undefined)).toMatchObject({ desktopOnly: true });
});

test('without versions, the backup copies beside the files show what a run has changed', async () => {
  startServices();
  // Covers each case once: no backup, two backups, a file outside the Space and a large one. The
  // file gone.txt is listed below but missing here.
  const host = hostWith({
    '/space/new.txt': 'new',
    '/space/edited.txt': 'new',
    '/space/a/changed.txt': '3',
    '/space/a/changed.txt.20260102_030405.bak': '1',
    '/space/a/changed.txt.20260102_030406.bak': '2',
    '/elsewhere/huge.txt': 'x'.repeat(2_000_001),
  });
  const names = ['new.txt', 'edited.txt', 'a/changed.txt', 'gone.txt'];
  const taskFilePaths = [...names.map((name) => `/space/${name}`), '/elsewhere/huge.txt'];
  const editedFilePaths = ['/space/edited.txt'];
  const listed = { ...place, taskFilePaths, editedFilePaths };
  const { files } = await scanChanges(listed, host, undefined);
  // Neither new.txt nor edited.txt has a backup; only the list of edited files makes the second
  // "modified" with an unknown earlier version. Paths inside the Space become relative to it,
  // others stay whole.
  expect(files).toMatchObject([
    { path: '/elsewhere/huge.txt', status: 'added', tooLarge: true },
    { path: 'a/changed.txt', status: 'modified', beforeUnavailable: false },
    { path: 'edited.txt', status: 'modified', beforeUnavailable: true },
    { path: 'gone.txt', status: 'deleted', bakPath: null, afterSize: null },
    { path: 'new.txt', status: 'added', beforeSize: null, afterSize: 3 },
  ]);
  const [, changed] = files;
  // The earlier of the two backups counts as the original, so the diff spans everything from "1"
  // to "3" and not just the last step from "2".
  expect(changed && (await readLocalSides(host.desktopApi, changed))).toEqual({
    original: '1',
    modified: '3',
  });
});

test("finds changes that haven't been applied to the Space", async () => {
  const overlay = (path: string, status: string, metadata: Overlay['metadata'], run_id = 'r1') => ({
    run_id,
    path,
    status,
    metadata,
  });
  // The entries d.txt, unchanged, and e.txt, from another run, must not appear: toMatchObject also
  // compares the length of arrays.
  startServices({
    'GET /api/v1/spaces/s1/projects/p1/overlays': {
      overlays: [
        overlay('a.txt', 'modified', { source_path: ' C:\\work\\a.txt ' }),
        overlay('/b.txt', 'deleted', { source_root: '/work/' }),
        overlay('c.txt', 'added', {}),
        overlay('d.txt', 'unchanged', {}),
        overlay('e.txt', 'added', {}, 'r2'),
      ],
    },
  });
  // The keys are the paths expected after cleaning: blanks trimmed and backslashes turned round
  // for a.txt, root and path joined with a single slash for b.txt.
  const host = hostWith({ 'C:/work/a.txt': '22', '/work/b.txt': 'b' });
  const { files } = await scanChanges({ ...place, hasOverlays: true }, host, undefined);
  expect(files).toMatchObject([
    // It still lies there until the changes are applied.
    { path: '/b.txt', status: 'deleted', bakPath: '/work/b.txt', beforeSize: 1, afterSize: null },
    { path: 'a.txt', absPath: 'C:/work/a.txt', beforeUnavailable: true, afterSize: 2 },
    { path: 'c.txt', status: 'added', absPath: '', bakPath: null },
  ]);
});
