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
    if (others.length === 0) return [];
    const { workerInfo } = worker;
    return {
      ...worker,
      tools: others,
      ...(workerInfo && { workerInfo: infoWithoutTool(workerInfo, tool) }),
    };
  });
}

/** Runs and the worker's form read this, not the display names. */
function infoWithoutTool(info: WorkerInfo, tool: string): WorkerInfo {
  const left = info.selectedTools.filter((one) => !isTool(one, tool));
  const gone = info.selectedTools.filter((one) => isTool(one, tool));
  const servers = Object.entries(info.mcp_tools.mcpServers).filter(
    ([name]) => !gone.some(({ key, mcp_name }) => name === key || name === mcp_name),
  );
  return {
    ...info,
    selectedTools: left,
    tools: info.tools.filter((toolkit) => !gone.some((one) => one.toolkit === toolkit)),
    mcp_tools: { mcpServers: Object.fromEntries(servers) },
  };
}

/** Workers list tools by their display names, while connectors are removed by key or name. */
function displayNames(worker: OwnWorker, tool: string): string[] {
  const picked = worker.workerInfo?.selectedTools ?? [];
  return [tool, ...picked.filter((one) => isTool(one, tool)).map(({ name }) => name)];
}

function isTool({ key, mcp_name }: SelectedTool, tool: string): boolean {
  return key === tool || mcp_name === tool;
}

interface UserServer {
  /** Of the user's record in the cloud. */
  id: number;
  name: string;
  /** Null while the server is turned off. */
  server: object | null;
}

/** Gives the workers that use one of the user's MCP servers its configuration as it is now. */
export function workersWithServer(
  workers: OwnWorker[],
  { id, name, server }: UserServer,
): OwnWorker[] {
  return workers.map((worker) => {
    const info = worker.workerInfo;
    if (!info?.selectedTools.some((tool) => !tool.isLocal && tool.id === id)) return worker;
    const { [name]: _, ...others } = info.mcp_tools.mcpServers;
    const mcpServers = server ? { ...others, [name]: server } : others;
    return { ...worker, workerInfo: { ...info, mcp_tools: { mcpServers } } };
  });
}
