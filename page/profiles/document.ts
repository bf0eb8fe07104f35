/*
 * Reads and changes the lists of a profile document without ever modifying the document itself.
 * `resourcesOf` hides where a kind is stored, and `withResources` is its counterpart that writes a
 * list back into a copy. Removing agents builds on both and then cleans up the assignments of
 * skills and MCP servers. Because unchanged parts keep their identity, callers can compare by
 * reference to see what changed. The remaining functions derive ids, default items and readable
 * labels.
 */
import type {
  AgentDefinition,
  ConnectorRequirement,
  ContextItem,
  ContextKind,
  McpServerDefinition,
  SkillAssignment,
  VariableDeclaration,
  WorkspaceConfiguration,
} from '#api/workspace-configuration.ts';

/** The file with the instructions for all agents of a role. */
interface Instruction {
  /**
   * Becomes the key in `spec.instructions`, so a document can hold just one file for a role.
   */
  role: string;
  ref: string;
}

/** What a Space's profile lists, by kind. */
export interface Resources {
  environment: VariableDeclaration;
  instruction: Instruction;
  context: ContextItem;
  agent: AgentDefinition;
  skill: SkillAssignment;
  connector: ConnectorRequirement;
  mcp: McpServerDefinition;
}
export type ResourceKind = keyof Resources;

/**
 * The kinds whose list lies directly in the spec. Variables are nested in `environment` and
 * instructions are a record, so both need their own branch wherever this table is used.
 */
const FIELDS = {
  context: 'context',
  agent: 'agents',
  skill: 'skills',
  connector: 'connectors',
  mcp: 'mcpServers',
} as const;

/**
 * One shared array, so that a profile without variables yields the same reference on each call. It
 * must not be modified.
 */
const NO_VARIABLES: VariableDeclaration[] = [];
/** Returning the same list for the same record spares subscribers an update. */
const instructionLists = new WeakMap<Record<string, string>, Instruction[]>();

/**
 * The cache goes by the identity of the record, which works because changes replace the record. If
 * one were modified in place, the old list would still be returned.
 */
function listInstructions(instructions: Record<string, string>): Instruction[] {
  const known = instructionLists.get(instructions);
  if (known) return known;
  const list = Object.entries(instructions).map(([role, ref]) => ({ role, ref }));
  instructionLists.set(instructions, list);
  return list;
}

/**
 * May return the document's own array or a cached one, so callers must copy it before changing it.
 */
export function resourcesOf<Kind extends ResourceKind>(
  { spec }: WorkspaceConfiguration,
  kind: Kind,
): Resources[Kind][] {
  const find = (): Resources[ResourceKind][] => {
    if (kind === 'environment') return spec.environment?.variables ?? NO_VARIABLES;
    if (kind === 'instruction') return listInstructions(spec.instructions);
    return spec[FIELDS[kind as keyof typeof FIELDS]];
  };
  // The cast is needed because comparing `kind` doesn't narrow the type parameter `Kind`.
  return find() as Resources[Kind][];
}

/**
 * Returns a new document that shares everything else with the given one, including fields that only other
 * programs know. All changes of a profile work this way.
 */
export function withResources<Kind extends ResourceKind>(
  document: WorkspaceConfiguration,
  kind: Kind,
  items: Resources[Kind][],
): WorkspaceConfiguration {
  const { spec } = document;
  if (kind === 'environment') {
    const variables = items as VariableDeclaration[];
    // Spreading a missing `environment` adds nothing, so the first variable creates the object.
    return { ...document, spec: { ...spec, environment: { ...spec.environment, variables } } };
  }
  if (kind === 'instruction') {
    const entries = (items as Instruction[]).map(({ role, ref }) => [role, ref]);
    // If two items have the same role, the last `ref` wins.
    return { ...document, spec: { ...spec, instructions: Object.fromEntries(entries) } };
  }
  return { ...document, spec: { ...spec, [FIELDS[kind as keyof typeof FIELDS]]: items } };
}

