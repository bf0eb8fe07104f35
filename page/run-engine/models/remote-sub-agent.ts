/*
 * Converts the settings of a remote sub-agent between three shapes: the stored provider record, a
 * form of editable text, and the configuration sent with a run. A record is read into the form
 * with defaults for what it lacks. The form becomes either a body for storing or, when ready, a
 * run's configuration. The latter is built from the former, so both follow the same trimming and
 * number rules.
 */
import type { RemoteSubAgentConfig } from '#api/backend.ts';
import type { NewRemoteSubAgentProvider, RemoteSubAgentProvider } from '#api/cloud.ts';
import { buildSettings } from '#page/foundation/build-settings.ts';
import { asRecord } from '#page/foundation/json-value.ts';

export const REMOTE_SUB_AGENT_PROVIDER = 'gemini_agents';

const MAX_WALL_TIME_SECONDS = 900;
const POLL_INTERVAL_SECONDS = 5;

/** Numbers are strings, as typed by the user. */
export interface RemoteSubAgentForm {
  /**
   * Absent until the form comes from a stored record.
   */
  provider_id?: number;
  enabled: boolean;
  provider: typeof REMOTE_SUB_AGENT_PROVIDER;
  apiKey: string;
  baseUrl: string;
  agentName: string;
  maxWallTimeSeconds: string;
  pollIntervalSeconds: string;
}

export function defaultRemoteSubAgentSettings(): RemoteSubAgentForm {
  return {
    enabled: false,
    provider: REMOTE_SUB_AGENT_PROVIDER,
    apiKey: '',
    baseUrl: buildSettings.geminiApiBaseUrl,
    agentName: '',
    maxWallTimeSeconds: String(MAX_WALL_TIME_SECONDS),
    pollIntervalSeconds: String(POLL_INTERVAL_SECONDS),
  };
}

export function toRemoteSubAgentSettings(
  record: RemoteSubAgentProvider | undefined,
): RemoteSubAgentForm {
  const defaults = defaultRemoteSubAgentSettings();
  if (!record) return defaults;
  const config = asRecord(record.config ?? record.encrypted_config);
  // `||` treats empty text as missing, while `??` keeps a stored `0` as '0', which `secondsOr`
  // later replaces. The agent's name comes from the record, its configuration or `model_type`, in
  // that order.
  return {
    provider_id: record.id,
    enabled: Boolean(record.enabled ?? config.enabled),
    provider: REMOTE_SUB_AGENT_PROVIDER,
    apiKey: record.api_key ?? '',
    baseUrl: record.endpoint_url || String(config.base_url || defaults.baseUrl),
    agentName: record.agent_name || String(config.agent_name || record.model_type || ''),
    maxWallTimeSeconds: String(config.max_wall_time_seconds ?? defaults.maxWallTimeSeconds),
    pollIntervalSeconds: String(config.poll_interval_seconds ?? defaults.pollIntervalSeconds),
  };
}

/**
 * Text of spaces alone counts as missing, since trimming would leave nothing of it.
 */
export function isRemoteSubAgentReady(form: RemoteSubAgentForm): boolean {
  const { enabled, apiKey, baseUrl, agentName } = form;
  return enabled && [apiKey, baseUrl, agentName].every((text) => text.trim() !== '');
}

export function toRemoteSubAgentProviderBody(form: RemoteSubAgentForm): NewRemoteSubAgentProvider {
  // A disabled or incomplete form is accepted here; an empty base URL becomes the default one.
  return {
    provider_name: REMOTE_SUB_AGENT_PROVIDER,
    enabled: form.enabled,
    api_key: form.apiKey.trim(),
    endpoint_url: form.baseUrl.trim() || buildSettings.geminiApiBaseUrl,
    agent_name: form.agentName.trim(),
    model_name: '',
    config: {
      max_wall_time_seconds: secondsOr(MAX_WALL_TIME_SECONDS, form.maxWallTimeSeconds),
      poll_interval_seconds: secondsOr(POLL_INTERVAL_SECONDS, form.pollIntervalSeconds),
    },
  };
}

/** Returns null if the form is incomplete or disabled. */
export function buildRemoteSubAgentConfig(form: RemoteSubAgentForm): RemoteSubAgentConfig | null {
  if (!isRemoteSubAgentReady(form)) return null;
  const { api_key, endpoint_url, agent_name, config } = toRemoteSubAgentProviderBody(form);
  return {
    enabled: true,
    provider: REMOTE_SUB_AGENT_PROVIDER,
    gemini_agents: { api_key, base_url: endpoint_url, agent_name, ...config },
  };
}

function secondsOr(fallback: number, typed: string): number {
  // `Number('')` is 0, so blank text falls back too. Fractions such as `0.5` pass.
  const seconds = Number(typed);
  return Number.isFinite(seconds) && seconds > 0 ? seconds : fallback;
}
