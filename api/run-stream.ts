/** What the agent backend reports about a run: the steps of its chat stream, and its journal. */

/** Statuses of a run, as the run list gives them. */
export type RunStatus =
  'pending' | 'running' | 'waiting_for_user' | 'completed' | 'failed' | 'cancelled' | 'interrupted';

export interface Subtask {
  id: string;
  content: string;
  status?: string;
}

export interface Todo {
  id: string;
  content: string;
  active_form: string;
  status: 'pending' | 'in_progress' | 'completed';
}

/** A file that a run made or changed. */
export interface Artifact {
  artifact_id: string;
  path: string;
  filename: string;
  relativePath: string;
  changeType: string;
  size: number;
  modifiedAt: number;
  uploadPolicy: string;
  localPathAvailable: boolean;
  asset_ref?: AssetReference;
}

/** Where the cloud keeps a file. */
export interface AssetReference {
  chat_file_id: number;
  key: string;
  bucket: string;
  filename: string;
  size: number;
  content_type: string;
}

export interface ArtifactManifest {
  artifacts: Artifact[];
  /** How many files that were there before the run are gone. */
  deleted_count?: number;
  scan_status: string;
  truncated: boolean;
}

interface AgentTurn {
  agent_id: string;
  agent_name: string;
  process_task_id: string;
  state: string;
  message: string;
  tokens?: number;
}

interface ToolCall {
  /** The same when the call begins and when it ends. */
  tool_call_id?: string;
  agent_id: string;
  agent_name: string;
  process_task_id: string;
  toolkit_name: string;
  method_name: string;
  /** The input when the call begins, the output when it ends. */
  message: string;
}

interface RuleMatcher {
  action_pattern: string;
  resource_pattern: string;
  matcher_kind: string;
  /** The action in words. */
  display_operation?: string;
}

interface FormField {
  id: string;
  label: string;
  type?: string;
  required?: boolean;
  [more: string]: unknown;
}

/** An agent's question, or its request for permission. */
export interface Ask {
  interaction_id: string;
  interaction_type: string;
  run_id: string;
  agent: string;
  /** The subtask that waits for the answer. */
  process_task_id?: string;
  question: string;
  /** What the agent says that the action is for, in a line of plain text. */
  purpose?: string;
  /** Whether the question goes on, after its first paragraph, with the changed lines of a file. */
  shows_change?: boolean;
  /** The line of the question that is only about "Always allow". */
  about_always?: string;
  version: number;
  title?: string;
  action_digest?: string;
  allowed_scopes?: string[];
  operation?: string;
  target_resources?: string[];
  display_arguments?: Record<string, unknown>;
  rule_matcher?: RuleMatcher;
  options?: { id: string; label: string; description?: string }[];
  fields?: FormField[];
  expires_at?: string | number;
  deadline_at?: string | number;
}

interface WholeMessage {
  /** Of the message that the journal has piece by piece, from when it was being written. */
  message_id?: string;
}

interface StepMessage extends WholeMessage {
  content?: string;
  notice?: string;
  answer?: string;
  question?: string;
  /** The agent was stopped before it had said everything. */
  is_partial?: boolean;
}

/** The data of each step, by its name. */
export interface StepData {
  confirmed: { question: string };
  new_task_state: { task_id: string; content: string };
  /**
   * The plan while it is being written: the next piece, or all until now. `is_whole` tells that it is all, also
   * if it begins otherwise than before.
   */
  decompose_text: { content: string; is_whole?: boolean };
  project_metadata: {
    project_name: string;
    project_summary: string;
    summary_task: string;
    task_id?: string;
  };
  to_sub_tasks: { sub_tasks: Subtask[]; summary_task: string };
  create_agent: { agent_name: string; agent_id: string; tools: string[] };
  assign_task: {
    assignee_id: string;
    task_id: string;
    content: string;
    state: 'waiting' | 'running';
    failure_count: number;
  };
  activate_agent: AgentTurn;
  deactivate_agent: AgentTurn;
  activate_toolkit: ToolCall;
  deactivate_toolkit: ToolCall;
  terminal: { agent_name: string; process_task_id: string; output: string };
  write_file: {
    agent_name: string;
    process_task_id: string;
    file_path: string;
    /** Within the folder of the task. */
    relative_path?: string;
  };
  notice: { process_task_id: string; notice: string; title?: string } & WholeMessage;
  todo_state: { agent_id: string; todos: Todo[] };
  task_state: {
    task_id: string;
    state: 'DONE' | 'FAILED';
    result: string;
    failure_count: number;
  };
  request_usage: { tokens: number; agent_id: string; step_total_tokens: number };
  artifact_manifest: ArtifactManifest;
  artifact_uploaded: { artifact_id: string; asset_ref: AssetReference };
  wait_confirm: { content: string; question: string } & WholeMessage;
  ask: Ask;
  human_reply: {
    interaction_id: string;
    reply?: string;
    content?: string;
    /** In place of words. */
    decision?: { option_id?: string };
  };
  end:
    | string
    | ({
        message?: string;
        content?: string;
        result?: string;
        summary?: string;
        tokens?: number;
      } & WholeMessage);
  error:
    | string
    | {
        message: string;
        retryable?: boolean;
        /** Which settings would help. */
        settings?: 'models';
      };
  context_too_long: { current_length: number; max_length: number };
  add_task: { project_id: string; content: string };
  remove_task: { task_id: string; project_id: string };
  sync: object;
  notice_card: string | StepMessage;
  failed: string | StepMessage;
  agent_summary_end: string | StepMessage;
  agent_end: string | StepMessage;
}

export type StepName = keyof StepData;

/** The type of the event with which a journal repeats the step. */
export function eventTypeOfStep(step: StepName): string {
  switch (step) {
    case 'artifact_manifest':
      return 'artifact.manifest.finalized';
    case 'artifact_uploaded':
      return 'artifact.uploaded';
    case 'error':
      return 'run.failed';
    default:
      return `legacy.${step}`;
  }
}

/** One message of the chat stream. */
export type ChatStep = {
  [Name in StepName]: {
    step: Name;
    data: StepData[Name];
    /** Of a playback only; seconds or milliseconds. */
    timestamp?: number;
    created_at?: string | number;
  };
}[StepName];

/** One entry of a run's journal. */
export interface RunEvent {
  /** Unique over all runs. */
  event_id: string;
  project_id: string;
  run_id: string;
  /** From 1 without gaps. */
  sequence: number;
  run_version: number;
  event_type: string;
  payload: Record<string, unknown>;
  /** The chat step that this event mirrors. */
  legacy_step?: StepName | null;
  /** In seconds. */
  created_at: number;
  origin: 'local' | 'cloud_restore' | 'remote';
}
