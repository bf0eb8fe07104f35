/*
 * Shows the fields for the one profile entry being edited and passes each change on as a complete
 * new editor object. ResourceForm picks a form by the editor's kind, and the forms below take
 * their values from `editor.item` without keeping state of their own. A change copies the item,
 * puts it into a copy of the editor and hands that to `editing.type`. The draft's document is only
 * read here: to find taken names, the models on offer and what is assigned to an agent.
 */
import type { ParseKeys } from 'i18next';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { useStore } from 'zustand';
import type {
  ConnectorRequirement,
  McpServerDefinition,
  WorkspaceConfiguration,
} from '#api/workspace-configuration.ts';
import { joinList } from '#page/foundation/texts/formats.ts';
import { ChoiceField } from '#page/kit/components/choice-field.tsx';
import { Switch } from '#page/kit/components/switch.tsx';
import { ContextForm } from './context-form.tsx';
import type { ProfileEditing } from './profile-editing.ts';
import {
  asKey,
  type EditorOf,
  isNameTaken,
  isVariableName,
  type ResourceEditor,
} from './resource-editor.ts';
import { ListField, TextField } from './text-field.tsx';

interface ResourceFormProps {
  editor: ResourceEditor;
  editing: ProfileEditing;
}

export function ResourceForm({ editor, editing }: ResourceFormProps) {
  // Only the document is selected, so a change of the draft's save state doesn't by itself render
  // the form again.
  const document = useStore(editing.draft.store, (state) => state.document);
  // No fields appear until there is a document. The return has to stay below the hook, since React
  // needs the same hooks on each render.
  if (!document) return null;
  // Taken off its object and later called on its own, so `type` must work without `this`.
  const { type } = editing;
  // The kind narrows the editor to the matching variant, so each form can rely on the shape of its
  // item.
  switch (editor.kind) {
    case 'environment':
      return <VariableForm editor={editor} document={document} type={type} />;
    case 'instruction':
      return <InstructionForm editor={editor} document={document} type={type} />;
    case 'context':
      return <ContextForm editor={editor} type={type} />;
    case 'agent':
      return <AgentForm editor={editor} document={document} type={type} />;
    case 'skill':
      return <SkillForm editor={editor} document={document} type={type} />;
    case 'connector':
      return (
        <PlainForm
          fields={CONNECTOR_FIELDS}
          item={editor.item}
          onItem={(item) => type({ ...editor, item })}
        />
      );
    case 'mcp':
      return (
        <PlainForm
          fields={MCP_FIELDS}
          item={editor.item}
          onItem={(item) => type({ ...editor, item })}
        />
      );
  }
}

/**
 * Ties the editor to one kind, so that `editor.item` has the fields of that kind, while `type`
 * accepts an editor of any kind and can be the same function for all forms.
 */
interface FormProps<Kind extends ResourceEditor['kind']> {
  editor: EditorOf<Kind>;
  document: WorkspaceConfiguration;
  type: (editor: ResourceEditor) => void;
}

function VariableForm({ editor, document, type }: FormProps<'environment'>) {
  const { t } = useTranslation();
  const { item } = editor;
  // Merges the changed fields into a copy and then tidies the whole copy, so a rule about one
  // field also holds when another one changes. With `example: 'abc'`, turning `sensitive` on
  // yields an item without `example`; turning it off again leaves the example field empty.
  const change = (changed: Partial<typeof item>) => {
    const next = { ...item, ...changed };
    // Empty fields are left out.
    if (!next.description) delete next.description;
    // The example field is hidden for a sensitive variable, so a text left in the item could be
    // neither seen nor cleared.
    if (!next.example || next.sensitive) delete next.example;
    type({ ...editor, item: next });
  };
  // Names the variable in the accessible labels of both switches. The general word stands in while
  // the name is empty.
  const label = item.name || t('layout.workspace-resource-environment-variable');
  const takenFault = isNameTaken(editor, document)
    ? t('layout.workspace-resource-variable-names-unique')
    : undefined;
  // Shows one fault at a time: a malformed name comes first, and a clash is reported only once the
  // name is valid. The fault changes just the look and the note of the field; the typed text is
  // passed on either way.
  const fault = isVariableName(item.name)
    ? takenFault
    : t('layout.workspace-resource-portable-variable-name');
  return (
    <>
      <TextField
        title={t('layout.workspace-resource-variable-name')}
        dir="ltr"
        autoCapitalize="off"
        state={fault ? 'error' : 'default'}
        note={fault}
        value={item.name}
        onText={(name) => change({ name })}
      />
      <TextField
        title={t('setting.description')}
        optional
        spellCheck
        placeholder={t('layout.workspace-resource-variable-description-placeholder')}
        value={item.description ?? ''}
        onText={(description) => change({ description })}
      />
      <SwitchRow
        title={t('layout.workspace-resource-required')}
        label={t('layout.workspace-resource-required-label', { label })}
        isOn={item.required}
        onChange={(required) => change({ required })}
      />
      <SwitchRow
        title={t('layout.workspace-resource-sensitive')}
        label={t('layout.workspace-resource-sensitive-label', { label })}
        isOn={item.sensitive}
        onChange={(sensitive) => change({ sensitive })}
      />
      {item.sensitive ? (
        <p className="text-ds-ink-muted-default">
          {t('layout.workspace-resource-sensitive-value-description')}
        </p>
      ) : (
        <TextField
          title={t('layout.workspace-resource-safe-example')}
          optional
          placeholder={t('layout.workspace-resource-safe-example-placeholder')}
          note={t('layout.workspace-resource-safe-example-note')}
          value={item.example ?? ''}
          onText={(example) => change({ example })}
        />
      )}
    </>
  );
}

