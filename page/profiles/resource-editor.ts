import { isRecord } from '#api/json.ts';
import type { ContextKind, WorkspaceConfiguration } from '#api/workspace-configuration.ts';
import { uniqueId } from '#page/foundation/ids.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import {
  defaultContextItem,
  nextIndexedId,
  type ResourceKind,
  type Resources,
  reassign,
  resourcesOf,
  withResources,
} from './document.ts';
import { DEFAULT_PROFILE } from './model-profiles.ts';

interface Editing<Kind extends ResourceKind> {
  /** Another one each time that an entry is opened. */
  id: string;
  kind: Kind;
  /** Its place in the profile; null for a new one, which isn't in the profile yet. */
  index: number | null;
  /** For some kinds, the user first picks a template for a new entry. */
  step: 'picker' | 'editor';
  /** As typed. */
  item: Resources[Kind];
  /** As it was when it was opened. */
  opened: Resources[Kind];
  /** No other agent has the role, so its instructions follow the agent to another role. */
  ownsInstructions?: boolean;
  queryText?: string;
  queryError?: string;
}

/** An entry that the user adds to a profile or edits. */
export type ResourceEditor = { [Kind in ResourceKind]: Editing<Kind> }[ResourceKind];
export type EditorOf<Kind extends ResourceKind> = Extract<ResourceEditor, { kind: Kind }>;

const VARIABLE_NAME = /^[A-Za-z_][A-Za-z0-9_]*$/;
const PICKED: ResourceKind[] = ['context', 'skill', 'connector', 'mcp'];

export function addResource(document: WorkspaceConfiguration, kind: ResourceKind): ResourceEditor {
  const step = PICKED.includes(kind) ? 'picker' : 'editor';
  const item = newResource(document, kind);
  const query = kind === 'context' && { queryText: '{}' };
  return {
    id: uniqueId(),
    kind,
    index: null,
    step,
    item,
    opened: item,
    ...query,
  } as ResourceEditor;
}

function newResource(
  document: WorkspaceConfiguration,
  kind: ResourceKind,
): Resources[ResourceKind] {
  const { agents, connectors, context, instructions, mcpServers } = document.spec;
  const nextId = (prefix: string, items: { id: string }[]) =>
    nextIndexedId(
      prefix,
      items.map(({ id }) => id),
    );
  switch (kind) {
    case 'environment': {
      const names = resourcesOf(document, kind).map(({ name }) => name);
      return { name: nextIndexedId('ENV_VAR', names), required: true, sensitive: true };
    }
    case 'instruction': {
      const role = nextIndexedId('role', Object.keys(instructions));
      return { role, ref: `bundle://instructions/${role}.md` };
    }
    case 'context':
      return defaultContextItem(nextId('context', context), 'inline');
    case 'agent':
      return { id: nextId('agent', agents), role: 'worker', modelProfile: DEFAULT_PROFILE };
    case 'skill':
      return { ref: '', assignTo: [] };
    case 'connector': {
      const id = nextId('connector', connectors);
      return { id, connector: '', connectionSlot: '', requiredGrants: [] };
    }
    case 'mcp':
      return { id: nextId('mcp', mcpServers), definition: '', secretSlots: [], assignTo: [] };
  }
}

export function editResource(
  document: WorkspaceConfiguration,
  kind: ResourceKind,
  index: number,
): ResourceEditor | null {
  const item = resourcesOf(document, kind)[index];
  if (!item) return null;
  const editor = {
    id: uniqueId(),
    kind,
    index,
    step: 'editor',
    item,
    opened: item,
  } as ResourceEditor;
  if (editor.kind === 'context') {
    return { ...editor, queryText: JSON.stringify(editor.item.query ?? {}, null, 2) };
  }
  if (editor.kind !== 'agent') return editor;
  const { role } = editor.item;
  const holders = document.spec.agents.filter((agent) => agent.role === role);
  const hasInstructions = Object.hasOwn(document.spec.instructions, role);
  return { ...editor, ownsInstructions: hasInstructions && holders.length === 1 };
}

/** Discards the content, because each kind has its own. */
export function withContextKind(
  editor: EditorOf<'context'>,
  kind: ContextKind,
): EditorOf<'context'> {
  const item = defaultContextItem(editor.item.id, kind);
  return { ...editor, item, queryText: '{}', queryError: undefined };
}

/** Text that isn't a JSON object stays in the field, and the item keeps its last query. */
export function withQueryText(editor: EditorOf<'context'>, queryText: string): EditorOf<'context'> {
  try {
    const query: unknown = JSON.parse(queryText);
    if (!isRecord(query)) {
      const queryError = translate('layout.workspace-resource-query-json-object');
      return { ...editor, queryText, queryError };
    }
    return { ...editor, item: { ...editor.item, query }, queryText, queryError: undefined };
  } catch (error) {
    const { message } = error as Error;
    const queryError = message || translate('layout.workspace-resource-invalid-json');
    return { ...editor, queryText, queryError };
  }
}

