/*
 * Keeps a numbered profile document for each Space, so that an outdated page can't overwrite a
 * newer one. Until a profile is saved, `draft` builds it from defaults and from what the `current`
 * callback reports; afterwards it returns the stored one. `save` and `follow` both store the next
 * version, but only `save` requires the caller to know the newest. `checkConfiguration` stands
 * apart: the class doesn't call it, so documents from outside have to go through it first.
 */
import type { User } from '#api/backend.ts';
import { isRecord } from '#api/json.ts';
import { toSkillDirName } from '#api/skill-names.ts';
import type {
  WorkspaceConfiguration,
  WorkspaceConfigurationDraft,
} from '#api/workspace-configuration.ts';
import type { Records } from '#disk/records.ts';
import { Refused } from '../../http/routes.ts';

type Spec = WorkspaceConfiguration['spec'];
/** What can also be changed elsewhere than in the profile. */
type Shared = Partial<Pick<Spec, 'permissions' | 'git'>>;

/** The profile of each Space, as its user last changed it. */
export class Configurations {
  private readonly drafts;

  constructor(
    records: Records,
    /** What holds in a Space whose profile was never changed. */
    private readonly current: (spaceId: string, user?: User) => Shared = () => ({}),
  ) {
    this.drafts = records.table<WorkspaceConfigurationDraft>('workspace_configurations');
  }

  draft(
    spaceId: string,
    { name, user }: { name?: string; user?: User } = {},
  ): WorkspaceConfigurationDraft {
    const stored = this.drafts.get(spaceId);
    // An entry that `follow` stored before the first save isn't persisted. Only its version is
    // used; the document is built anew.
    if (stored?.persisted) return stored;
    const { metadata, spec } = newConfiguration(name?.trim() || 'Space');
    // Replaces whole parts: a `git` from `current` takes the place of the default one, field for
    // field.
    const document = { metadata, spec: { ...spec, ...this.current(spaceId, user) } };
    return { version: stored?.version ?? 0, base_revision_id: null, persisted: false, document };
  }

  /** Refuses a change to a version that is no longer the newest. */
  checkVersion(spaceId: string, expectedVersion: number): void {
    if (this.draft(spaceId).version === expectedVersion) return;
    throw new Refused(409, {
      code: 'workspace_configuration_changed',
      message: 'The Space profile was changed meanwhile. Look at it again.',
    });
  }

  save(
    spaceId: string,
    document: WorkspaceConfiguration,
    expectedVersion: number,
  ): WorkspaceConfigurationDraft {
    // Nothing is awaited from here to `put`, so no other save gets in between. With version 3
    // stored, a save expecting 3 stores 4; a second one expecting 3 gets the 409.
    this.checkVersion(spaceId, expectedVersion);
    const { version, base_revision_id } = this.draft(spaceId);
    const saved = { version: version + 1, base_revision_id, persisted: true, document };
    return this.drafts.put(spaceId, saved);
  }

  /** Whoever has an older version can't undo by mistake what was changed elsewhere. */
  follow(spaceId: string, change: Shared): void {
    const { version, document, ...draft } = this.draft(spaceId);
    // `change` has to contain whole parts, since `git` is replaced and not merged.
    const spec = { ...document.spec, ...change };
    this.drafts.put(spaceId, {
      ...draft,
      version: version + 1,
      document: { ...document, spec },
    });
  }
}

export function newConfiguration(name: string): WorkspaceConfiguration {
  // New objects on each call, so that no two Spaces share an array.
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

/** Names a published profile in addresses. */
function toSlug(name: string): string {
  const plain = toSkillDirName(name.normalize('NFKD').toLowerCase());
  // For example, `-my-space-!` loses the `!`, then the outer hyphens, and becomes `my-space`.
  return plain.replace(/[^a-z0-9-]+/g, '').replace(/^-+|-+$/g, '') || 'space';
}

/** Refuses what the rest of the backend could not read. */
export function checkConfiguration(given: unknown): WorkspaceConfiguration {
  // Anything but a record leaves both undefined and so ends in the same 422.
  const { metadata, spec } = isRecord(given) ? given : {};
  const isWhole =
    isRecord(metadata) &&
    typeof metadata.name === 'string' &&
    typeof metadata.id === 'string' &&
    Number.isInteger(metadata.revision) &&
    isRecord(spec) &&
    ['permissions', 'git', 'models', 'instructions'].every((part) => isRecord(spec[part])) &&
    ['context', 'agents', 'skills', 'connectors', 'mcpServers'].every((part) =>
      areRecords(spec[part]),
    ) &&
    (spec.environment === undefined ||
      (isRecord(spec.environment) && areRecords(spec.environment.variables)));
  if (!isWhole) throw new Refused(422, 'This is no Space profile');
  // Only the shape was checked. Unknown values and additional fields pass through unchanged.
  return given as unknown as WorkspaceConfiguration;
}

function areRecords(given: unknown): boolean {
  return Array.isArray(given) && given.every(isRecord);
}
