import type { AutomationRequests } from './automations.ts';
import type { McpServer, OAuthTokens, SessionMode, WorkdirMode } from './backend.ts';
import type { ConnectorGatewayRequests } from './connector-gateway.ts';
import type { RemoteControlRequests } from './remote-control.ts';
import type { AssetReference, ChatStep } from './run-stream.ts';
import type { BundleCloudRequests } from './workspace-bundles.ts';

/** The requests of the cloud service, for `Query`, `Body` and `Answer` of `requests.ts`. */
export interface CloudRequests
  extends BundleCloudRequests,
    RemoteControlRequests,
    AutomationRequests,
    ConnectorGatewayRequests {
  // Accounts
  'POST /api/v1/user/sign-in': { body: { email: string; password: string }; answer: SignedIn };
  'POST /api/v1/user/sign-up': {
    body: { email: string; password: string; invite_code?: string };
    answer: SignedIn;
  };
  'POST /api/v1/user/sign-in/provider': {
    body: { access_token: string; invite_code?: string };
    answer: SignedIn;
  };
  'GET /api/v1/user/me': { answer: CloudUser };
  'GET /api/v1/user/key': { answer: UserKey };
  'GET /api/v1/user/invite-code': { answer: { invite_code: string } };
  'GET /api/v1/user/privacy': { answer: Privacy };
  'PUT /api/v1/user/privacy': { body: Privacy; answer: Privacy };

  // Spaces and their sessions
  'GET /api/v1/spaces': { answer: CloudSpace[] };
  'POST /api/v1/spaces': { body: NewSpace; answer: CloudSpace };
  'POST /api/v1/spaces/legacy': { body: object; answer: CloudSpace };
  'PATCH /api/v1/spaces/{spaceId}': { body: SpaceChange; answer: CloudSpace };
  'DELETE /api/v1/spaces/{spaceId}': { answer: object };
  'GET /api/v1/spaces/{spaceId}/projects': { answer: CloudProject[] };
  'POST /api/v1/spaces/{spaceId}/projects': { body: NewProject; answer: CloudProject };
  'PATCH /api/v1/spaces/{spaceId}/projects/{projectId}': {
    body: ProjectChange;
    answer: Partial<CloudProject>;
  };
  'POST /api/v1/spaces/{spaceId}/projects/{projectId}/refresh': {
    body: { force?: boolean };
    answer: CloudProject;
  };
  'GET /api/v1/spaces/{spaceId}/projects/{projectId}/overlays': {
    query: { run_id?: string };
    answer: { overlays: Overlay[] };
  };
  'POST /api/v1/spaces/{spaceId}/projects/{projectId}/apply': {
    body: OverlayChoice;
    answer: object;
  };
  'POST /api/v1/spaces/{spaceId}/projects/{projectId}/discard': {
    body: OverlayChoice;
    answer: object;
  };

  // What was said and done in them
  'POST /api/v1/chat/history': { body: HistoryRecord; answer: StoredHistory };
  'PUT /api/v1/chat/history/{historyId}': { body: HistoryChange; answer: StoredHistory };
  'DELETE /api/v1/chat/history/{historyId}': { answer: object };
  'GET /api/v1/chat/histories': { answer: { items: StoredHistory[] } };
  'GET /api/v1/chat/histories/grouped': {
    query: { include_tasks: boolean | 'true' | 'false'; space_id?: string };
    answer: { projects: GroupedHistoryProject[] };
  };
  'GET /api/v1/chat/histories/grouped/{projectId}': {
    query: { include_tasks: boolean | 'true' | 'false' };
    answer: SessionHistory;
  };
  'PUT /api/v1/chat/project/{projectId}/name': {
    query: { new_name: string };
    answer: { code: number };
  };
  /** From the standalone agent backend, at the end of a run, for playbacks elsewhere. */
  'POST /api/v1/chat/steps': { body: { task_id: string; steps: ChatStep[] }; answer: object };
  'GET /api/v1/chat/steps/playback/{taskId}': { query: { delay_time?: number }; answer: Playback };
  'POST /api/v1/chat/share': { body: { task_id: string }; answer: { share_token: string } };
  'GET /api/v1/chat/share/info/{shareToken}': { answer: { question: string } };
  'GET /api/v1/chat/share/playback/{shareToken}': {
    query: { delay_time?: number };
    answer: Playback;
  };
  'GET /api/v1/chat/snapshots': { query: { api_task_id: string }; answer: StoredSnapshot[] };
  'POST /api/v1/chat/snapshots': { body: NewSnapshot; answer: StoredSnapshot };
  'POST /api/v1/chat/files/upload': { body: FormData; answer: AssetReference };
  'GET /api/v1/chat/files/{fileId}/download': { answer: { download_url: string } };
  'POST /api/chat/logs': { body: FormData; answer: object };

  // Models
  'GET /api/v1/providers': { query: { prefer?: boolean }; answer: { items: ModelProvider[] } };
  'POST /api/v1/provider': { body: NewModelProvider; answer: ModelProvider };
  'PUT /api/v1/provider/{providerId}': { body: NewModelProvider; answer: ModelProvider };
  'DELETE /api/v1/provider/{providerId}': { answer: object };
  'POST /api/v1/provider/prefer': { body: { provider_id: number }; answer: object };
  'GET /api/v1/cloud-models': { query: { kind: 'chat' }; answer: CloudModels };
  'GET /api/v1/remote-sub-agent-providers': {
    query: { provider_name?: string; enabled?: boolean };
    answer: { items: RemoteSubAgentProvider[] };
  };
  'POST /api/v1/remote-sub-agent-providers': {
    body: NewRemoteSubAgentProvider;
    answer: RemoteSubAgentProvider;
  };
  'PUT /api/v1/remote-sub-agent-providers/{providerId}': {
    body: NewRemoteSubAgentProvider;
    answer: RemoteSubAgentProvider;
  };
  'DELETE /api/v1/remote-sub-agent-providers/{providerId}': { answer: object };

  // Settings and connectors
  'GET /api/v1/configs': { query: { config_group?: string }; answer: ConfigEntry[] };
  'POST /api/v1/configs': { body: NewConfigEntry; answer: ConfigEntry };
  'PUT /api/v1/configs/{configId}': { body: NewConfigEntry; answer: ConfigEntry };
  'DELETE /api/v1/configs/{configId}': { answer: object };
  'GET /api/v1/config/info': { answer: Record<string, { env_vars: string[]; toolkit: string }> };
  /** Exchanges the code with which a service's sign-in page returned to the application. */
  'POST /api/v1/oauth/{provider}/token': { body: { code: string }; answer: OAuthTokens };
  'GET /api/v1/mcp/users': { answer: { items: UserConnector[] } };
  'PUT /api/v1/mcp/users/{connectorId}': {
    body: Partial<Omit<UserConnector, 'id'>>;
    answer: UserConnector;
  };
  'DELETE /api/v1/mcp/users/{connectorId}': { answer: object };
  /** Adds an enabled record for each server of the document. */
  'POST /api/v1/mcp/import/local': {
    body: { mcpServers: Record<string, McpServer>; [more: string]: unknown };
    answer: { detail?: string };
  };
  'POST /api/v1/mcp/import/remote': {
    body: { server_name: string; server_url: string };
    answer: { mcp_user?: UserConnector; detail?: string };
  };
  'GET /api/v1/server/capabilities': { answer: ServerCapabilities };
}

