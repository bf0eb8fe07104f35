import type { User } from './user.ts';

/** A file or value that isn't taken over, with the reason. */
export interface SkippedItem {
  id?: string;
  name?: string;
  logical_path?: string;
  reason_code: string;
  reason: string;
}

/** A value that everybody may see. A backend may cut a long one; its digest then identifies it. */
export interface PublicValue {
  name: string;
  value: string;
  truncated: boolean;
  value_digest: string;
}

export interface PluginServer {
  id: string;
  name?: string;
  transport?: string;
  command?: string;
  args?: string[];
  command_summary?: string;
  cwd?: string;
  url?: string;
  env_names?: string[];
  header_names?: string[];
  public_environment?: PublicValue[];
  public_headers?: PublicValue[];
}

/** Something that each user has to supply. */
export interface CredentialRequirement {
  requirement_key: string;
  label?: string;
  requirement_kind: string;
  required: boolean;
  description?: string;
}

export interface PluginNotice {
  code: string;
  severity: string;
  message: string;
  logical_path?: string;
}

export interface PluginMetadata {
  name: string;
  version?: string;
  description?: string;
  author?: { name?: string; email?: string; url?: string };
}

/** What an agent plugin contains and what would become of it. */
export interface AgentPluginReview {
  schema_version: string;
  metadata: PluginMetadata;
  source_tree_digest: string;
  converted_tree_digest: string;
  /** Sent back with the conversion, which is refused when the plugin has changed since. */
  review_digest: string;
  convertible: boolean;
  skills: { id: string; name: string; description: string }[];
  skipped_skills: SkippedItem[];
  mcp_servers: PluginServer[];
  skipped_mcp_servers: SkippedItem[];
  credential_requirements: CredentialRequirement[];
  warnings: PluginNotice[];
  diagnostics: PluginNotice[];
  files: { logical_path: string; size_bytes: number; content_digest: string }[];
}

export interface AgentPluginConversion {
  slug: string;
  version: string | number;
  target_space_id: string;
}

/** Part of the local backend's requests. */
export interface AgentPluginRequests {
  'POST /workspace-bundles/agent-plugins:inspect': {
    body: User & { source_path: string };
    answer: AgentPluginReview;
  };
  'POST /workspace-bundles/agent-plugins:convert': {
    body: User & {
      source_path: string;
      expected_review_digest: string;
      target_space_id: string;
      expected_target_draft_version: number;
      /** Repeated with the same id, the request converts the plugin only once. */
      client_request_id: string;
      updated_by: string;
    };
    answer: AgentPluginConversion;
  };
}
