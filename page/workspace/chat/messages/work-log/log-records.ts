import type { AgentLogEntry, InteractionRequest } from '#page/run-engine/chat/task/task-types.ts';

export interface WorkLogEntry {
  entry: AgentLogEntry;
  agentId: string;
  agentType: string;
  agentName: string;
}

type WorkStatus = 'running' | 'done';

export interface ToolItem {
  kind: 'tool';
  id: string;
  rowTitle: string;
  toolkitName: string;
  method: string;
  /** Consecutive calls with the same key are merged into one line. */
  foldKey?: string;
  detail: string;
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
  /** Identifies the call that the text describes. */
  pairKey?: string;
}

export interface HumanInputItem {
  kind: 'human-input';
  id: string;
  question: string;
  response?: string;
  interaction?: InteractionRequest;
}

export interface RepeatedToolItem {
  kind: 'repeated-tool';
  id: string;
  rowTitle: string;
  toolkitName: string;
  method: string;
  calls: ToolItem[];
  status: WorkStatus;
}

export type WorkLogItem = ToolItem | MessageItem | HumanInputItem;

interface Block {
  id: string;
  agentId: string;
  agentType: string;
  agentName: string;
  items: WorkLogItem[];
  status: WorkStatus;
}
export interface PreparationBlock extends Block {
  kind: 'preparation';
}
/** One turn of an agent. */
export interface ActionBlock extends Block {
  kind: 'action';
}
/** An agent's turns, shown as one. */
export interface AgentGroup extends Block {
  kind: 'agent-group';
  doneToolCount: number;
  totalToolCount: number;
}
export type ShownBlock = PreparationBlock | AgentGroup;
