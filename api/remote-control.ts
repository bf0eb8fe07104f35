import type { ChatStep, RunEvent } from './run-stream.ts';

/**
 * What the devices, the cloud and the agent backend say to each other when a link steers a desktop.
 */

/** In the order in which a desktop lists them. */
export const REMOTE_COMMAND_TYPES = [
  'user_message',
  'human_reply',
  'interaction_decision',
  'stop',
  'skip_task',
  'add_task',
  'remove_task',
  'supplement',
  'switch_project_view',
  'space_project_upsert',
  'space_overlay_list',
  'space_apply_project_run',
  'space_refresh_project',
  'space_discard_project_overlays',
] as const;
export type RemoteCommandType = (typeof REMOTE_COMMAND_TYPES)[number];

export interface RemoteCommand {
  id: string;
  type: RemoteCommandType;
  /** Its fields depend on the type. */
  payload?: Record<string, unknown>;
  session_id?: string;
  user_id?: number | string;
  project_id?: string | null;
  target_project_id?: string | null;
  target_brain_session_id?: string | null;
  brain_session_id?: string | null;
  /** The id for the task that the message starts. */
  next_task_id?: string | null;
  space_id?: string | null;
  source_channel?: string;
  /** The command must not start after this time. Not every cloud sets it. */
  expires_at?: string;
}

/** The last five are final. */
export type RemoteCommandStatus =
  | 'pending'
  | 'leased'
  | 'sent'
  | 'delivered'
  | 'confirmed'
  | 'durably_received'
  | 'accepted'
  | 'running'
  | 'rejected'
  | 'completed'
  | 'failed'
  | 'outcome_unknown'
  | 'expired';

/** The desktop can't know whether the command was carried out. */
export const UNKNOWN_OUTCOME_CODES = ['COMMAND_OUTCOME_UNKNOWN_AFTER_RESTART', 'BRIDGE_TIMEOUT'];

/**
 * The cloud's requests. All but the first need the link's token in the header below, and no
 * account.
 */
export interface RemoteControlRequests {
  'POST /api/v1/remote-control/sessions': {
    body: NewRemoteControlSession;
    answer: { session_id: string; url: string; expires_at: string };
  };
  'GET /api/v1/remote-control/sessions/{sessionId}': { answer: RemoteControlSession };
  'POST /api/v1/remote-control/sessions/{sessionId}/extend': {
    body: { extend_seconds: number };
    answer: { expires_at: string };
  };
  'DELETE /api/v1/remote-control/sessions/{sessionId}': { answer: object };
  'GET /api/v1/remote-control/sessions/{sessionId}/steps': {
    query: { since: number; limit: number; order: 'asc' };
    answer: { items: RemoteStep[]; has_more: boolean; next_since: number };
  };
  'GET /api/v1/remote-control/sessions/{sessionId}/snapshot': {
    query: { project_id?: string; event_limit: number };
    answer: RemoteSnapshot;
  };
  'GET /api/v1/remote-control/sessions/{sessionId}/events': {
    query: { project_id?: string; after_cursor: number; limit: number };
    answer: {
      items: CloudRunEvent[];
      has_more: boolean;
      next_cursor: number;
      current_cursor: number;
    };
  };
  'POST /api/v1/remote-control/sessions/{sessionId}/commands': {
    body: SentRemoteCommand;
    answer: { command_id: string; status: RemoteCommandStatus };
  };
}

export const LINK_TOKEN_HEADER = 'X-Remote-Control-Token';

export interface NewRemoteControlSession {
  desktop_instance_id: string;
  space_id: string;
  project_id?: string;
  brain_session_id?: string;
  title: string;
}

export interface RemoteControlSession {
  title: string;
  status: 'active' | 'revoked';
  /** Whether the desktop can take commands. */
  bridge_status: 'online' | 'offline';
  expires_at: string;
  project_id?: string | null;
  current_project_id?: string | null;
}

export interface RemoteStep {
  step_id: number;
  task_id: string;
  project_id: string;
  step: ChatStep['step'];
  data: unknown;
  timestamp: number;
}

/** `cloud_cursor` counts the events of a session, over all of its runs and without gaps. */
export type CloudRunEvent = RunEvent & { cloud_cursor: number };

export interface RemoteSnapshot {
  project_id: string;
  current_cursor: number;
  runs: {
    run_id: string;
    status: string;
    expected_next_run_sequence: number;
    updated_at: string;
    run_version: number;
    origin?: string | null;
  }[];
  recent_events: CloudRunEvent[];
  events_truncated: boolean;
}

export interface SentRemoteCommand {
  type: RemoteCommandType;
  payload: Record<string, unknown>;
  source_channel: 'remote_web';
  /** The same when the command is sent again, so that it is carried out only once. */
  client_request_id: string;
  target_project_id?: string;
  target_brain_session_id?: string;
}

/** The agent backend's requests: it remembers each command, so that none acts twice. */
export interface CommandInboxRequests {
  'POST /remote-control/commands/inbox': { body: RemoteCommand; answer: ReceivedCommand };
  'POST /remote-control/commands/{commandId}/admission': { body: CommandAdmission; answer: object };
  'POST /remote-control/commands/{commandId}/result': { body: CommandResult; answer: object };
  'GET /remote-control/commands/inbox/pending': {
    query: { limit: number };
    answer: { items: { payload: RemoteCommand }[] };
  };
}

export interface ReceivedCommand {
  command: {
    state: 'received' | 'accepted' | 'rejected' | 'completed' | 'failed';
    last_error?: string | null;
  };
  may_execute: boolean;
  /** Once the outcome of the command is known. */
  execution_event?: {
    event_type: 'execution.completed' | 'execution.failed';
    payload: Pick<CommandResult, 'error_code' | 'error'> & Partial<Pick<CommandResult, 'result'>>;
  } | null;
}

export type CommandAdmission =
  | { status: 'accepted'; event_id: string }
  | { status: 'rejected'; event_id: string; reason: string };

export interface CommandResult {
  status: 'completed' | 'failed';
  /** The same for each repetition. */
  event_id: string;
  result: Record<string, unknown>;
  error_code?: string;
  error?: string;
}

/** What the desktop reports to the cloud about a command. */
export interface CommandAck extends Partial<Omit<CommandResult, 'status' | 'event_id'>> {
  status: 'acknowledged' | 'failed';
  /** This answer repeats an earlier one. */
  replayed_from_cache?: true;
}
