import { toSkillDirName } from '#api/skill-names.ts';
import type { User } from '#api/user.ts';
import type {
  WorkspaceConfiguration,
  WorkspaceConfigurationDraft,
} from '#api/workspace-configuration.ts';
import { withoutDamage } from '#api/workspace-configuration-schema.ts';
import type { Records } from '#disk/records.ts';
import { Refused } from '../../http/routes.ts';
import { say } from '../../texts/index.ts';

type Spec = WorkspaceConfiguration['spec'];
/** Settings that can also be changed outside the profile. */
type Shared = Partial<Pick<Spec, 'permissions' | 'git'>>;

/** The cloud accepts no longer ones. */
const LONGEST_SLUG = 80;

/** The profile of each Space, as its user last changed it. */
export class Configurations {
  private readonly drafts;

  constructor(
    records: Records,
    /** The current settings of a Space that doesn't have a profile yet. */
    private readonly current: (spaceId: string, user?: User) => Shared = () => ({}),
  ) {
    this.drafts = records.table<WorkspaceConfigurationDraft>('workspace_configurations');
  }

  draft(
    spaceId: string,
    { name, user }: { name?: string; user?: User } = {},
  ): WorkspaceConfigurationDraft {
    const stored = this.drafts.get(spaceId);
    if (stored?.persisted) return withWholeDocument(stored);
    const { metadata, spec } = newConfiguration(name?.trim() || 'Space');
    const document = {
      metadata,
      spec: { ...spec, ...this.current(spaceId, user) },
    };
    return { version: stored?.version ?? 0, base_revision_id: null, persisted: false, document };
  }

  /** Pages may not know the new slug yet, so this makes no new version. */
  setSlug(spaceId: string, slug: string): void {
    const draft = this.draft(spaceId);
    this.drafts.put(spaceId, { ...draft, document: withSlug(draft.document, slug) });
  }

  /** Refuses a change that is based on an older version. */
  checkVersion(spaceId: string, expectedVersion: number): void {
    if (this.draft(spaceId).version === expectedVersion) return;
    throw new Refused(409, {
      code: 'workspace_configuration_changed',
      message: say('The Space profile was changed meanwhile. Look at it again.'),
    });
  }

  save(
    spaceId: string,
    document: WorkspaceConfiguration,
    expectedVersion: number,
  ): WorkspaceConfigurationDraft {
    this.checkVersion(spaceId, expectedVersion);
    const { version, base_revision_id, persisted, document: former } = this.draft(spaceId);
    return this.drafts.put(spaceId, {
      version: version + 1,
      base_revision_id,
      persisted: true,
      document: persisted ? withSlug(document, former.metadata.id) : document,
    });
  }

  /** Replaces the Space's profile. */
  install(spaceId: string, document: WorkspaceConfiguration, revisionId: string): void {
    const { version } = this.draft(spaceId);
    const installed = { base_revision_id: revisionId, persisted: true, document };
    this.drafts.put(spaceId, { version: version + 1, ...installed });
  }

  /** The next version to be published will be based on this one. */
  published(spaceId: string, revisionId: string): void {
    const { version, document } = this.draft(spaceId);
    const { metadata } = document;
    this.drafts.put(spaceId, {
      version: version + 1,
      base_revision_id: revisionId,
      persisted: true,
      document: { ...document, metadata: { ...metadata, revision: metadata.revision + 1 } },
    });
  }

  remove(spaceId: string): void {
    this.drafts.remove(spaceId);
  }

  /**
   * Applies a change made elsewhere to the profile, as a new version, so that pages with an older
   * one can't undo it.
   */
  follow(spaceId: string, change: Shared): void {
    const { version, document, ...draft } = this.draft(spaceId);
    const spec = { ...document.spec, ...change };
    this.drafts.put(spaceId, {
      ...draft,
      version: version + 1,
      document: { ...document, spec },
    });
  }
}

/** One damaged entry must not make the others useless. */
function withWholeDocument(draft: WorkspaceConfigurationDraft): WorkspaceConfigurationDraft {
  const document = withoutDamage(draft.document, newConfiguration('Space'));
  return document === draft.document ? draft : { ...draft, document };
}

export function newConfiguration(name: string): WorkspaceConfiguration {
  return {
    metadata: { id: toSlug(name), name, revision: 1 },
    spec: {
      permissions: { profile: 'request_approval' },
      git: { enabled: false, remotePolicy: 'allow' },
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

function withSlug(document: WorkspaceConfiguration, id: string): WorkspaceConfiguration {
  return { ...document, metadata: { ...document.metadata, id } };
}

/** Makes a name that can be part of an address. Each `number` makes another one. */
export function toSlug(name: string, number = 1): string {
  const ending = number > 1 ? `-${number}` : '';
  const plain = toSkillDirName(name.normalize('NFKD').toLowerCase())
    .replace(/[^a-z0-9-]+/g, '')
    .replace(/^-+/, '')
    .slice(0, LONGEST_SLUG - ending.length)
    .replace(/-+$/, '');
  return (plain || 'space') + ending;
}
