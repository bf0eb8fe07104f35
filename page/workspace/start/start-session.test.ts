import { expect, test, vi } from 'vitest';
import { authStore } from '#page/foundation/account/auth-store.ts';
import { freshSpaceState } from '#page/foundation/spaces/space-state.ts';
import { getSpaceStore, spaceStore } from '#page/foundation/spaces/space-store.ts';
import { startServices } from '#page/testing/services.ts';
import { changeStartDraft } from '../drafts/start-draft.ts';
import { startSession } from './start-session.ts';

test.each([
  { mode: 'direct-write', folder: '/a', isBackendAway: false },
  { mode: 'artifact-only', folder: '', isBackendAway: false },
  // Until the task starts, it may be back.
  { mode: null, folder: '', isBackendAway: true },
])('a new session is told where to write: %o', async ({ mode, folder, isBackendAway }) => {
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  authStore.setState({ user_id: 7, email: 'jo@example.com', hasModelConfigured: true });
  const space = { id: 'a', name: '', sourceType: 'blank', status: 'active', rootPath: null };
  spaceStore.setState(freshSpaceState());
  getSpaceStore().upsertSpaces([space as never], 'a');
  const { requestsTo } = startServices({
    'GET /health': () => (isBackendAway ? undefined : {}),
    'POST /workspace/scratch': () => (folder ? { workspace_root: folder } : undefined),
    'POST /api/v1/spaces/a/projects': { code: 1, text: 'This is all that the test needs' },
  });
  changeStartDraft({ text: 'Write a note' });
  await startSession('single-agent');
  expect(requestsTo('POST /api/v1/spaces/a/projects')[0]?.body).toMatchObject({
    workdir_mode: mode,
  });
});
