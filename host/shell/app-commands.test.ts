/*
 * Joins the host's sender to the page's real receiver without a window: deliver hands commands to
 * the current `page`, and the receiver's calls go straight to commands.operations. loadPage stands
 * for a page load with its own epoch, and listenersChanged tells how many listeners the page has
 * for commands and for close requests, in that order.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { createAppCommandReceiver } from '#bridge/app-command-receiver.ts';
import type { AppCommand, AppCommandId } from '#bridge/app-commands.ts';
import { createAppCommands } from './app-commands.ts';

/** Connects host and page. `page` is the current page load. */
let page: ReturnType<typeof loadPage> | undefined;
/**
 * `delivered` holds what the host sends, repeats included; `heard` is what the page carries out.
 */
let delivered: AppCommand[];
let heard: AppCommandId[];
let losesAcknowledgements: boolean;
const onNewPage = vi.fn();
const onPageReady = vi.fn();
let commands: ReturnType<typeof createAppCommands>;

function loadPage(epoch: string) {
  const receiver = createAppCommandReceiver({
    epoch,
    call(name, ...parameters) {
      if (name === 'app-command-acknowledged' && losesAcknowledgements) return;
      commands.operations[name](...parameters);
    },
    emit: (commandId) => heard.push(commandId),
  });
  page = receiver;
  return receiver;
}

beforeEach(() => {
  vi.clearAllMocks();
  page = undefined;
  delivered = [];
  heard = [];
  losesAcknowledgements = false;
  commands = createAppCommands({
    deliver(command) {
      delivered.push(command);
      page?.receive(command);
    },
    onNewPage,
    onPageReady,
  });
});

test('commands wait until the page listens to both commands and close requests', () => {
  commands.send('open-settings');
  const { listenersChanged } = loadPage('first');
  commands.send('new-project');
  listenersChanged(0, 1);
  expect(commands.isPageReady()).toBe(false);
  expect(heard).toEqual([]);

  listenersChanged(1, 1);
  // A second command listener changes nothing about readiness, so onPageReady isn't called again.
  listenersChanged(2, 1);
  expect(commands.isPageReady()).toBe(true);
  expect(onPageReady).toHaveBeenCalledTimes(1);
  expect(heard).toEqual(['open-settings', 'new-project']);

  listenersChanged(0, 1);
  commands.send('report-bug');
  expect(heard).toHaveLength(2);
  listenersChanged(1, 1);
  expect(heard).toEqual(['open-settings', 'new-project', 'report-bug']);
});

test('after a reload the new page gets only what the former one had not acknowledged', () => {
  const first = loadPage('first');
  first.listenersChanged(1, 1);
  commands.send('open-settings');

  page = undefined; // The page's process hangs: what is sent now is lost.
  // The host still takes the page for ready and delivers this, but keeps it until it is
  // acknowledged. The second page therefore gets new-project alone; open-settings was acknowledged
  // by the first.
  commands.send('new-project');
  const second = loadPage('second');
  expect(commands.isPageReady()).toBe(false);
  expect(onNewPage).toHaveBeenCalledTimes(2);
  second.listenersChanged(1, 1);
  expect(heard).toEqual(['open-settings', 'new-project']);

  loadPage('third').listenersChanged(1, 1);
  expect(heard).toHaveLength(2);
});

test('a command delivered twice, or meant for another page load, is not carried out again', () => {
  losesAcknowledgements = true;
  const { listenersChanged, receive } = loadPage('first');
  listenersChanged(1, 1);
  commands.send('toggle-preview-panel');
  // When the listeners return, the host sends the unacknowledged command again. The receiver knows
  // the request and only acknowledges it, so the last round below has nothing to deliver.
  listenersChanged(0, 0);
  losesAcknowledgements = false;
  listenersChanged(1, 1);
  expect(delivered).toHaveLength(2);
  expect(heard).toEqual(['toggle-preview-panel']);

  receive({ commandId: 'report-bug', requestId: 'late', epoch: 'former' });
  expect(heard).toHaveLength(1);
  listenersChanged(0, 0);
  listenersChanged(1, 1);
  expect(delivered).toHaveLength(2);
});

test('beyond a hundred waiting commands, the oldest are dropped', () => {
  commands.send('open-settings');
  // Together with the one above that makes 101, and the last send drops open-settings.
  for (let count = 0; count < 100; count += 1) commands.send('navigate-home');
  loadPage('first').listenersChanged(1, 1);
  expect(heard).toHaveLength(100);
  expect(heard).not.toContain('open-settings');
});

test('a lost page is not ready', () => {
  loadPage('first').listenersChanged(1, 1);
  commands.pageLost();
  // It waits for the next page instead of being delivered.
  commands.send('navigate-home');
  expect(commands.isPageReady()).toBe(false);
  expect(delivered).toEqual([]);
});
