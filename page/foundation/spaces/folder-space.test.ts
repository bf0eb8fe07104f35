import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type SentRequest, startServices } from '#page/testing/services.ts';
import { authStore } from '../account/auth-store.ts';
import type { Host } from '../host.tsx';
import { setConnectionConfig } from '../requests/connection.ts';
import { translate } from '../texts/translation.ts';
import { createSpaceFromFolderPicker, folderSpaceErrorMessage } from './folder-space.ts';
import { freshSpaceState } from './space-state.ts';
import { getSpaceStore, spaceStore } from './space-store.ts';
import { recallScratchFolders, scratchSpaceWorkspace } from './working-folder.ts';

/**
 * The trailing slash is deliberate: the Space must still be named "Notes", while its root path
 * keeps the slash and is compared exactly as it is.
 */
const picked = { success: true, files: [{ filePath: '/home/jo/Notes/' }], fileCount: 1 };
const hostWith = (answer: object) => ({ desktopApi: { selectFile: async () => answer } }) as never;
/**
 * A created Space echoes what was sent, under the fixed id "new", which the later paths in this
 * table rely on.
 */
const cloud = {
  'GET /workspace/capabilities': { binding_enabled: true },
  'POST /api/v1/spaces': ({ body }: SentRequest) => ({
    ...body,
    id: 'new',
    status: 'active',
    user_id: 7,
  }),
  'POST /api/v1/spaces/new/projects': ({ body }: SentRequest) => body,
  'DELETE /api/v1/spaces/new': {},
  'GET /api/v1/spaces/new/projects': [],
  'GET /api/v1/spaces/a/projects': [],
  'GET /api/v1/chat/histories/grouped': { projects: [] },
};

beforeEach(() => {
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  authStore.setState({ user_id: 7, email: 'jo@example.com' });
  setConnectionConfig({ backendEndpoint: 'http://localhost:5001' });
  spaceStore.setState(freshSpaceState());
  // With "a" already active, the picker doesn't load the Spaces from the cloud first, and a
  // failure has something to fall back on.
  getSpaceStore().upsertSpaces([{ id: 'a', name: 'a', status: 'active' } as never], 'a');
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

const open = (host: Host) => createSpaceFromFolderPicker({ host, createdFrom: 'home_hub' });

test('a picked folder becomes a Space, and the same one the next time', async () => {
  const { names: asked, answer } = startServices({ ...cloud, 'POST /workspace/bind': {} });
  expect(await open(hostWith(picked))).toBe('new');
  expect(getSpaceStore().getActiveSpace()).toMatchObject({ name: 'Notes', sourceType: 'folder' });
  // Leaves the new Space, so that the second pick has to activate it again and not merely find it
  // active.
  getSpaceStore().setActiveSpace('a');
  expect(await open(hostWith(picked))).toBe('new');
  expect(getSpaceStore().activeSpaceId).toBe('new');

  // The user signs in again, and is faster than the cloud.
  answer('GET /api/v1/spaces', [{ id: 'new', root_path: '/home/jo/Notes/', status: 'active' }]);
  // With no Space known, the picker has to wait for the cloud's list and recognise the folder by
  // its root_path.
  spaceStore.setState(freshSpaceState());
  expect(await open(hostWith(picked))).toBe('new');
  // Three picks of one folder, but a single creation.
  expect(asked.filter((name) => name === 'POST /api/v1/spaces')).toHaveLength(1);
});

test('nothing is left of a folder that can’t be bound', async () => {
  const { names: asked } = startServices({
    ...cloud,
    'POST /workspace/bind': { code: 13, text: 'already bound' },
  });
  // The Space exists in the cloud before the binding is refused, so the failure has to delete it
  // again. It was created without being activated, which is why "a" stays active throughout.
  const failure = await open(hostWith(picked)).catch((error) => error);
  expect(folderSpaceErrorMessage(failure, translate)).toMatch('already used');
  expect(asked).toContain('DELETE /api/v1/spaces/new');
  expect(getSpaceStore()).toMatchObject({ activeSpaceId: 'a' });
  expect(Object.keys(getSpaceStore().spaces)).toEqual(['a']);
});

test('cancelling the folder picker changes nothing', async () => {
  const { names: asked } = startServices(cloud);
  expect(await open(hostWith({ success: false, canceled: true }))).toBeNull();
  // Without a desktop picker the function returns before any request, so the one capabilities
  // request below comes from the first call.
  expect(await open({})).toBeNull();
  expect(asked).toEqual(['GET /workspace/capabilities']);
});

test('a blank Space gets one folder, however many callers ask for it', async () => {
  getSpaceStore().updateSpace('a', { sourceType: 'blank', rootPath: null });
  const { names: asked } = startServices({
    'POST /workspace/scratch': { workspace_root: '/scratch/a' },
  });
  // Both calls start before either is answered, so the second has to share the first one's work.
  const roots = await Promise.all([scratchSpaceWorkspace('a'), scratchSpaceWorkspace('a')]);
  expect(roots).toEqual(['/scratch/a', '/scratch/a']);
  expect(asked).toEqual(['GET /workspace/current', 'POST /workspace/scratch']);
  expect(getSpaceStore().spaces.a?.rootPath).toBe('/scratch/a');
});

test('the folder that a blank Space had before a restart is confirmed once', async () => {
  const { names: asked } = startServices({
    'POST /workspace/scratch': { workspace_root: '/scratch/old' },
  });
  const metadata = { localWorkspaceSource: 'scratch_space' };
  getSpaceStore().updateSpace('a', { sourceType: 'blank', rootPath: '/scratch/old', metadata });
  // The stored path alone isn't enough on the first visit, which asks the backend. The second
  // visit adds no request.
  for (let visit = 1; visit <= 2; visit += 1) {
    expect(await scratchSpaceWorkspace('a')).toBe('/scratch/old');
  }
  expect(asked).toEqual(['GET /workspace/current', 'POST /workspace/scratch']);
});

test('a folder Space from another computer is bound here once', async () => {
  const { asked } = startServices({
    'GET /workspace/current': { bound: false, workspace_root: null },
    'POST /workspace/bind': {},
  });
  getSpaceStore().updateSpace('a', { sourceType: 'folder', rootPath: '/home/jo/Notes' });
  for (let visit = 1; visit <= 2; visit += 1) {
    expect(await scratchSpaceWorkspace('a')).toBe('/home/jo/Notes');
  }
  // The backend reports no binding, so the Space's own root path is sent to be bound.
  expect(asked.map(({ name, body }) => [name, body?.path])).toEqual([
    ['GET /workspace/current', undefined],
    ['POST /workspace/bind', '/home/jo/Notes'],
  ]);
});

test('a blank Space’s folder is found again after its user has signed in anew', async () => {
  startServices({
    'GET /workspace/current': { bound: true, workspace_root: '/scratch/a' },
  });
  getSpaceStore().updateSpace('a', { sourceType: 'blank', rootPath: null });
  // The store has no Space "gone"; such an id must not keep "a" from getting its folder.
  await recallScratchFolders(['a', 'gone']);
  expect(getSpaceStore().spaces.a?.rootPath).toBe('/scratch/a');
});
