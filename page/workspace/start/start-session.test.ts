import { expect, test, vi } from 'vitest';
import { authStore } from '#page/foundation/account/auth-store.ts';
import { getSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { startServices } from '#page/testing/services.ts';
import { changeStartDraft } from '../drafts/start-draft.ts';
import { startSession } from './start-session.ts';

test('a session begun before its new Space has a folder still works in that folder', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  authStore.setState({ user_id: 7, email: 'jo@example.com', hasModelConfigured: true });
  const space = { id: 'a', name: '', sourceType: 'blank', status: 'active', rootPath: null };
  getSpaceStore().upsertSpaces([space as never], 'a');
  const { requestsTo } = startServices({
    'POST /workspace/scratch': { workspace_root: '/scratch/a' },
    'POST /api/v1/spaces/a/projects': { code: 1, text: 'This is all that the test needs' },
  });
  changeStartDraft({ text: 'Write a note' });
  await startSession('single-agent');
  expect(requestsTo('POST /api/v1/spaces/a/projects')[0]?.body).toMatchObject({
    workdir_mode: 'direct-write',
  });
});