/**
 * Marks the role as wrong in two cases, when it is taken and when `asKey` gives a falsy result for
 * it. Both look the same, as the field has no note. The role is passed on as typed, not as `asKey`
 * returns it.
 */
function InstructionForm({ editor, document, type }: FormProps<'instruction'>) {
  const { t } = useTranslation();
  const { item } = editor;
  return (
    <>
      <TextField
        title={t('layout.workspace-resource-role')}
        state={isNameTaken(editor, document) || !asKey(item.role) ? 'error' : 'default'}
        value={item.role}
        onText={(role) => type({ ...editor, item: { ...item, role } })}
      />
      <TextField
        title={t('layout.workspace-resource-instruction-asset')}
        dir="ltr"
        placeholder="bundle://instructions/coordinator.md"
        value={item.ref}
        onText={(ref) => type({ ...editor, item: { ...item, ref } })}
      />
    </>
  );
}

function AgentForm({ editor, document, type }: FormProps<'agent'>) {
  const { t } = useTranslation();
  const { item } = editor;
  const { instructions, models, skills, mcpServers } = document.spec;
  const change = (changed: Partial<typeof item>) =>
    type({ ...editor, item: { ...item, ...changed } });
  // Compares with the id in the form, not with the one in the document, so the lists below follow
  // the typing. A skill assigned to 'lead' drops out of the list once the id reads 'lead2',
  // because the whole id must match.
  const isAssigned = ({ assignTo }: { assignTo: string[] }) => assignTo.includes(item.id);
  // The role is free text, and a plain lookup would also find inherited members: 'constructor'
  // would yield a function. With `hasOwn` an unknown role gives `false`, which falls through to
  // the text for a missing instruction.
  const instruction = Object.hasOwn(instructions, item.role) && instructions[item.role];
  // These rows are for reading only; assignments are edited in the forms of the skills and MCP
  // servers. An empty text is falsy and gives way to the fallback. The labels double as React
  // keys, so they must differ from each other.
  const assigned = [
    {
      label: t('layout.workspace-resource-instruction-label'),
      text: instruction || t('layout.workspace-resource-no-instruction-for-role'),
    },
    {
      label: t('layout.workspace-resource-skills'),
      text:
        joinList(skills.filter(isAssigned).map(({ ref }) => ref)) ||
        t('layout.workspace-resource-no-assigned-skills'),
    },
    {
      label: t('layout.workspace-resource-mcp-servers'),
      text:
        joinList(mcpServers.filter(isAssigned).map(({ id }) => id)) ||
        t('layout.workspace-resource-no-assigned-mcp-servers'),
    },
  ];
  return (
    <>
      <TextField
        title={t('layout.workspace-resource-agent-id')}
        state={isNameTaken(editor, document) ? 'error' : 'default'}
        value={item.id}
        onText={(id) => change({ id })}
      />
      <TextField
        title={t('layout.workspace-resource-role')}
        value={item.role}
        onText={(role) => change({ role })}
      />
      <ChoiceField
        title={t('layout.workspace-resource-model-profile')}
        wrapperClassName="w-full"
        value={item.modelProfile}
        options={Object.keys(models).map((id) => ({ id, label: id }))}
        onChange={(modelProfile) => change({ modelProfile })}
      />
      <div className="flex flex-col gap-ds-8">
        <h3 className="font-semibold">{t('layout.workspace-resource-assigned-resources')}</h3>
        {assigned.map(({ label, text }) => (
          <div key={label} className="rounded-field bg-ds-neutral-default-default p-ds-12">
            <div className="text-ds-ink-muted-default text-ds-text-meta">{label}</div>
            <div dir="auto" className="truncate">
              {text}
            </div>
          </div>
        ))}
      </div>
    </>
  );
}

