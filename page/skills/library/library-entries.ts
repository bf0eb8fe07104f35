/*
 * Turns skill records and Space profiles into one sorted list of entries, and derives from it what
 * the screens show: descriptions, filtered lists and totals. `kind` tells the two sorts of entry
 * apart: own entries carry their whole record, Space entries only a reference and its agents. The
 * functions keep no state and leave their input unchanged, so their results can be memoized.
 */
import type { SkillAssignment, WorkspaceConfigurationDraft } from '#api/workspace-configuration.ts';
import type { Space } from '#page/foundation/spaces/space-records.ts';
import { matchesSearch } from '#page/foundation/texts/matches-search.ts';
import type { SkillRecord } from '../skills-store.ts';

export type SkillKind = 'builtin' | 'global' | 'space';

/** A skill on this computer. */
export interface OwnSkillEntry {
  /**
   * Identifies the entry in lists. The store and the set of pending skills use `skill.id` instead.
   */
  id: string;
  kind: 'builtin' | 'global';
  name: string;
  description: string;
  skill: SkillRecord;
}

/** A skill that the profile of a Space gives to its agents. */
export interface SpaceSkillEntry extends SkillAssignment {
  id: string;
  kind: 'space';
  name: string;
  description: '';
  spaceId: string;
  /** As it is shown, and found by the search. */
  spaceName: string;
}

export type SkillLibraryEntry = OwnSkillEntry | SpaceSkillEntry;

export interface SpaceProfile {
  space: Space;
  draft: WorkspaceConfigurationDraft;
}

/**
 * Created once, since a collator is costly to build for each comparison.
 */
const { compare } = new Intl.Collator();

export function buildSkillLibraryEntries(
  skills: readonly SkillRecord[],
  profiles: readonly SpaceProfile[],
): SkillLibraryEntry[] {
  // The spread makes a new array, so sorting in place doesn't reach the caller's data. The id
  // decides between equal names, which keeps their order the same whatever order the profiles
  // arrived in.
  return [...skills.map(toOwnEntry), ...profiles.flatMap(toSpaceEntries)].sort(
    (a, b) => compare(a.name, b.name) || compare(a.id, b.id),
  );
}

export function ownEntryId({ skillDirName, id }: SkillRecord): string {
  // An empty directory name falls back to the id too, which `??` would not do.
  return `global:${skillDirName || id}`;
}

function toOwnEntry(skill: SkillRecord): OwnSkillEntry {
  const { name, description, isExample } = skill;
  return {
    id: ownEntryId(skill),
    kind: isExample ? 'builtin' : 'global',
    name,
    description,
    skill,
  };
}

function toSpaceEntries({ space, draft }: SpaceProfile): SpaceSkillEntry[] {
  const assignments = draft.document.spec.skills;
  return assignments.map(({ ref, assignTo }, index) => {
    // A profile may list one reference several times, and lists need distinct ids. Only repeated
    // ones get their position, so the id of a single reference survives reordering.
    const isRepeated = assignments.some((other, at) => at !== index && other.ref === ref);
    return {
      id: `space:${space.id}:${ref}${isRepeated ? `:assignment-${index}` : ''}`,
      kind: 'space',
      name: nameOfReference(ref),
      description: '',
      spaceId: space.id,
      spaceName: space.name,
      ref,
      assignTo,
    };
  });
}

function nameOfReference(ref: string): string {
  return (
    ref
      .replace(/\/SKILL\.md$/i, '')
      .split('/')
      .at(-1) || ref
  );
}

/** The text below the name in lists. */
export function skillEntryDescription(entry: SkillLibraryEntry): string {
  if (entry.kind === 'space') return entry.ref;
  // Quotes that arrive with a backslash before them are shown plain: `\"tea\"` becomes `"tea"`.
  return entry.description.replace(/\\(["'])/g, '$1').trim();
}

/** `status` is "enabled", "disabled" or "profile"; "all" lets everything through, as for the others. */
export function filterSkillLibrary(
  entries: readonly SkillLibraryEntry[],
  text: string,
  kind: string,
  status = 'all',
  spaceId = 'all',
): SkillLibraryEntry[] {
  // An entry must pass all filters. Choosing a Space therefore drops the skills of this computer,
  // and a kind or status that doesn't exist gives an empty list.
  return entries.filter((entry) => {
    if (kind !== 'all' && entry.kind !== kind) return false;
    if (spaceId !== 'all' && !(entry.kind === 'space' && entry.spaceId === spaceId)) return false;
    if (status !== 'all' && statusOf(entry) !== status) return false;
    const fields = [entry.name, entry.description];
    if (entry.kind === 'space') fields.push(entry.spaceName, entry.ref);
    return matchesSearch(text, ...fields);
  });
}

function statusOf(entry: SkillLibraryEntry): string {
  if (entry.kind === 'space') return 'profile';
  return entry.skill.enabled ? 'enabled' : 'disabled';
}

/** Totals over the whole library. */
export function skillLibraryStats(entries: readonly SkillLibraryEntry[]) {
  const spaceEntries = entries.filter((entry) => entry.kind === 'space');
  const skills = entries.flatMap((entry) => (entry.kind === 'space' ? [] : entry.skill));
  // `selectedAgents` counts skills limited to certain agents, not the agents: one Space skill for
  // two agents and one own skill for three give 2. `spaces` counts only Spaces that have a skill.
  return {
    total: entries.length,
    enabled: skills.filter((skill) => skill.enabled).length,
    spaces: new Set(spaceEntries.map((entry) => entry.spaceId)).size,
    selectedAgents:
      spaceEntries.filter(({ assignTo }) => assignTo.length > 0).length +
      skills.filter(({ scope }) => !scope.isGlobal && scope.selectedAgents.length > 0).length,
  };
}
