import type { TaskAgent } from '#page/run-engine/chat/task/task-types.ts';

/**
 * Workers without a connector that was removed. Who had only that one is of no use any more; who
 * never had a tool works without any.
 */
export function workersWithoutTool(workers: TaskAgent[], tool: string): TaskAgent[] {
  return workers.flatMap((worker) => {
    const { tools = [] } = worker;
    const removed = displayNames(worker, tool);
    const others = tools.filter((name) => !removed.includes(name));
    if (others.length === tools.length) return worker;
    return others.length ? { ...worker, tools: others } : [];
  });
}

/** A worker lists its tools as they were shown, while a connector is removed by its key or name. */
function displayNames(worker: TaskAgent, tool: string): string[] {
  const picked = worker.workerInfo?.selectedTools ?? [];
  const sameTool = picked.filter(({ key, mcp_name }) => key === tool || mcp_name === tool);
  return [tool, ...sameTool.map(({ name }) => name)];
}
