/*
 * Checks that reopening a session while its ending is still being saved leaves it active, on the
 * page and in the cloud.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { PROJECT, type RunServices, startRunServices } from '#page/testing/runs.ts';
import { getProjectStore } from '../projects/project-store.ts';
import { endSession, isSessionEnded, reopenSession } from './end-session.ts';

let services: RunServices;
afterEach(() => services.stop());

test('a session that is taken up again while the cloud is slow to end it stays active', async () => {
  services = startRunServices();
  getProjectStore().updateProject(PROJECT, { spaceId: 's' });
  const saved: unknown[] = [];
  let answerFirst = () => {};
  const isFirstAnswered = new Promise<void>((resolve) => {
    answerFirst = resolve;
  });
  services.answer(`PATCH /api/v1/spaces/s/projects/${PROJECT}`, async ({ body }) => {
    const { status } = body?.metadata as { status: string };
    // Holds back the first save until answerFirst is called, so that the reopening overlaps it.
    if (status === 'completed') await isFirstAnswered;
    saved.push(status);
    return { status };
  });

  const ending = endSession(PROJECT);
  // reopenSession does nothing for a session that isn't marked as ended, so the mark must be there
  // first.
  await vi.waitFor(() => expect(isSessionEnded(PROJECT)).toBe(true));
  reopenSession(PROJECT);
  answerFirst();
  await ending;
  // The order matters: 'active' must reach the cloud last.
  await vi.waitFor(() => expect(saved).toEqual(['completed', 'active']));
  expect(isSessionEnded(PROJECT)).toBe(false);
});