/**
 * A skill has no id field: the check for taken names shows its result on the reference. The agent
 * ids are passed on as entered, without a comparison with the document's agents here.
 */
function SkillForm({ editor, document, type }: FormProps<'skill'>) {
  const { t } = useTranslation();
  const { item } = editor;
  const isTaken = isNameTaken(editor, document);
  return (
    <>
      <TextField
        title={t('layout.workspace-resource-skill-reference')}
        dir="ltr"
        state={isTaken ? 'error' : 'default'}
        note={isTaken ? t('layout.workspace-resource-skill-refs-unique') : undefined}
        value={item.ref}
        onText={(ref) => type({ ...editor, item: { ...item, ref } })}
      />
      <ListField
        title={t('layout.workspace-resource-assign-to-agents')}
        placeholder="lead, researcher"
        note={t('layout.workspace-resource-agent-ids-note')}
        entries={item.assignTo}
        onEntries={(assignTo) => type({ ...editor, item: { ...item, assignTo } })}
      />
    </>
  );
}

/**
 * One field in a table for PlainForm. `title` and `note` are translation keys and not texts,
 * because the tables are built once, when the module loads, while `t` exists only during
 * rendering.
 */
interface PlainField<Item> {
  /**
   * Has to be a field of the item, so a misspelled name fails the type check. It is also the React
   * key, so a table may list it only once.
   */
  name: keyof Item & string;
  title: ParseKeys;
  placeholder?: string;
  note?: ParseKeys;
  dir?: 'ltr';
}

/**
 * The order here is the order on the page. Nothing marks a list: `requiredGrants` gets a list
 * field because its value is an array.
 */
const CONNECTOR_FIELDS: PlainField<ConnectorRequirement>[] = [
  { name: 'id', title: 'layout.workspace-resource-connector-id' },
  { name: 'connector', title: 'layout.workspace-resource-connector-label' },
  { name: 'connectionSlot', title: 'layout.workspace-resource-connection-slot' },
  {
    name: 'requiredGrants',
    title: 'layout.workspace-resource-required-grants',
    placeholder: 'repository.read, issues.read',
  },
];

/**
 * The ids entered under `assignTo` are the ones that AgentForm looks for when it lists an agent's
 * servers.
 */
const MCP_FIELDS: PlainField<McpServerDefinition>[] = [
  { name: 'id', title: 'layout.workspace-resource-mcp-server-id' },
  { name: 'definition', title: 'layout.workspace-resource-definition', dir: 'ltr' },
  {
    name: 'secretSlots',
    title: 'layout.workspace-resource-secret-slots',
    placeholder: 'API_TOKEN',
    note: 'layout.workspace-resource-secret-slots-note',
  },
  {
    name: 'assignTo',
    title: 'layout.workspace-resource-assign-to-agents',
    placeholder: 'lead, researcher',
  },
];

interface PlainFormProps<Item> {
  fields: PlainField<Item>[];
  item: Item;
  onItem: (item: Item) => void;
}

/** For entries that have only texts and lists, which don't depend on the rest of the profile. */
function PlainForm<Item extends object>({ fields, item, onItem }: PlainFormProps<Item>) {
  const { t } = useTranslation();
  // What remains in `look`, the placeholder and the direction, goes to the field unchanged.
  return fields.map(({ name, title, note, ...look }) => {
    const value = item[name];
    // Serves both sorts of field: a text field sends a string and a list field an array, so each
    // value keeps its sort. The other fields of the item are carried over as they are.
    const change = (changed: string | string[]) => onItem({ ...item, [name]: changed });
    // Without a note the value stays undefined, and `t` is never called without a key.
    const field = { ...look, title: t(title), note: note && t(note) };
    // An empty array still counts as a list, so `secretSlots: []` gets a list field and not an
    // empty text field.
    return Array.isArray(value) ? (
      <ListField key={name} {...field} entries={value} onEntries={change} />
    ) : (
      <TextField key={name} {...field} value={String(value)} onText={change} />
    );
  });
}

interface SwitchRowProps {
  title: ReactNode;
  /**
   * The visible title isn't linked to the switch, so this text is the name that assistive
   * technology gets.
   */
  label: string;
  isOn: boolean;
  onChange: (isOn: boolean) => void;
}

function SwitchRow({ title, label, isOn, onChange }: SwitchRowProps) {
  return (
    <div className="flex items-center justify-between gap-ds-12">
      <span className="font-semibold">{title}</span>
      <Switch aria-label={label} checked={isOn} onCheckedChange={onChange} />
    </div>
  );
}
