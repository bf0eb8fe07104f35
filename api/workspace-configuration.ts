import type { User } from './user.ts';

/**
 * What every task of a Space begins with. It names things, and holds neither secrets nor local
 * paths.
 */
export interface WorkspaceConfiguration {
  metadata: {
    /** The slug under which it is published. */
    id: string;
    name: string;
    /** The version that publishing it makes, from 1. */
    revision: number;
  };
  spec: {
    permissions: { profile: string };
    git: { enabled: boolean; remotePolicy: string };
    models: Record<string, ModelProfile>;
    environment?: { variables: VariableDeclaration[] };
    /** The file with the instructions of each role. */
    instructions: Record<string, string>;
    context: ContextItem[];
    agents: AgentDefinition[];
    skills: SkillAssignment[];
    connectors: ConnectorRequirement[];
    mcpServers: McpServerDefinition[];
  };
}

export interface ModelProfile {
  modelRef: string;
  thinkingEffort: string;
}

export interface VariableDeclaration {
  name: string;
  description?: string;
  required: boolean;
  sensitive: boolean;
  example?: string;
}

export type ContextKind =
  | 'local_path_slot'
  | 'bundle_asset'
  | 'inline'
  | 'connection_query'
  | 'artifact_ref'
  | 'memory_scope';

/** Only the field that belongs to its kind is set. */
export interface ContextItem {
  id: string;
  kind: ContextKind;
  sharing?: 'reference_only' | 'bundled' | 'authorized_artifact';
  slot?: string;
  path?: string;
  content?: string;
  query?: Record<string, unknown>;
}

export interface AgentDefinition {
  id: string;
  role: string;
  modelProfile: string;
}

export interface ConnectorRequirement {
  id: string;
  connector: string;
  connectionSlot: string;
  requiredGrants: string[];
}

export interface SkillAssignment {
  /** For example "bundle://skills/notes/SKILL.md". */
  ref: string;
  /** Ids of agents. */
  assignTo: string[];
}

export interface McpServerDefinition {
  id: string;
  definition: string;
  secretSlots: string[];
  assignTo: string[];
}

export interface WorkspaceConfigurationDraft {
  /** Grows with each change; a change names the one that it was made to. */
  version: number;
  base_revision_id: string | null;
  document: WorkspaceConfiguration;
  /** False until the first change. */
  persisted: boolean;
}

/** Part of the local backend's requests. */
export interface ProfileRequests {
  'GET /spaces/{spaceId}/workspace-configuration': {
    query: User & { name?: string };
    answer: WorkspaceConfigurationDraft;
  };
  'PUT /spaces/{spaceId}/workspace-configuration': {
    body: User & {
      expected_version: number;
      base_revision_id: string | null;
      document: WorkspaceConfiguration;
      updated_by: string;
    };
    answer: WorkspaceConfigurationDraft;
  };
}
