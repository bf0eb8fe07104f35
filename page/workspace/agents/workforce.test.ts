/*
 * Covers how the agents of a task are merged with the defaults and the user's workers, how a run's
 * agent leads back to its stored record, how copies are named, and which avatar an identity gets.
 */
import { expect, test } from 'vitest';
import type { WorkerInfo } from '#page/foundation/account/workers.ts';
import type { TaskAgent } from '#page/run-engine/chat/index.ts';
import { resolveAgentAvatarKind } from './avatar-kind.ts';
import { duplicateWorker, findOwnWorker, listWorkforce } from './workforce.ts';

/**
 * The overrides come last, so a test can give an agent a run's id while its type stays the same.
 */
function agent(type: string, more: Partial<TaskAgent> = {}): TaskAgent {
  return { agent_id: type, name: type, type, tasks: [], log: [], ...more };
}
const INFO: WorkerInfo = {
  name: 'Scout',
  description: '',
  tools: [],
  mcp_tools: { mcpServers: {} },
  selectedTools: [],
};

test("the task's agents replace the defaults, and agents with work come first", () => {
  const developer = agent('developer_agent', { agent_id: 'run-1' });
  const scout = agent('Scout', { agent_id: 'run-2', tasks: [{ id: '1', content: 'Look' }] });
  // The match goes by type, so the default developer and the stored Scout drop out although their
  // ids differ from those of the run. Scout moves up for its task, and the rest keep their order.
  const listed = listWorkforce([developer, scout], [agent('Scout'), agent('Poet')]);
  expect(listed.map(({ agent_id }) => agent_id)).toEqual([
    'run-2',
    'run-1',
    'browser_agent',
    'multi_modal_agent',
    'document_agent',
    'Poet',
  ]);
});

test("a worker in a run is matched to the user's own record", () => {
  const own = agent('Scout', { workerInfo: INFO });
  expect(findOwnWorker([own], agent('Scout', { agent_id: 'run-2' }))).toBe(own);
  // A built-in type has no record of its own, even if the list holds an entry of that type.
  expect(findOwnWorker([agent('developer_agent')], agent('developer_agent'))).toBeUndefined();
});

test('each copy of a worker gets a unique name', () => {
  const own = agent('Researcher', { workerInfo: INFO, tasks: [{ id: '1', content: 'Look' }] });
  // The name comes from workerInfo, hence "Scout" and not "Researcher". The second call finds
  // "Scout copy" taken and goes on to 2. The slice drops the original.
  const copies = duplicateWorker(duplicateWorker([own], own), own).slice(1);
  expect(copies).toMatchObject(
    ['Scout copy', 'Scout copy 2'].map((name) => ({
      agent_id: name,
      name,
      type: name,
      tasks: [],
      workerInfo: { name },
    })),
  );
});

// The seeded cases pin exact figures, so a change to how a seed picks one shows up here.
test.each([
  [{ agentType: 'developer_agent' }, 'developer'],
  [{ agentType: 'x', agentName: 'Zarno Agent' }, 'single'],
  [{ agentType: 'agent', agentName: 'Agent' }, 'single'],
  [{ agentType: 'Researcher' }, 'custom'],
  [{ agentType: 'subagent', model: 'Gemini-3' }, 'gemini'],
  [{ agentType: 'subagent', avatarSeed: 'abc' }, 'subagent-nusk'],
  [{ agentType: 'subagent', avatarSeed: 'researcher' }, 'subagent-quenna'],
  [{ agentType: 'subagent' }, 'subagent-sipro'],
])('%j looks like %s', (identity, avatar) => {
  expect(resolveAgentAvatarKind(identity)).toBe(avatar);
});
