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
      metadata: { ...metadata, id: this.freeSlug(metadata.id) },
      spec: { ...spec, ...this.current(spaceId, user) },
    };
    return { version: stored?.version ?? 0, base_revision_id: null, persisted: false, document };
  }

  /** Two profiles with the same name couldn't both be published. */
  freeSlug(slug: string, own?: string): string {
    const stored = this.drafts.all().filter(({ persisted }) => persisted);
    const slugs = stored.map((draft) => withWholeDocument(draft).document.metadata.id);
    const taken = slugs.filter((id) => id !== own);
    let free = slug;
    for (let number = 2; taken.includes(free); number++) free = `${slug}-${number}`;
    return free;
  }

  /** The slug of an unpublished profile follows its name, because others will read it. */
  withSlug(spaceId: string, document: WorkspaceConfiguration): WorkspaceConfiguration {
    const { base_revision_id, document: before } = this.draft(spaceId);
    const { name } = document.metadata;
    if (base_revision_id !== null || name === before.metadata.name) return document;
    const id = this.freeSlug(toSlug(name), before.metadata.id);
    return { ...document, metadata: { ...document.metadata, id } };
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
    const { version, base_revision_id } = this.draft(spaceId);
    const saved = { version: version + 1, base_revision_id, persisted: true, document };
    return this.drafts.put(spaceId, saved);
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

/** Makes a name that can be part of an address. */
function toSlug(name: string): string {
  const plain = toSkillDirName(name.normalize('NFKD').toLowerCase());
  return plain.replace(/[^a-z0-9-]+/g, '').replace(/^-+|-+$/g, '') || 'space';
}