export function isVariableName(name: string): boolean {
  return VARIABLE_NAME.test(name);
}

/** Whether another entry has the same identifying name. */
export function isNameTaken(
  { kind, index, item, opened }: ResourceEditor,
  document: WorkspaceConfiguration,
): boolean {
  const nameOf = (one: object): unknown => Object(one)[NAME_FIELDS[kind] ?? ''];
  const name = nameOf(item);
  if (name === undefined) return false;
  // Agents that already shared an id may keep it.
  if (kind === 'agent' && (index === null || name === nameOf(opened))) return false;
  return resourcesOf(document, kind).some((one, at) => at !== index && nameOf(one) === name);
}

const NAME_FIELDS: Partial<Record<ResourceKind, string>> = {
  environment: 'name',
  instruction: 'role',
  agent: 'id',
  skill: 'ref',
};

export function isResourceEditorValid(
  editor: ResourceEditor,
  document: WorkspaceConfiguration,
): boolean {
  if (editor.step === 'picker' || isNameTaken(editor, document)) return false;
  const { kind, item } = editor;
  const areGiven = (...texts: string[]) => texts.every((text) => text.trim() !== '');
  switch (kind) {
    case 'environment':
      return isVariableName(item.name);
    case 'instruction':
      return areGiven(asKey(item.role), item.ref);
    case 'context':
      return areGiven(item.id) && !editor.queryError;
    case 'agent':
      return areGiven(item.id, item.role, item.modelProfile);
    case 'skill':
      return areGiven(item.ref);
    case 'connector':
      return areGiven(item.id, item.connector, item.connectionSlot);
    case 'mcp':
      return areGiven(item.id, item.definition);
  }
}

/** Applies the entry to the profile. A new one is added at the end of its list. */
export function applyEditor(
  document: WorkspaceConfiguration,
  editor: ResourceEditor,
): WorkspaceConfiguration {
  const { kind, index, item } = editor;
  const items: Resources[ResourceKind][] = resourcesOf(document, kind);
  const before = index === null ? undefined : items[index];
  if (!before) return withResources(document, kind, [...items, item]);
  if (editor.kind === 'agent') return applyAgent(document, editor);

  const written = editor.kind === 'instruction' ? applicableInstruction(document, editor) : item;
  return withResources(
    document,
    kind,
    items.map((one) => (one === before ? written : one)),
  );
}

/**
 * Returns the name that an entry gets while the user types. A name that another entry has doesn't take
 * effect, because the user may be on the way to a longer one.
 */
export function applicableName(
  typed: string,
  { opened, current, others }: { opened: string; current: string; others: readonly string[] },
): string {
  const isFree = (name: string) => name.trim() !== '' && !others.includes(name);
  return [typed, opened].find(isFree) ?? current;
}

/**
 * Returns an empty text for a number. Objects list such keys first, so the entry would lose its place while
 * the user is typing.
 */
export function asKey(typed: string): string {
  return /^\d+$/.test(typed) ? '' : typed;
}

function applicableInstruction(
  document: WorkspaceConfiguration,
  { index, item, opened }: EditorOf<'instruction'>,
) {
  const roles = Object.keys(document.spec.instructions);
  const others = roles.filter((_, at) => at !== index);
  const current = roles[index ?? -1] ?? opened.role;
  const role = applicableName(asKey(item.role), { opened: opened.role, current, others });
  return { ...item, role };
}

function applyAgent(
  document: WorkspaceConfiguration,
  { index, item, opened, ownsInstructions }: EditorOf<'agent'>,
): WorkspaceConfiguration {
  const { agents } = document.spec;
  const current = agents[index ?? -1] ?? opened;
  const others = agents.filter((agent) => agent !== current).map(({ id }) => id);
  const id = applicableName(item.id, { opened: opened.id, current: current.id, others });
  const changed = withResources(
    document,
    'agent',
    agents.map((agent) => (agent === current ? { ...item, id } : agent)),
  );
  const isShared = others.includes(current.id);
  const reassigned =
    id === current.id
      ? changed
      : reassign(changed, (one) =>
          one === current.id ? (isShared ? [current.id, id] : [id]) : [one],
        );
  if (!ownsInstructions) return reassigned;

  const { instructions } = document.spec;
  // An earlier keystroke may already have moved them.
  const home = Object.hasOwn(instructions, opened.role) ? opened.role : current.role;
  const isFree = item.role.trim() !== '' && !Object.hasOwn(instructions, item.role);
  const target = isFree || item.role === home ? item.role : opened.role;
  return withResources(
    reassigned,
    'instruction',
    resourcesOf(reassigned, 'instruction').map((one) =>
      one.role === home ? { ...one, role: target } : one,
    ),
  );
}
