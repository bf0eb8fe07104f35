import type { AgentLogEntry, InteractionRequest, Subtask } from '#page/run-engine/chat/index.ts';

export interface WorkLogEntry {
  entry: AgentLogEntry;
  agentId: string;
  agentType: string;
  agentName: string;
  /** What the agent did it for, if that is known. */
  subtask?: Subtask;
}

type WorkStatus = 'running' | 'done';

export interface ToolItem {
  kind: 'tool';
  id: string;
  rowTitle: string;
  /** The call asks the user something. */
  isQuestion: boolean;
  /** The search engine. */
  provider?: string;
  /** Consecutive calls with the same key are merged into one line. */
  foldKey?: string;
  input: string;
  output: string;
  status: WorkStatus;
  /** The question that this call asked the user. */
  humanInput?: HumanInputItem;
}

export interface MessageItem {
  kind: 'message';
  id: string;
  text: string;
  source: 'reasoning' | 'notice' | 'toolkit_message';
  running: boolean;
}

export interface HumanInputItem {
  kind: 'human-input';
  id: string;
  question: string;
  response?: string;
  isExpired?: boolean;
  interaction?: InteractionRequest;
}

export interface RepeatedToolItem {
  kind: 'repeated-tool';
  id: string;
  rowTitle: string;
  calls: ToolItem[];
  status: WorkStatus;
}

export type WorkLogItem = ToolItem | MessageItem | HumanInputItem;

/**
 * How the agents were prepared, or what one of them did: for a subtask if it is one of a team, or altogether if it
 * works alone.
 */
export interface WorkLogBlock {
  kind: 'preparation' | 'agent-group';
  id: string;
  agentId: string;
  agentType: string;
  agentName: string;
  items: WorkLogItem[];
  status: WorkStatus;
  subtaskId?: string;
  /** It is running, but can't go on without the user. */
  isWaiting?: boolean;
  /** The question in it whose card waits for the user. */
  openCardId?: string;
}