export interface CloudUser {
  username: string;
  email: string;
  user_id: number;
}

/** The token's payload holds the user's number as `id`. */
export interface SignedIn extends CloudUser {
  token: string;
}

/** What the user's runs on cloud models are paid with; without a `value` none starts. */
interface UserKey {
  value?: string;
  api_url?: string;
  text?: string;
}

interface Privacy {
  help_improve: boolean;
}

export interface NewSpace {
  id?: string;
  name: string;
  description?: string | null;
  source_type: 'blank' | 'folder' | 'legacy';
  root_path?: string | null;
  root_fingerprint?: string | null;
  metadata?: Record<string, unknown> | null;
}

export interface SpaceChange extends Partial<Omit<NewSpace, 'id'>> {
  status?: CloudSpace['status'];
}

export interface CloudSpace {
  id: string;
  name: string;
  description?: string | null;
  user_id: number;
  source_type: NewSpace['source_type'];
  root_path?: string | null;
  root_fingerprint?: string | null;
  status: 'active' | 'archived';
  schema_version: number;
  created_at: string;
  updated_at: string;
  metadata: Record<string, unknown>;
}

export interface NewProject {
  id: string;
  name: string;
  description?: string | null;
  mode?: SessionMode | null;
  workdir_mode?: WorkdirMode | null;
  metadata?: Record<string, unknown> | null;
}

/** `metadata` is merged key by key; null takes a key's value away. */
export interface ProjectChange extends Partial<Omit<NewProject, 'id'>> {
  status?: string;
}

export interface CloudProject {
  id: string;
  user_id: number;
  space_id: string;
  name: string;
  description?: string | null;
  mode?: SessionMode | null;
  workdir_mode?: WorkdirMode | null;
  status: string;
  created_at: string;
  updated_at: string;
  metadata: Record<string, unknown>;
  base_snapshot_id?: string;
}

