import type { AgentPluginRequests } from './agent-plugins.ts';
import type { InstallRequests } from './bundle-installs.ts';
import type { GitRequests } from './git.ts';
import type { MemoryRequests } from './memory.ts';
import type { CommandInboxRequests } from './remote-control.ts';
import type { Bytes, EventStream, Success } from './requests.ts';
import type {
  Artifact,
  ArtifactManifest,
  ChatStep,
  RunEvent,
  RunStatus,
  Subtask,
} from './run-stream.ts';
import type { SkillRequests } from './skills.ts';
import type { User } from './user.ts';
import type { PublishRequests } from './workspace-bundles.ts';
import type { ProfileRequests } from './workspace-configuration.ts';

/** The requests of the local agent backend, for `Query`, `Body` and `Answer` of `requests.ts`. */
export interface BackendRequests
  extends MemoryRequests,
    ProfileRequests,
    PublishRequests,
    InstallRequests,
    AgentPluginRequests,
    CommandInboxRequests,
    GitRequests,
    SkillRequests {
  'GET /health': { answer: { status: string } };

  // Runs and the chat that starts them: `standalone/agent-backend/runs/routes.ts` answers
  'POST /chat': { body: ChatRunRequest; answer: EventStream<ChatStep> };
  'POST /chat/{projectId}': { body: NextMessage; answer: object };
  'DELETE /chat/{projectId}': { answer: object };
  /** The status is "done" when nothing is at work, and may be "paused". */
  'GET /chat/{projectId}/status': { answer: { has_lock: boolean; status: string } };
  'POST /chat/{projectId}/human-reply': {
    body: HumanReply;
    answer: { code: 0 | 1; text?: string };
  };
  /** With a task's id, it does nothing once another one has followed. */
  'POST /chat/{projectId}/skip-task': {
    body: { project_id?: string; task_id?: string };
    answer: object;
  };
  // These three are only used by other devices. They change what waits for the current task to end.
  'PUT /chat/{projectId}': { body: NextMessage; answer: object };
  'POST /chat/{projectId}/add-task': { body: AddedTask; answer: object };
  'DELETE /chat/{projectId}/remove-task/{taskId}': { answer: object };
  'PUT /task/{projectId}': { body: { task: Subtask[] }; answer: object };
  'POST /task/{projectId}/start': { body: object; answer: object };
  'PUT /task/{projectId}/take-control': {
    body: { action: 'pause' | 'resume' | 'stop' };
    answer: object;
  };
  'POST /task/{projectId}/add-agent': { body: AddedAgent; answer: object };
  'GET /runs': { query: RunListQuery; answer: RunList };
  'GET /runs/{runId}/events': {
    query: { after_sequence: number; limit: number };
    answer: RunEventPage;
  };
  'GET /runs/{runId}/stream': { query: { after_sequence: number }; answer: EventStream<RunEvent> };
  /** Stops the account's tasks, which can then be resumed. Not every backend supports this. */
  'POST /runs/interrupt': { answer: object };
  'POST /runs/{runId}/resume': { body: RunChangeRequest; answer: object };
  'POST /runs/{runId}/cancel': { body: RunChangeRequest; answer: object };
  'GET /runs/{runId}/interactions': {
    query: { status: 'pending' };
    answer: { interactions: PendingInteraction[] };
  };
  'POST /runs/{runId}/interactions/{interactionId}/decisions': {
    body: InteractionDecision;
    answer: object;
  };
  'GET /projects/{projectId}/follow-ups': { answer: { items: FollowUpRequest[] } };
  'POST /projects/{projectId}/follow-ups': { body: NewFollowUp; answer: FollowUpRequest };
  'POST /projects/{projectId}/follow-ups/{requestId}/send-now': { answer: FollowUpRequest };
  'DELETE /projects/{projectId}/follow-ups/{requestId}': { answer: FollowUpRequest };
  'GET /follow-ups/pending': {
    query: { source: FollowUpSource };
    answer: { items: FollowUpRequest[] };
  };
  'GET /follow-ups/source-command/{commandId}': { answer: FollowUpRequest };

  // Files
  'POST /files': { body: FormData; answer: { file_id: string; filename: string } };
  /** Deletes stored attachments, unless a message with them was sent or waits to be sent. */
  'DELETE /files': { body: { paths: string[] }; answer: object };
  /** Returns those of the attached files that don't exist any more. */
  'POST /files/missing': { body: { paths: string[] }; answer: { paths: string[] } };
  'GET /files': { query: ProjectFilesQuery; answer: ProjectFile[] };
  'GET /files/changes': { query: FileChangesQuery; answer: ArtifactManifest };
  'GET /files/stream': { query: ProjectFilesQuery & { path: string }; answer: Bytes };

  // Spaces on disk
  'GET /workspace/capabilities': { answer: { binding_enabled: boolean } };
  'GET /workspace/current': {
    query: User & { space_id: string };
    answer: { bound: boolean; workspace_root: string | null };
  };
  'POST /workspace/bind': { body: User & { space_id: string; path: string }; answer: object };
  'POST /workspace/scratch': {
    body: User & { space_id: string };
    answer: { workspace_root: string };
  };
  /** For a deleted Space. */
  'DELETE /workspace/{spaceId}': { query: User; answer: object };
  'POST /workspace/reconcile': { body: User & { active_space_ids: string[] }; answer: object };
  'GET /spaces/{spaceId}/permission-profile': { answer: PermissionProfile };
  'PUT /spaces/{spaceId}/permission-profile': {
    body: PermissionProfileChange;
    answer: PermissionProfile;
  };

  // Models
  'POST /model/validate': { body: ModelTrial; answer: ModelTrialResult };
  'POST /remote-sub-agent/validate': {
    body: { provider: string; api_key: string; base_url: string; agent_name: string };
    answer: { is_valid: boolean; message: string };
  };

  // Connectors
  'GET /mcp/list': { answer: { mcpServers: Record<string, McpServer> } };
  /** What a server offers, or why it doesn't work. Not every backend supports this. */
  'GET /mcp/{name}/tools': {
    answer: {
      tools: { name: string; description: string }[];
      error?: string;
      /** It is still starting. */
      isStarting?: boolean;
    };
  };
  'POST /mcp/install': { body: { name: string; mcp: McpServer }; answer: Success };
  'PUT /mcp/{name}': { body: McpServer; answer: Success };
  'DELETE /mcp/{name}': { answer: Success };
  'POST /install/tool/{tool}': { answer: ToolInstallation };
  'GET /oauth/status/{tool}': { answer: { status: string; error?: string } };
  'POST /linkedin/save-token': { body: OAuthTokens; answer: object };
  'DELETE /uninstall/tool/{tool}': { answer: Success };

  // Browsers that the agents may drive, where there is no host that keeps them
  'GET /browser/cdp/list': { answer: PoolBrowser[] };
  'POST /browser/cdp/launch': { answer: Success & { port?: number } };
  'POST /browser/cdp/connect': { body: { port: number; name: string }; answer: Success };
  'DELETE /browser/cdp/{port}': { answer: Success };

  // Sites that the user signed in to for the agents
  'POST /browser/login': { answer: Success };
  'GET /browser/status': { answer: { is_open: boolean } };
  'GET /browser/cookies': { answer: { success: boolean; domains?: CookieDomain[] } };
  'DELETE /browser/cookies': { answer: Success };
  'DELETE /browser/cookies/{domain}': { answer: Success };
}

