import type { BackendRequests } from '#api/backend.ts';
import { toSkillDirName } from '#api/skill-names.ts';
import type {
  WorkspaceConfiguration,
  WorkspaceConfigurationDraft,
} from '#api/workspace-configuration.ts';
import type { Records } from '#disk/records.ts';
import { Refused, type Routes } from '../../http/routes.ts';

/** The profile of each Space, as its user last changed it. */
export class Configurations {
  private readonly drafts;

  constructor(records: Records) {
    this.drafts = records.table<WorkspaceConfigurationDraft>('workspace_configurations');
  }

  draft(spaceId: string, name?: string): WorkspaceConfigurationDraft {
    const document = newConfiguration(name?.trim() || 'Space');
    const first = { version: 0, base_revision_id: null, persisted: false, document };
    return this.drafts.get(spaceId) ?? first;
  }

  /** Refuses a change to a version that is no longer the newest. */
  save(
    spaceId: string,
    document: WorkspaceConfiguration,
    expectedVersion: number,
  ): WorkspaceConfigurationDraft {
    const { version, base_revision_id } = this.draft(spaceId);
    if (version !== expectedVersion) {
      throw new Refused(409, {
        code: 'workspace_configuration_changed',
        message: 'The Space profile was changed meanwhile. Look at it again.',
      });
    }
    const saved = { version: version + 1, base_revision_id, persisted: true, document };
    return this.drafts.put(spaceId, saved);
  }
}

export function newConfiguration(name: string): WorkspaceConfiguration {
  return {
    metadata: { id: toSlug(name), name, revision: 1 },
    spec: {
      permissions: { profile: 'request_approval' },
      git: { enabled: false, remotePolicy: 'prompt' },
      models: { default: { modelRef: 'provider://default', thinkingEffort: 'medium' } },
      environment: { variables: [] },
      instructions: {},
      context: [],
      agents: [],
      skills: [],
      connectors: [],
      mcpServers: [],
    },
  };
}

/** Names a published profile in addresses. */
function toSlug(name: string): string {
  const plain = toSkillDirName(name.normalize('NFKD').toLowerCase());
  return plain.replace(/[^a-z0-9-]+/g, '').replace(/^-+|-+$/g, '') || 'space';
}

export function configurationRoutes(configurations: Configurations): Routes<BackendRequests, null> {
  return {
    'GET /spaces/{spaceId}/workspace-configuration': ({ parameters, query }) =>
      configurations.draft(parameters.spaceId, query.name),
  };
}