/** A file that a run keeps apart from the space until it is applied. */
export interface Overlay {
  run_id: string;
  path: string;
  status: string;
  metadata: { source_path?: string; source_root?: string };
}

interface OverlayChoice {
  run_id?: string;
  paths?: string[];
  force_resolutions?: unknown;
}

/** What the page reports about a run when it starts. */
export interface HistoryRecord {
  space_id?: string;
  project_id: string;
  task_id: string;
  run_id: string;
  user_id?: number | null;
  mode?: SessionMode;
  workdir_mode?: WorkdirMode;
  question: string;
  language: string;
  model_platform: string;
  model_type: string;
  api_url: string;
  max_retries: number;
  file_save_path: string;
  installed_mcp: string;
  /** 1 ongoing or stopped, 2 completed. */
  status: number;
  tokens: number;
}

export interface HistoryChange {
  project_name?: string;
  summary?: string;
  tokens?: number;
  status?: number;
  /** Something in it had failed when it ended, such as a subtask. */
  ended_with_failure?: boolean;
}

export interface StoredHistory extends HistoryRecord {
  id: number;
  project_name?: string | null;
  summary?: string | null;
  ended_with_failure?: boolean;
  created_at: string;
  updated_at: string;
}

export interface GroupedHistoryProject {
  project_id: string;
  space_id?: string | null;
  project_name?: string | null;
  total_tokens: number;
  task_count: number;
  total_triggers: number;
  latest_task_date: string;
  last_prompt: string;
  tasks: StoredHistory[];
  total_completed_tasks: number;
  total_ongoing_tasks: number;
  average_tokens_per_task: number;
  /** Whether the newest task `ended_with_failure`. Not every service tells. */
  latest_task_failed?: boolean;
}

export interface SessionHistory extends GroupedHistoryProject {
  /**
   * The tasks that the user has deleted. The service may have lost others that it doesn't list. Without this
   * field, those that it doesn't list were deleted.
   */
  deleted_task_ids?: string[];
}

/** Server-sent events, closed at the end; or one error. */
interface Playback {
  events?: ChatStep | { error: string };
}

interface NewSnapshot {
  api_task_id: string;
  run_id?: string;
  space_id?: string;
  project_id?: string;
  zarno_task_id: string;
  browser_url: string;
  image_base64: string;
}

export interface StoredSnapshot {
  id: number;
  zarno_task_id: string;
  browser_url: string;
  image_url: string;
}

export interface NewModelProvider {
  provider_name: string;
  api_key: string;
  endpoint_url: string;
  model_type: string;
  /** 2 when the key was tried and works. */
  is_valid: number;
  encrypted_config?: Record<string, unknown> | null;
}

export interface ModelProvider extends NewModelProvider {
  id: number;
  prefer: boolean;
}

export interface CloudModel {
  id: string;
  display_name: string;
  model_type: string;
  model_platform: string;
  provider_family: string;
  kind: 'chat';
  sort_order: number;
  is_default: boolean;
  capabilities?: Record<string, unknown>;
}

export interface CloudModels {
  models: CloudModel[];
  retired: { id: string; replaced_by_model_id: string | null }[];
  default_model_id: string;
  version: string;
}

export interface NewRemoteSubAgentProvider {
  provider_name: string;
  enabled: boolean;
  api_key: string;
  endpoint_url: string;
  agent_name: string;
  model_name: string;
  config: { max_wall_time_seconds: number; poll_interval_seconds: number };
}

/** Older ones keep their settings in other places. */
export interface RemoteSubAgentProvider extends Partial<Omit<NewRemoteSubAgentProvider, 'config'>> {
  id: number;
  model_type?: string;
  config?: Record<string, unknown>;
  encrypted_config?: Record<string, unknown>;
}

export interface NewConfigEntry {
  config_group: string;
  config_name: string;
  config_value: string;
}

export interface ConfigEntry extends NewConfigEntry {
  id: number;
}

export interface UserConnector {
  id: number;
  mcp_name: string;
  mcp_key: string;
  mcp_desc: string;
  command?: string | null;
  args?: string | null;
  env?: Record<string, string> | null;
  server_url?: string | null;
  /** 2: reached over the network. */
  type: number;
  /** 1 enabled, 2 disabled. */
  status: number;
  /** What else its configuration said, such as headers. Not every cloud keeps it. */
  more?: McpServer | null;
}

export interface ServerCapabilities {
  features: {
    connector_gateway: { enabled: boolean; provider?: string | null; reason?: string | null };
    /** Whether agents can search the web without the user's own keys. Absent: they can. */
    web_search?: { enabled: boolean };
  };
}
