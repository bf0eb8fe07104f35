// @vitest-environment jsdom
import { act } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { GitOperationPreview } from '#api/git.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { heldAnswer, refusal, type Services, startServices } from '#page/testing/services.ts';
import { useGitCommand } from './git-command.ts';

const PREVIEW = 'POST /spaces/s/git/operations:preview';
const RUN = 'POST /spaces/s/git/operations';
/**
 * Its effect isn't `deny`, so the command becomes runnable. It requires confirmation, so `run` has
 * to send `seen` back as the confirmed digest.
 */
const ALLOWED: GitOperationPreview = {
  classification: 'write',
  effect: 'allow',
  display_argv: ['git', 'gc'],
  requires_confirmation: true,
  action_digest: 'seen',
};
const USER = { email: 'a@b.c' };

/**
 * Set anew at each render of `Command`, so the tests read the latest state from it after an `act`.
 */
let command: ReturnType<typeof useGitCommand>;
let root: Root;
let services: Services;
const onDone = vi.fn();

/**
 * Hooks only run inside a component, and this one exists to hold the hook and hand out what it
 * returns.
 */
function Command() {
  command = useGitCommand({ spaceId: 's', user: USER, repoStateDigest: 'state', onDone });
  return null;
}

beforeEach(async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.spyOn(toast, 'error').mockReturnValue('');
  // `RUN` has no answer here: a test that runs a command has to give one first.
  services = startServices({ [PREVIEW]: ALLOWED });
  root = createRoot(document.createElement('div'));
  await act(async () => root.render(<Command />));
});
afterEach(() => act(async () => root.unmount()));

const requestIds = (name: typeof PREVIEW | typeof RUN) =>
  services.requestsTo(name).map(({ body }) => body?.operation_request_id);

// The id lets the backend recognise a repeated run as the same operation, so a refusal must not
// change it.
test('a command keeps its id until it has run', async () => {
  services.answer(RUN, () => refusal('The repository has changed'));
  await act(() => command.showPreview());
  await act(() => command.run());
  expect(command.isRunnable).toBe(true);
  services.answer(RUN, { stdout: '', stderr: '' });
  await act(() => command.run());
  expect(command).toMatchObject({ output: 'Completed.', preview: null, isRunnable: false });
  expect(onDone).toHaveBeenCalledOnce();

  const [id] = requestIds(PREVIEW);
  // Preview, refused run and second run share one id. The arguments sent come from the typed text,
  // not from `display_argv`, which says `git gc` here.
  expect(requestIds(RUN)).toEqual([id, id]);
  expect(services.requestsTo(RUN)[0]?.body).toMatchObject({
    argv: ['status', '--short'],
    expected_repo_state_digest: 'state',
    confirmed_action_digest: 'seen',
    actor_id: 'a@b.c',
  });
  // The successful run dropped the id, so previewing the same text again is a new operation.
  await act(() => command.showPreview());
  expect(requestIds(PREVIEW)[1]).not.toBe(id);
});

test('only what was previewed can run', async () => {
  // Holds the preview's answer back, so that the edit below falls between the question and the
  // answer.
  const answer = heldAnswer<GitOperationPreview>();
  services.answer(PREVIEW, () => answer.promise);
  let previewing = Promise.resolve();
  await act(async () => {
    previewing = command.showPreview();
  });
  await act(async () => command.edit('["push", "--force"]'));
  answer.give(ALLOWED);
  await act(() => previewing);
  // The late answer belongs to the old text and is dropped, but the busy state still has to end.
  expect(command).toMatchObject({ preview: null, isRunnable: false, busy: false });

  // A denied preview is shown and yet `run` returns before it sends anything.
  services.answer(PREVIEW, { ...ALLOWED, effect: 'deny' });
  await act(() => command.showPreview());
  await act(() => command.run());
  expect(requestIds(RUN)).toEqual([]);
});

// The first text isn't JSON. The others are, but they aren't non-empty arrays of strings.
test.each(['status', '[]', '["status", 3]', '{"0": "status"}'])(
  '%s is no command',
  async (text) => {
    await act(async () => command.edit(text));
    await act(() => command.showPreview());
    expect(services.asked).toEqual([]);
    expect(toast.error).toHaveBeenCalledWith('That Git command is not allowed here.');
  },
);
