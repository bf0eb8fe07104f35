/** The cloud's requests for automations. */
export interface AutomationRequests {
  'GET /api/v1/trigger/': {
    query: { page?: number; size?: number; project_id?: string };
    answer: { items: CloudTrigger[]; total: number };
  };
  'POST /api/v1/trigger/': { body: NewTrigger; answer: CloudTrigger };
  'GET /api/v1/trigger/{triggerId}': { answer: CloudTrigger };
  'PUT /api/v1/trigger/{triggerId}': { body: Partial<NewTrigger>; answer: CloudTrigger };
  'DELETE /api/v1/trigger/{triggerId}': { answer: object };
  'POST /api/v1/trigger/{triggerId}/activate': { answer: CloudTrigger };
  'POST /api/v1/trigger/{triggerId}/deactivate': { answer: CloudTrigger };
  'GET /api/v1/trigger/{triggerId}/executions': {
    query: { page?: number; size?: number };
    answer: { items: TriggerExecution[]; total: number };
  };
  'GET /api/v1/trigger/{triggerType}/config': { answer: { schema_: TriggerConfigSchema } };
  'PUT /api/v1/execution/{executionId}': { body: ExecutionChange; answer: TriggerExecution };
}

export interface NewTrigger {
  name: string;
  description: string;
  trigger_type: 'schedule' | 'webhook' | 'slack_trigger';
  space_id?: string;
  project_id: string;
  /** In UTC, for clouds that don't know `local_schedule`. */
  custom_cron_expression?: string | null;
  local_schedule?: LocalSchedule | null;
  listener_type?: string;
  webhook_method?: string | null;
  agent_model?: string | null;
  task_prompt: string;
  max_executions_per_hour?: number | null;
  max_executions_per_day?: number | null;
  config?: Record<string, unknown> | null;
}

/** When an automation runs, by the clocks of a time zone. */
export interface LocalSchedule {
  /** For example "Europe/Berlin". */
  time_zone: string;
  cron_expression: string;
  /** Of a single run: "yyyy-MM-dd", like `expirationDate`. */
  date?: string;
  /** The last day on which it runs. */
  expirationDate?: string;
}

export interface CloudTrigger extends NewTrigger {
  id: number;
  status: 'pending_verification' | 'inactive' | 'active';
  webhook_url?: string | null;
  created_at: string;
  updated_at: string;
  last_executed_at?: string | null;
  last_execution_status?: TriggerExecution['status'] | null;
  execution_count: number;
}

export interface TriggerExecution {
  id: string;
  status: 'pending' | 'running' | 'completed' | 'failed' | 'cancelled' | 'missed';
  created_at: string;
  started_at?: string | null;
  duration_seconds?: number | null;
  error_message?: string | null;
}

export interface ExecutionChange {
  status: TriggerExecution['status'];
  error_message?: string;
  duration_seconds?: number;
  tokens_used?: number;
  completed_at?: string;
  /** The run was cut off. The user may resume it, so that another end can follow. */
  is_resumable?: boolean;
}

/** The frames that the cloud sends on the socket for the user's executions. */
export type ExecutionFrame =
  | { type: 'connected'; session_id?: string }
  | ({ type: 'execution_created' } & CreatedExecution)
  | { type: 'ack_confirmed'; execution_id: string }
  | {
      type: 'execution_updated';
      trigger_id: number;
      execution_id: string;
      status: TriggerExecution['status'];
    }
  | { type: 'project_created'; project_id: string; project_name: string }
  | {
      type: 'trigger_activated';
      trigger_id: number;
      project_id: string;
      trigger_type: CloudTrigger['trigger_type'];
    }
  | { type: 'heartbeat' }
  | { type: 'pong' }
  | { type: 'error'; message?: string };

/** An automation has fired, and somebody has to run its task. */
export interface CreatedExecution {
  trigger_id: number;
  execution_id: string;
  /** Without one, the automation's own. */
  task_prompt?: string | null;
  trigger_type: CloudTrigger['trigger_type'];
  project_id?: string | null;
  input_data?: ExecutionInput | null;
}

/** The request or the chat message that started the automation. */
export interface ExecutionInput {
  method?: string;
  query?: Record<string, unknown>;
  body?: unknown;
  headers?: Record<string, string>;

  event_type?: string;
  text?: string;
  channel_id?: string;
  user_id?: string;
  thread_ts?: string;
  message_ts?: string;
  team_id?: string;
  reaction?: string;
  files?: unknown[];
}

/** The settings that a kind of automation has, in the order in which a form shows them. */
export interface TriggerConfigSchema {
  properties: Record<string, TriggerConfigProperty>;
  required?: string[];
}

export interface TriggerConfigProperty {
  title?: string;
  description?: string;
  default?: unknown;
  /** It isn't shown, but checked all the same. */
  hidden?: boolean;
  /** Used by the form only, and never sent. */
  exclude?: boolean;
  config_group?: string;
  /** With a group: a credential, which the cloud keeps apart from the automation. */
  'api:POST'?: string;
  /** Where the options come from, below `/api/v1/`. */
  'api:GET'?: string;
  'ui:widget'?: string;
  'ui:widget:type'?: string;
  /** Keys of the page's texts, like the notice's and the placeholder's. */
  'ui:label'?: string;
  'ui:notice'?: string;
  'ui:placeholder'?: string;
  'ui:options'?: ConfigOption[];
  'ui:validation'?: string;
  minLength?: number;
  maxLength?: number;
  pattern?: string;
  anyOf?: { type?: string; minimum?: number; maximum?: number }[];
}

export interface ConfigOption {
  label: string;
  value: string;
}
