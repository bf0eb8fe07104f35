/*
 * Checks which agent and subtask `findVisitor` names for an opened page, given the addresses that
 * agents announced. The table covers visits while no agent has a page yet; the last test adds one
 * that does.
 */
import { expect, test } from 'vitest';
import type { ChatTask, TaskAgent } from '#page/run-engine/chat/index.ts';
import { newTask } from '#page/run-engine/chat/task/task.ts';
import { findVisitor } from './find-visitor.ts';

function agent(id: string, type: string, ...subtasks: string[]): TaskAgent {
  const tasks = subtasks.map((subtask) => ({ id: subtask, content: '' }));
  return { agent_id: id, name: id, type, tasks, log: [] };
}
/**
 * Each visit pairs an announced address with the subtask it was announced for.
 */
function task(agents: TaskAgent[], ...visits: [url: string, subtask: string][]): ChatTask {
  const webViewUrls = visits.map(([url, processTaskId]) => ({ url, processTaskId }));
  return { ...newTask(), taskAssigning: agents, webViewUrls };
}

const BROWSER = agent('web', 'browser_agent', '1', '2');
const DEVELOPER = agent('dev', 'developer_agent', '3');
const SHOP = 'https://shop.test/tea';

// With no pages open, the same address scores 5, the same site 4 and any other 1. So a lone visit
// to another site still wins, and subtask 9, which is in nobody's list, falls to the browser agent
// if there is one.
test.each<[string, ChatTask, string | null]>([
  ['the very page', task([BROWSER], ['https://shop.test/', '1'], [SHOP, '2']), 'web 2'],
  ['the same site', task([BROWSER], ['https://a.test', '1'], ['https://shop.test', '2']), 'web 2'],
  ['what is no address', task([BROWSER], ['tea', '1'], [SHOP, '2']), 'web 2'],
  ['a site that sends visitors on', task([BROWSER], ['https://old.test', '1']), 'web 1'],
  ['a developer', task([BROWSER, DEVELOPER], [SHOP, '3']), 'dev 3'],
  ['a subtask that nobody has yet', task([BROWSER], [SHOP, '9']), 'web 9'],
  ['nobody who could', task([DEVELOPER], [SHOP, '9']), null],
  ['no visit at all', task([BROWSER]), null],
])('a page is given to who went there: %s', (_, visited, expected) => {
  const found = findVisitor([{ taskId: 'task', task: visited }], SHOP, () => false);
  expect(found && `${found.agentId} ${found.subtaskId}`).toBe(expected);
});

// Subtask 1 matches exactly but has a page, which scores 2 + 1 = 3. Subtask 2 matches only the
// site but has none, which scores 1 + 3 = 4 and wins.
test('of two agents that went to the same site, the one without a page gets it', () => {
  const both = task([BROWSER], [SHOP, '1'], ['https://shop.test/cups', '2']);
  const found = findVisitor(
    [{ taskId: 'task', task: both }],
    SHOP,
    ({ subtaskId }) => subtaskId === '1',
  );
  expect(found?.subtaskId).toBe('2');
});
