/*
 * Fills in a complete chat request with mostly empty values and spreads the caller's fields last,
 * so that these win; a nested object such as `search_config` is replaced as a whole and not
 * merged.
 */
import type { ChatRunRequest } from '#api/backend.ts';

/** The page's request for an ordinary message. Tests add what they need. */
export function plainRequest(more: Partial<ChatRunRequest>): ChatRunRequest {
  return {
    project_id: '',
    task_id: '',
    run_id: '',
    question: '',
    model_platform: '',
    model_type: '',
    api_key: '',
    api_url: '',
    model_config_dict: {},
    extra_params: {},
    email: 'ann@example.test',
    installed_mcp: { mcpServers: {} },
    language: 'en',
    allow_local_system: true,
    attaches: [],
    summary_prompt: '',
    new_agents: [],
    cdp_browsers: [],
    env_path: '',
    search_config: {},
    session_mode: 'workforce',
    remote_sub_agent_config: null,
    review_handoff_ids: [],
    ...more,
  };
}
