import type { ChatTask } from '#page/run-engine/chat/index.ts';

export interface Visitor {
  taskId: string;
  agentId: string;
  /** The subtask that the page was opened for. */
  subtaskId: string;
}

/**
 * Finds the agent that opened a page, by the addresses that agents announced. An agent without a page is
 * the most likely.
 */
export function findVisitor(
  tasks: { taskId: string; task: ChatTask }[],
  address: string,
  hasPage: (visitor: Visitor) => boolean,
): Visitor | null {
  let best: Visitor | null = null;
  let bestLikelihood = -1;
  for (const { taskId, task } of tasks) {
    for (const { url, processTaskId: subtaskId } of task.webViewUrls) {
      const agentId = agentOf(task, subtaskId);
      if (!agentId) continue;
      const visitor = { taskId, agentId, subtaskId };
      const likelihood = likelihoodOf(likenessOf(url, address), !hasPage(visitor));
      if (likelihood > bestLikelihood) [best, bestLikelihood] = [visitor, likelihood];
    }
  }
  return best;
}

/** Returns the agent that opens pages for a subtask. */
export function agentOf({ taskAssigning }: ChatTask, subtaskId: string): string | undefined {
  const agent =
    taskAssigning.find(({ tasks }) =>
      tasks.some(({ id, reAssignTo }) => id === subtaskId && !reAssignTo),
    ) ?? taskAssigning.find(({ type }) => type === 'browser_agent');
  return agent?.agent_id;
}

/** The same page, the same site, or another one: many sites send their visitors elsewhere. */
function likenessOf(planned: string, address: string): 0 | 1 | 2 {
  if (planned === address) return 2;
  // Agents may write something that is no address.
  const isSameSite =
    URL.canParse(planned) &&
    URL.canParse(address) &&
    new URL(planned).host === new URL(address).host;
  return isSameSite ? 1 : 0;
}

function likelihoodOf(likeness: 0 | 1 | 2, isWithoutPage: boolean): number {
  if (likeness === 0) return isWithoutPage ? 1 : 0;
  return likeness + (isWithoutPage ? 3 : 1);
}
