/*
 * Exercises `sendSoon` against fake run services: a draft is noted while its session is still
 * loading, and the requests to the chat endpoint show whether it went out. Each test starts with a
 * loading session and a draft, and ends the loading through `endLoading`.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { getProjectStore } from '#page/run-engine/projects/index.ts';
import { PROJECT, type RunServices, startRunServices } from '#page/testing/runs.ts';
import { settle } from '#page/testing/services.ts';
import { changeDraft, getDraft } from '../../drafts/session-drafts.ts';
import { sendSoon } from './early-sending.ts';

let services: RunServices;

beforeEach(() => {
  services = startRunServices();
  // With no messages, a session that is loading has to be waited for, whatever the incomplete flag
  // says.
  getProjectStore().setHistoryLoadingProject(PROJECT, true);
  getProjectStore().setHistoryLoadIncomplete(PROJECT, true);
  changeDraft(PROJECT, { text: 'Go on', files: [], reviewHandoffIds: [] });
});

afterEach(() => services.stop());

const sent = () => services.requestsTo('POST /chat').map(({ body }) => body?.question);

async function endLoading(isComplete: boolean): Promise<void> {
  // The outcome is set before the loading ends. The other way round, a look in between would find
  // a finished but incomplete session and drop the message.
  getProjectStore().setHistoryLoadIncomplete(PROJECT, !isComplete);
  getProjectStore().setHistoryLoadingProject(PROJECT, false);
  await settle();
}

test('a message waits for its session, also while the user is in another one', async () => {
  sendSoon(PROJECT);
  // Leaving the session mustn't cancel the message, since it is tied to the project and not to
  // what is shown.
  getProjectStore().setActiveProject(null);
  await settle();
  expect(sent()).toEqual([]);
  await endLoading(true);
  expect(sent()).toEqual(['Go on']);
  expect(getDraft(PROJECT).text).toBe('');
});

test.each([
  ['a session that cannot be loaded', false, () => {}],
  ['one that was changed meanwhile', true, () => changeDraft(PROJECT, { text: 'Go on then' })],
])('the message stays where it was written: %s', async (_, isComplete, meanwhile) => {
  sendSoon(PROJECT);
  // A changed draft is no longer the one that was noted, so the wait ends without sending.
  meanwhile();
  await endLoading(isComplete);
  // A second, complete loading proves that the message was given up for good and not merely
  // delayed.
  await endLoading(true);
  expect(sent()).toEqual([]);
  expect(getDraft(PROJECT).text).toMatch(/^Go on/);
});
