import type { User } from './user.ts';

/**
 * Where an MCP server runs or answers, and what it gets. Only the digests of values are included.
 */
export interface McpDestination {
  mcp_id: string;
  /** "stdio" and "http" can be approved; every other kind says why not. */
  destination_kind: string;
  executable_command: string;
  argument_preview: string[];
  endpoint_url: string;
  cwd_scope: string;
  definition_ref: string;
  definition_digest: string;
  /** Of everything that the user approves. */
  attestation_digest: string;
  secret_slots: string[];
  secret_environment_bindings?: { slot_id: string; environment_variable: string }[];
  public_environment: { name: string; value_digest: string }[];
  public_headers: { name: string; value_digest: string }[];
}

export interface InstallPlan {
  public_coordinate: string;
  permission_profile: string;
  asset_count: number;
  asset_bytes: number;
  connector_slots: { slot_id: string; connector_id: string; required_grants: string[] }[];
  local_path_slots: string[];
  script_actions: string[];
  mcp_destinations?: McpDestination[];
}

export interface InstallProposal {
  proposal_id: string;
  /** Grows with each change; a change names the one that it was made to. */
  version: number;
  space_id: string;
  revision_id: string;
  state:
    | 'proposed'
    | 'approved'
    | 'needs_attention'
    | 'materializing'
    | 'materialized'
    | 'rejected';
  error_code?: string | null;
  install_plan: InstallPlan;
}

/** A value that only the user who installs the bundle can supply. */
export interface ValueRequirement {
  requirement_key: string;
  requirement_kind: 'environment' | 'mcp_secret';
  name?: string;
  slot_id?: string;
  mcp_id?: string;
  description?: string;
  example?: string;
  required: boolean;
  configured: boolean;
  /** Whether it can still be read on this computer. */
  available: boolean;
  binding_version?: number | null;
}

export interface InstallProposalView {
  proposal: InstallProposal;
  bindings: { slot_id: string; current?: boolean }[];
  value_requirements: ValueRequirement[];
  readiness: { ready: boolean; missing_requirements: string[] };
  runtime_readiness?: string | null;
  runtime_readiness_issues?: unknown;
  /** Secrets that are no longer needed. */
  cleanup_secret_refs?: string[];
}

interface ProposalChange {
  expected_version: number;
  actor_id: string;
}

/** Part of the local backend's requests. */
export interface InstallRequests {
  'POST /workspace-bundles/install-proposals': {
    body: {
      proposal_id: string;
      request_id: string;
      space_id: string;
      publisher_namespace: string;
      slug: string;
      version: number;
      config_placement: 'sidecar';
    };
    answer: InstallProposalView;
  };
  'GET /workspace-bundles/install-proposals/{proposalId}': { answer: InstallProposalView };
  'POST /workspace-bundles/install-proposals/{proposalId}/decision': {
    body: ProposalChange & { approved: boolean };
    answer: InstallProposalView;
  };
  'POST /workspace-bundles/install-proposals/{proposalId}/connector-bindings': {
    body: ProposalChange & { slot_id: string; connector_id: string; connection_id: string };
    answer: InstallProposalView;
  };
  'POST /workspace-bundles/install-proposals/{proposalId}/local-path-bindings': {
    body: ProposalChange & { slot_id: string; local_path: string };
    answer: InstallProposalView;
  };
  'POST /workspace-bundles/install-proposals/{proposalId}/script-approvals': {
    body: ProposalChange & { action_id: string };
    answer: InstallProposalView;
  };
  'PUT /workspace-bundles/install-proposals/{proposalId}/local-values': {
    body: ProposalChange & { client_request_id: string; bindings: LocalValueBinding[] };
    answer: InstallProposalView;
  };
  'POST /workspace-bundles/install-proposals/{proposalId}/materialize': {
    body: ProposalChange & User & { allow_content_repository_init: false };
    answer: InstallProposalView;
  };
}

/** Tells where a value is kept, never the value. */
export interface LocalValueBinding {
  requirement_key: string;
  requirement_kind: ValueRequirement['requirement_kind'];
  secret_ref: string;
  account_scope_digest: string;
  expected_binding_version?: number;
}
