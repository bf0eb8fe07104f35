import type { ChatRunRequest } from '#api/backend.ts';
import type { ModelSelection } from '../../models/model-selection.ts';

/** What the backend needs to use a model. */
export type RunModel = Pick<
  ChatRunRequest,
  | 'api_key'
  | 'model_type'
  | 'model_platform'
  | 'api_url'
  | 'model_config_dict'
  | 'extra_params'
  | 'auth_source'
>;

/** The part of a run's request that comes from the user's settings. */
export interface RunSettings
  extends Pick<
    ChatRunRequest,
    | 'thinking_effort'
    | 'installed_mcp'
    | 'language'
    | 'new_agents'
    | 'env_path'
    | 'search_config'
    | 'server_url'
    | 'remote_sub_agent_config'
  > {
  model: RunModel;
  /** The choice that led to the model. */
  selection: ModelSelection;
}