export interface PoolBrowser {
  id: string;
  port: number;
  isExternal: boolean;
  name: string;
  addedAt: number;
  /** The user works in it, so removing it only disconnects it. */
  staysOpen?: boolean;
  /** The cloud's id of the account that it belongs to. */
  account?: string;
}

export interface CookieDomain {
  /** May begin with a dot. */
  domain: string;
  cookie_count: number;
}

export interface ModelConfig {
  model_platform: string;
  model_type?: string;
  api_key?: string;
  api_url?: string;
  model_config_dict?: Record<string, unknown>;
  extra_params?: Record<string, unknown>;
}

/** What the user has entered for a model, before it is saved. */
export interface ModelTrial {
  model_platform: string;
  model_type: string;
  api_key: string | null;
  url: string;
  model_config_dict?: Record<string, unknown>;
  extra_params?: Record<string, unknown>;
}

export interface ModelTrialResult {
  is_valid: boolean;
  /** Whether it called a tool when it was asked to. */
  is_tool_calls: boolean;
  message: string;
}

/** Agents of an outside service that the run's own agents may hand tasks to. */
export interface RemoteSubAgentConfig {
  enabled: true;
  provider: 'gemini_agents';
  gemini_agents: {
    api_key: string;
    base_url: string;
    agent_name: string;
    max_wall_time_seconds: number;
    poll_interval_seconds: number;
  };
}

export interface NewAgent {
  name: string;
  description: string;
  tools: string[];
  mcp_tools: { mcpServers: Record<string, McpServer> };
  custom_model_config?: ModelConfig;
}

interface AddedAgent extends NewAgent {
  email: string;
}

/** A browser that the agents of a run may drive. */
export interface RunBrowser {
  id: string;
  port: number;
  endpoint?: string;
  isExternal: boolean;
  name?: string;
  managedBy?: string;
  targetUrl?: string;
}

export type SessionMode = 'workforce' | 'single-agent';
export type WorkdirMode = 'direct-write' | 'artifact-only';

