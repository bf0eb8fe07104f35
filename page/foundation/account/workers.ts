/** One tool as the user picked it for a worker: a built-in integration or an MCP server. */
export interface SelectedTool {
  id: number;
  key: string;
  name: string;
  description: string;
  isLocal: boolean;
  /** Only for an integration. */
  toolkit?: string;
  /** Only for an MCP server. */
  mcp_name?: string;
}

/** The form in which the user described a worker. */
export interface WorkerInfo {
  name: string;
  description: string;
  /** Toolkits of the picked integrations. */
  tools: string[];
  /** The backend's configuration of the picked MCP servers. */
  mcp_tools: { mcpServers: Record<string, unknown> };
  selectedTools: SelectedTool[];
  model_provider_id?: number;
}

/** An agent that the user described. */
export interface OwnWorker {
  agent_id: string;
  name: string;
  /** The worker's name; of a built-in agent, its type, such as "developer_agent". */
  type: string;
  /** Their display names. */
  tools?: string[];
  /** Absent for built-in agents. */
  workerInfo?: WorkerInfo;
}

/**
 * Takes a removed connector from the workers. A worker that had no other tool is dropped; one that
 * never had any stays.
 */
export function workersWithoutTool(workers: OwnWorker[], tool: string): OwnWorker[] {
  return workers.flatMap((worker) => {
    const { tools = [] } = worker;
    const removed = displayNames(worker, tool);
    const others = tools.filter((name) => !removed.includes(name));
    if (others.length === tools.length) return worker;
    return others.length ? { ...worker, tools: others } : [];
  });
}

/** Workers list tools by their display names, while connectors are removed by key or name. */
function displayNames(worker: OwnWorker, tool: string): string[] {
  const picked = worker.workerInfo?.selectedTools ?? [];
  const sameTool = picked.filter(({ key, mcp_name }) => key === tool || mcp_name === tool);
  return [tool, ...sameTool.map(({ name }) => name)];
}
