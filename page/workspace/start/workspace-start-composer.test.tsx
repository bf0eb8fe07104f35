// @vitest-environment jsdom
import { QueryClientProvider } from '@tanstack/react-query';
import { MemoryRouter } from 'react-router';
import { expect, test, vi } from 'vitest';
import { authStore } from '#page/foundation/account/auth-store.ts';
import { queryClient } from '#page/foundation/query-client.ts';
import { getSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { showComponents } from '#page/testing/components.ts';
import { startServices } from '#page/testing/services.ts';
import { addPendingFile } from '../chat/composer/attachments/pending-files.ts';
import { changeStartDraft, startPlace } from '../drafts/start-draft.ts';
import { WorkspaceStartComposer } from './workspace-start-composer.tsx';

// jsdom has no caret.
vi.mock('../chat/composer/rich-input/rich-chat-input.tsx', () => ({ RichChatInput: () => null }));

/**
 * The cast lets a record with just these fields pass as a Space.
 */
const spaceOf = (id: string) =>
  ({ id, name: '', sourceType: 'blank', status: 'active', rootPath: null }) as never;

/** The start of a user's session in the Space "a". */
async function show() {
  vi.spyOn(console, 'error').mockReturnValue();
  authStore.setState({ user_id: 7, email: 'jo@example.com', modelType: 'custom' });
  // `names` collects the requests made. The scratch answer supplies a folder, so the session gets
  // its workdir mode without a health probe.
  const { names } = startServices({
    'GET /api/v1/providers': { items: [{ id: 1, provider_name: 'openai', prefer: true }] },
    'POST /workspace/scratch': { workspace_root: '/a' },
  });
  const { render, run } = showComponents();
  // The Space is active before the first render, so the composer opens on the draft of "a".
  getSpaceStore().upsertSpaces([spaceOf('a')], 'a');
  await render(
    <QueryClientProvider client={queryClient}>
      <MemoryRouter>
        <WorkspaceStartComposer />
      </MemoryRouter>
    </QueryClientProvider>,
  );
  // If the button is missing, the click does nothing and the test fails later, while waiting for
  // the request.
  const send = () =>
    run(() => document.querySelector<HTMLElement>('[data-composer-primary-action=send]')?.click());
  return { names, run, send };
}

test('a message that waits for its files begins in its own Space, wherever the user is by then', async () => {
  const { names, run, send } = await show();
  await run(() => changeStartDraft({ text: 'Water the plants' }));
  // The id has to match the `draftId` the composer gives its input, or sending wouldn't wait for
  // this upload.
  const upload = addPendingFile(`start-of-${startPlace()}`, 'plants.txt');
  await send();
  // The switch comes between sending and the end of the upload, so the active Space is "b" when
  // the session is created.
  await run(() => getSpaceStore().upsertSpaces([spaceOf('b')], 'b'));
  await run(() => changeStartDraft({ text: 'Not finished' }));
  await run(() => upload.end());
  await vi.waitFor(() => expect(names).toContain('POST /api/v1/spaces/a/projects'));
  // Means something only after the wait above: before that, no project may have been requested at
  // all.
  expect(names).not.toContain('POST /api/v1/spaces/b/projects');
});

test('a file without words can be sent while it is still being attached', async () => {
  const { names, run, send } = await show();
  await run(() => changeStartDraft({ text: '' }));
  let upload = { end() {} };
  await run(() => {
    upload = addPendingFile(`start-of-${startPlace()}`, 'plants.txt');
  });
  await send();
  // The file enters the draft before the upload ends. As the text is empty, it is all that
  // `startSession` can find there to send.
  await run(() =>
    changeStartDraft({ files: [{ fileName: 'plants.txt', filePath: '/plants.txt' }] }),
  );
  await run(() => upload.end());
  await vi.waitFor(() => expect(names).toContain('POST /api/v1/spaces/a/projects'));
});
