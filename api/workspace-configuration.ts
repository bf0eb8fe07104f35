/** What every task of a Space begins with. It names things, and holds neither secrets nor local paths. */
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
    models: Record<string, { modelRef: string; thinkingEffort: string }>;
    environment?: { variables: VariableDeclaration[] };
    /** The file with the instructions of each role. */
    instructions: Record<string, string>;
    context: { id: string; kind: string; [more: string]: unknown }[];
    agents: { id: string; role: string; modelProfile: string }[];
    skills: SkillAssignment[];
    connectors: {
      id: string;
      connector: string;
      connectionSlot: string;
      requiredGrants: string[];
    }[];
    mcpServers: McpServerDefinition[];
  };
}

export interface VariableDeclaration {
  name: string;
  description?: string;
  required: boolean;
  sensitive: boolean;
  example?: string;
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