/** Also removes the assignments to agents that are removed. */
export function withoutResources(
  document: WorkspaceConfiguration,
  kind: ResourceKind,
  isRemoved: (index: number) => boolean,
): WorkspaceConfiguration {
  const items = resourcesOf(document, kind);
  const kept = withResources(
    document,
    kind,
    items.filter((_, index) => !isRemoved(index)),
  );
  if (kind !== 'agent') return kept;
  // Looks in the original document, because `isRemoved` takes positions in the original list and
  // `kept` no longer has these agents.
  const removed = document.spec.agents.filter((_, index) => isRemoved(index)).map(({ id }) => id);
  return reassign(kept, (id) => (removed.includes(id) ? [] : [id]));
}

/** Changes the agents to which skills and MCP servers are assigned. */
export function reassign(
  document: WorkspaceConfiguration,
  change: (agentId: string) => string[],
): WorkspaceConfiguration {
  // The result of `change` replaces the id: an empty list drops the assignment, and a list with
  // another id renames it.
  const { spec } = document;
  function changed<Item extends { assignTo: string[] }>(items: Item[]): Item[] {
    return items.map((item) => {
      const assignTo = item.assignTo.flatMap(change);
      // An item whose assignments stay the same keeps its identity, although the lists around it
      // are new.
      const isSame = assignTo.join('\0') === item.assignTo.join('\0');
      return isSame ? item : { ...item, assignTo };
    });
  }
  return {
    ...document,
    spec: { ...spec, skills: changed(spec.skills), mcpServers: changed(spec.mcpServers) },
  };
}

/** The first "{prefix}_{n}" from 1 that isn't in use. */
export function nextIndexedId(prefix: string, used: readonly string[]): string {
  // Fills gaps: with `model_1` and `model_3` in use, the result is `model_2`.
  let number = 1;
  while (used.includes(`${prefix}_${number}`)) number += 1;
  return `${prefix}_${number}`;
}

export function defaultContextItem(id: string, kind: ContextKind): ContextItem {
  // Built anew on each call, so two items never share the same `query` object.
  const content: Record<ContextKind, Partial<ContextItem>> = {
    local_path_slot: { slot: 'workspace_folder' },
    bundle_asset: { path: 'bundle://context/context.md' },
    inline: { content: '' },
    connection_query: { query: {} },
    artifact_ref: { path: 'artifact://artifact-id' },
    memory_scope: { path: 'memory://space' },
  };
  return { id, kind, sharing: 'reference_only', ...content[kind] };
}

/** For example "Notes" for "bundle://skills/notes.md". */
export function humanizeReference(text: string): string {
  const parts = text
    .replace(/^[a-z]+:\/\//, '')
    .split('/')
    .filter(Boolean);
  return (parts.at(-1) ?? text)
    .replace(/@.*$/s, '')
    .replace(/\.[a-z0-9]+$/i, '')
    .replace(/[-_]+/g, ' ')
    .replace(/(?<![\p{L}\p{M}\p{N}])\p{Ll}/gu, (letter) => letter.toUpperCase());
}

/** For example "v1.0.0" for "registry://skills/notes@1.0.0". */
export function referenceVersionLabel(reference: string): string | null {
  // The version can't contain a slash, so an `@` in an earlier path segment doesn't count. A
  // leading `v` is dropped first, so `notes@v2` gives "v2" and not "vv2".
  const version = /@([^/@]+)$/.exec(reference)?.[1];
  return version ? `v${version.replace(/^v/, '')}` : null;
}

/**
 * Empty parts are dropped and duplicates kept: `a, b,, a` gives `a`, `b` and `a`, and blank text
 * gives an empty list.
 */
export function splitCommaList(text: string): string[] {
  return text
    .split(',')
    .map((part) => part.trim())
    .filter(Boolean);
}
