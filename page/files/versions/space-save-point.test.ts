import { beforeEach, expect, test, vi } from 'vitest';
import { toast } from '#page/kit/components/toaster.tsx';
import { heldAnswer, refusal, startServices } from '#page/testing/services.ts';
import { createWorkspaceSavePoint } from './space-save-point.ts';

const STATUS = 'GET /spaces/s/git/status';
const BOOTSTRAP = 'POST /spaces/s/git/bootstrap';
const SAVE = 'POST /spaces/s/git/save-point';

/**
 * Passes the checks that `save` makes before it sends: versions are on, the state is ready, the
 * repository is healthy, its digest is known and two paths are pending.
 */
const CHANGED = {
  enabled: true,
  consent_required: false,
  state: 'ready',
  diagnostics: { healthy: true, repo_state: { digest: 'd' } },
  pending_managed_paths: ['a', 'b'],
};
const OFF = { ...CHANGED, enabled: false, state: 'off' };

/**
 * Takes the notices of all four kinds of toast, so a test can compare the whole list and notice
 * one too many.
 */
const notices = vi.fn();
beforeEach(() => {
  // The mock outlives a single test, so its calls have to be forgotten before the next.
  notices.mockClear();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  for (const kind of ['success', 'error', 'info', 'warning'] as const) {
    vi.spyOn(toast, kind).mockImplementation((...notice) => notices(...notice));
  }
});

function savePointOf(isFolderOurs = false) {
  return createWorkspaceSavePoint({ id: 's', isFolderOurs }, { email: 'a@b.c', user_id: 7 });
}

test('saves the changes of the latest status, once', async () => {
  const services = startServices({ [STATUS]: CHANGED, [SAVE]: { paths: ['a', 'b'] } });
  const { save } = savePointOf().getState();
  // Both calls start before any answer arrives. The second finds `saving` already set and returns,
  // so one request and one notice are expected.
  await Promise.all([save(), save()]);
  const [sent, ...others] = services.requestsTo(SAVE);
  expect(others).toEqual([]);
  expect(sent?.body).toMatchObject({
    email: 'a@b.c',
    user_id: 7,
    actor_id: '7',
    expected_repo_state_digest: 'd',
    operation_request_id: expect.stringMatching(/^user-save-./),
  });
  expect(notices.mock.calls).toEqual([['Saved 2 change(s).']]);
});

test('names the files that could not be saved', async () => {
  // With no saved paths the success notice is left out, and only the warning with the names
  // appears.
  startServices({ [STATUS]: CHANGED, [SAVE]: { paths: [], left_out: ['a', 'b'] } });
  await savePointOf().getState().save();
  expect(notices.mock.calls).toEqual([['Files not saved: a, b']]);
});

test.each([
  [
    'nothing has changed',
    { pending_managed_paths: [] },
    'Nothing to save — no files have changed.',
  ],
  [
    'the state of the repository is unknown',
    { diagnostics: { healthy: true, repo_state: null } },
    "Couldn't save your changes. Try again.",
  ],
  ['a merge is unfinished', { state: 'merging' }, 'Version history needs attention'],
  [
    'the repository is damaged',
    { diagnostics: { healthy: false, repo_state: { digest: 'd' } } },
    'Version history needs attention',
  ],
])('saves nothing when %s, and says so', async (_why, status, notice) => {
  // The spread replaces whole fields, so a case that changes `diagnostics` has to spell out all of
  // it.
  const services = startServices({ [STATUS]: { ...CHANGED, ...status }, [SAVE]: { paths: [] } });
  await savePointOf().getState().save();
  expect(services.requestsTo(SAVE)).toEqual([]);
  // Compares only the first argument, because the failure notice also carries a description.
  expect(notices.mock.calls.map(([shown]) => shown)).toEqual([notice]);
});

test('says why the changes could not be saved', async () => {
  const reason = 'The disk is full. Free some space and try again.';
  startServices({ [STATUS]: CHANGED, [SAVE]: () => refusal(reason) });
  await savePointOf().getState().save();
  // The reason given by the backend becomes the description, while the title may be any text.
  expect(notices.mock.calls).toEqual([[expect.any(String), { description: reason }]]);
});

test('creates a repository only after the user agreed', async () => {
  const services = startServices({ [STATUS]: { ...OFF, consent_required: true }, [BOOTSTRAP]: {} });
  const savePoint = savePointOf();
  // Versions are off and consent is required, so saving opens the question instead of sending a
  // bootstrap request.
  await savePoint.getState().save();
  expect(savePoint.getState().enableConfirmOpen).toBe(true);
  expect(services.requestsTo(BOOTSTRAP)).toEqual([]);

  // `enable` loads the status again after the bootstrap, so the new answer must be in place before
  // the call.
  services.answer(STATUS, CHANGED);
  await savePoint.getState().enable(true);
  expect(services.requestsTo(BOOTSTRAP)[0]?.body).toMatchObject({ allow_init: true });
  expect(notices.mock.calls).toEqual([['Version history is on.']]);
});

test('turns versions on without a question where a repository exists', async () => {
  const services = startServices({ [STATUS]: OFF, [BOOTSTRAP]: {} });
  // No consent is required here, so `save` goes straight on to `enable(false)`. The `true` marks
  // the folder as ours and arrives as `quelix_owned_space`.
  await savePointOf(true).getState().save();
  const wish = { allow_init: false, quelix_owned_space: true };
  expect(services.requestsTo(BOOTSTRAP)[0]?.body).toMatchObject(wish);
  // The backend accepted, and yet versions are still off.
  const failure = "Couldn't turn on version history. Try again.";
  expect(notices.mock.calls).toEqual([[failure]]);
  // A refused bootstrap gives the same title as one without effect, but adds the backend's reason.
  services.answer(BOOTSTRAP, () => refusal('Git is not installed.'));
  await savePointOf(true).getState().save();
  expect(notices.mock.lastCall).toEqual([failure, { description: 'Git is not installed.' }]);
});

test('shows the newest status, whichever answer comes last', async () => {
  const early = heldAnswer<typeof CHANGED>();
  const services = startServices({ [STATUS]: () => early.promise });
  const savePoint = savePointOf();
  // This first load is still waiting when the second one starts and finishes. Its answer, `OFF`,
  // comes last and must not replace `CHANGED`.
  const first = savePoint.getState().loadStatus();
  services.answer(STATUS, CHANGED);
  await savePoint.getState().loadStatus();
  early.give(OFF);
  await first;
  expect(savePoint.getState()).toMatchObject({ status: CHANGED, loading: false });
});
