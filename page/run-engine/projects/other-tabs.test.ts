/*
 * Checks that what happens in another tab takes effect in this one. A fake BroadcastChannel keeps
 * what this tab posts and lets a test deliver messages by dispatching events. The tests of
 * settings make a change here, undo it locally and replay their own post as if it came from
 * elsewhere. The last test sends task records directly.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { PROJECT, type RunServices, startRunServices } from '#page/testing/runs.ts';
import type { TaskRecord } from '../chat/transcript/task-record.ts';
import { endSession, isSessionEnded } from '../control/end-session.ts';
import { getProjectStore, startProjects } from './project-store.ts';
import { forgetRecentChoices } from './save-setting.ts';

/**
 * Hoisted above the imports, so that modules that open a channel while loading already get the
 * fake.
 */
const channels = vi.hoisted(() => {
  class Channel extends EventTarget {
    readonly posted: unknown[] = [];
    constructor(name: string) {
      super();
      // A later channel of the same name replaces the earlier one, so tests reach the newest.
      opened.set(name, this);
    }
    postMessage(message: unknown) {
      this.posted.push(message);
    }
  }
  const opened = new Map<string, Channel>();
  vi.stubGlobal('addEventListener', () => {});
  vi.stubGlobal('BroadcastChannel', Channel);
  vi.stubGlobal('indexedDB', {});
  return opened;
});

// The database never finishes opening, so whatever awaits it stays pending.
vi.mock('idb', () => ({ openDB: () => new Promise(() => {}) }));

let services: RunServices;
afterEach(() => services.stop());

/** Another tab has written it. */
function tell(record: TaskRecord): void {
  const data = [getAuthStore().user_id, record];
  channels.get('quelix:tasks')?.dispatchEvent(new MessageEvent('message', { data }));
}

test('an effort that was chosen for the session in another tab holds here too', async () => {
  services = startRunServices();
  startProjects();
  const { setProjectThinkingEffort, updateProject, getProjectThinkingEffortOverride } =
    getProjectStore();
  updateProject(PROJECT, { spaceId: 's' });
  const updated_at = '2026-01-01T00:00:10Z';
  services.answer(`PATCH /api/v1/spaces/s/projects/${PROJECT}`, { updated_at });
  setProjectThinkingEffort(PROJECT, 'max');
  const spaces = channels.get('quelix:spaces');
  // The setter isn't awaited, so the post may come later.
  await vi.waitFor(() => expect(spaces?.posted).toHaveLength(1));

  // As in a tab that has only heard of it.
  forgetRecentChoices();
  // With 'low' in place, the 'max' expected below has to come from the replayed message.
  updateProject(PROJECT, { metadata: { thinkingEffort: 'low' } });
  spaces?.dispatchEvent(new MessageEvent('message', { data: spaces.posted[0] }));
  expect(getProjectThinkingEffortOverride(PROJECT)).toBe('max');
});

test('a session that was ended in another tab is ended here too', async () => {
  services = startRunServices();
  startProjects();
  const { updateProject } = getProjectStore();
  updateProject(PROJECT, { spaceId: 's' });
  services.answer(`PATCH /api/v1/spaces/s/projects/${PROJECT}`, {});
  await endSession(PROJECT);

  // As in a tab that has only heard of it.
  updateProject(PROJECT, { metadata: { status: 'active' } });
  const spaces = channels.get('quelix:spaces');
  // Takes the latest post, as the channel may hold earlier ones.
  spaces?.dispatchEvent(new MessageEvent('message', { data: spaces.posted.at(-1) }));
  expect(isSessionEnded(PROJECT)).toBe(true);
});

test('a message that another tab could not send waits here too, in its place', () => {
  services = startRunServices();
  startProjects();
  const waiting = () => getProjectStore().projects[PROJECT]?.queuedMessages;
  const shown = services.chat.getState().activeTaskId;
  const record = { projectId: PROJECT, attaches: [], answers: [], question: 'Go on' };
  // Two milliseconds old against one: both are recent enough to be shown as new, and the first
  // belongs ahead of the second.
  const first = { ...record, taskId: 'first', createdAt: Date.now() - 2 };
  const second = { ...record, taskId: 'second', createdAt: Date.now() - 1 };
  tell({ ...first, isWaiting: true });
  tell({ ...second, isWaiting: true });
  // No longer waiting means begun: it leaves the queue and becomes the active task.
  tell(first);
  expect(services.chat.getState().activeTaskId).toBe('first');
  expect(waiting()).toMatchObject([{ task_id: 'second' }]);

  // Waiting again, as when beginning failed. It arrives while the second is already queued, yet
  // must end up before it.
  tell({ ...first, isWaiting: true });
  expect(services.chat.getState()).toMatchObject({ activeTaskId: shown });
  expect(Object.keys(services.chat.getState().tasks)).toEqual([shown]);
  expect(waiting()).toMatchObject([{ task_id: 'first' }, { task_id: 'second' }]);
});
