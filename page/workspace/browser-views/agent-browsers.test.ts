/*
 * Plays the desktop's navigation events against a real project store, with fake timers in place of
 * the waiting, and follows one browser view from its first address until it is given back.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { DesktopApi, DesktopIpc } from '#bridge/contract.ts';
import type { ChatTask } from '#page/run-engine/chat/index.ts';
import { getProjectStore } from '#page/run-engine/projects/index.ts';
import { followAgentBrowsers } from './agent-browsers.ts';
import { getOpenViews } from './open-views.ts';

const SHOP = 'https://shop.test/tea';
const PICTURE = 'data:image/jpeg;base64,tea';

/**
 * Set to the follower's own callback when it subscribes, so calling it acts as a navigation in the
 * desktop application.
 */
let navigate: (viewId: string, address: string) => void;
let stop: (() => void) | undefined;

function change(fields: Partial<ChatTask>): void {
  getProjectStore().getActiveChatStore()?.getState().updateTask('task', fields);
}
const tasks = [{ id: '1', content: '' }];
const team: Partial<ChatTask> = {
  status: 'running',
  taskAssigning: [{ agent_id: 'web', name: 'Web', type: 'browser_agent', tasks, log: [] }],
};
const visit = { webViewUrls: [{ url: SHOP, processTaskId: '1' }] };

beforeEach(() => {
  // Must precede followAgentBrowsers, whose interval would otherwise run on the real clock.
  vi.useFakeTimers();
  getProjectStore().createProject({ id: 'tea', name: 'Tea' });
  getProjectStore().appendInitChatStore('tea', 'task');
  const desktopApi = {
    onWebviewNavigated(follow: typeof navigate) {
      navigate = follow;
      return () => {};
    },
  } as unknown as DesktopApi;
  const desktopIpc = { invoke: async () => PICTURE } as unknown as DesktopIpc;
  stop = followAgentBrowsers({ desktopApi, desktopIpc });
});
afterEach(() => {
  // Stopped while the timers are still fake, because its interval was made by them.
  stop?.();
  vi.useRealTimers();
});

test("a page is shown with its agent, even if it opened before the agent's step arrived", async () => {
  change(team);
  navigate('3', 'about:blank#start');
  navigate('3', SHOP);
  expect(getOpenViews().views).toEqual([]);
  change(visit);
  // The look at 2000 ms finds the agent, and the first picture's delay of 200 ms has passed as
  // well. The async variant also lets the capture's promise settle.
  await vi.advanceTimersByTimeAsync(2200);
  expect(getOpenViews().views).toMatchObject([
    { id: '3', agentId: 'web', processTaskId: '1', url: SHOP, img: PICTURE },
  ]);
  // No step mentions this address, but the view already belongs to a running task and simply moves
  // on.
  navigate('3', 'https://pay.test/');
  expect(getOpenViews().views).toMatchObject([{ id: '3', url: 'https://pay.test/' }]);
  navigate('3', 'about:blank#start');
  expect(getOpenViews().views).toEqual([]);
});