/** What starts a run, or takes it up again. */
export interface ChatRunRequest extends User {
  space_id?: string;
  project_id: string;
  task_id: string;
  run_id: string;
  space_root_path?: string;
  workdir_mode?: WorkdirMode;
  question: string;
  model_platform: string;
  model_type: string;
  api_key: string;
  api_url: string;
  model_config_dict: Record<string, unknown>;
  extra_params: Record<string, unknown>;
  thinking_effort?: string;
  auth_source?: 'codex_subscription';
  installed_mcp: { mcpServers: Record<string, McpServer> };
  language: string;
  allow_local_system: boolean;
  attaches: string[];
  summary_prompt: string;
  new_agents: NewAgent[];
  browser_port?: number;
  cdp_browsers: RunBrowser[];
  env_path: string;
  search_config: Record<string, string>;
  server_url?: string;
  session_mode: SessionMode;
  remote_sub_agent_config: RemoteSubAgentConfig | null;
  project_context?: string;
  resume_request_id?: string;
  review_handoff_ids: string[];
}

/** The code of the refusal of a run while another one is at work in the session. */
export const SESSION_BUSY = 'session_busy';

/** A further message of a session whose stream is open. */
export interface NextMessage {
  question: string;
  task_id: string;
  attaches?: string[];
  project_context?: string;
  review_handoff_ids?: string[];
  target?: string;
}

interface AddedTask {
  content: string;
  project_id: string;
  task_id?: string;
  additional_info?: unknown;
  /** 0 is the first place, and the end is the default. */
  insert_position?: number;
}

interface HumanReply {
  agent: string;
  reply: string;
  interaction_id?: string;
  decision_request_id?: string;
}

export interface RunListQuery {
  project_id?: string;
  status?: RunStatus[];
  limit?: number;
}

export interface RunRecord {
  run_id: string;
  project_id: string;
  status: RunStatus;
  /** The sequence of its last event. */
  version: number;
  created_at: number;
  updated_at: number;
  origin: RunEvent['origin'];
  resume_blocked_reason?: string | null;
  latest_attempt?: { attempt_number: number; status: string };
  total_attempt_elapsed_ms?: number;
  /** Whether a subtask had failed when the run was completed. */
  has_failed_subtask?: boolean;
}

export interface RunList {
  project_id?: string;
  runs: RunRecord[];
  has_more?: boolean;
  cloud_restore_pending?: boolean;
}

export interface RunEventPage {
  run_id: string;
  events: RunEvent[];
  has_more: boolean;
  next_sequence: number;
}

/** Repeated with the same `request_id`, it takes effect only once. */
interface RunChangeRequest {
  request_id: string;
  reason: string;
}

export interface PendingInteraction {
  interaction_id: string;
  status: 'requested' | 'presented';
  version: number;
  action_digest?: string;
}

export interface InteractionDecision {
  decision_request_id: string;
  decision:
    | { decision: 'approved' | 'rejected'; scope?: 'once' | 'run' | 'space' }
    | { option_id: string; value?: unknown }
    | { values: Record<string, unknown> };
  expected_version: number;
  action_digest?: string;
  actor_type: 'user';
  actor_id: string;
  source: 'desktop' | 'remote_control';
  continue_active_attempt: boolean;
}

export type FollowUpSource = 'local' | 'scheduled' | 'remote_control';

export interface NewFollowUp {
  request_id: string;
  content: string;
  attachment_paths: string[];
  review_handoff_ids?: string[];
  delivery_mode: 'wait' | 'send_now';
  source: FollowUpSource;
  source_command_id?: string;
}

export interface FollowUpRequest extends Required<Omit<NewFollowUp, 'source_command_id'>> {
  project_id: string;
  source_command_id?: string | null;
  /** In seconds. */
  created_at: number;
  status: 'pending' | 'admitted' | 'cancelled';
  admitted_run_id?: string | null;
  last_error?: string | null;
}

export interface ProjectFilesQuery extends User {
  project_id: string;
  space_id?: string;
}

interface FileChangesQuery extends ProjectFilesQuery {
  task_id: string;
}

export interface ProjectFile {
  filename: string;
  /** Absolute, or a path on the backend. */
  url: string;
  relativePath: string;
  size: number;
  modifiedAt: number;
  supportsRanges: boolean;
  artifact_id?: Artifact['artifact_id'];
}

export interface PermissionProfile {
  profile_name: 'read_only' | 'request_approval' | 'auto_reviewer' | 'full_access';
  revision: number;
}

export interface PermissionProfileChange {
  profile_name: PermissionProfile['profile_name'];
  request_id: string;
  updated_by: string;
  expected_revision: number;
}

export interface McpServer {
  command?: string;
  /** Some writers give the list as text. */
  args?: string[] | string;
  env?: Record<string, string>;
  url?: string;
  description?: string;
  [more: string]: unknown;
}

/** What a service gives for the code with which its sign-in page returns. */
export interface OAuthTokens {
  access_token?: string;
  refresh_token?: string;
  expires_in?: number;
}

interface ToolInstallation {
  success: boolean;
  status?: string;
  toolkit_name?: string;
  warning?: string;
  error?: string;
}
