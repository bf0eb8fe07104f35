/*
 * Renders the form for one context item and keeps no state of its own. The shown values come from
 * `editor`, and an edit builds a whole new editor and hands it to `type`, so a field changes only
 * once the parent passes that editor back. Plain fields go through `change`, while a new kind or
 * new query text goes through a helper of the resource editor. Which field appears between the
 * source type and the sharing choice depends on the item's kind.
 */
import { useTranslation } from 'react-i18next';
import type { ContextItem, ContextKind } from '#api/workspace-configuration.ts';
import { ChoiceField } from '#page/kit/components/choice-field.tsx';
import { Textarea } from '#page/kit/components/textarea.tsx';
import {
  type EditorOf,
  type ResourceEditor,
  withContextKind,
  withQueryText,
} from './resource-editor.ts';
import { TextField } from './text-field.tsx';

/**
 * `satisfies` makes the type check fail if a `ContextKind` has no text here, while `as const`
 * keeps the literal keys for `t`. The order of the entries is the order of the options.
 */
const KINDS = {
  local_path_slot: 'layout.workspace-resource-context-local-folder-slot',
  bundle_asset: 'layout.workspace-resource-context-bundle-asset',
  inline: 'layout.workspace-resource-context-inline-text',
  connection_query: 'layout.workspace-resource-context-connection-query',
  artifact_ref: 'layout.workspace-resource-context-artifact-reference',
  memory_scope: 'layout.workspace-resource-context-memory-scope',
} as const satisfies Record<ContextKind, string>;

/**
 * An item without `sharing` is shown as `reference_only`, but that value is written to the item
 * only when the user chooses an option.
 */
const SHARINGS = {
  reference_only: 'layout.workspace-resource-reference-only',
  bundled: 'layout.workspace-resource-bundled',
  authorized_artifact: 'layout.workspace-resource-authorized-artifact',
} as const;

interface ContextFormProps {
  editor: EditorOf<'context'>;
  /**
   * Takes the complete next editor, not just the changed part.
   */
  type: (editor: ResourceEditor) => void;
}

export function ContextForm({ editor, type }: ContextFormProps) {
  const { t } = useTranslation();
  const { item } = editor;
  // The merge is shallow: `change({ slot: 'docs' })` keeps the item's id and kind as well as the
  // rest of the editor. The query isn't changed this way, because its text and error belong to the
  // editor and not to the item.
  const change = (changed: Partial<ContextItem>) =>
    type({ ...editor, item: { ...item, ...changed } });
  return (
    <>
      <TextField
        title={t('layout.workspace-resource-context-id')}
        value={item.id}
        onText={(id) => change({ id })}
      />
      <ChoiceField
        title={t('layout.workspace-resource-source-type')}
        wrapperClassName="w-full"
        value={item.kind}
        options={Object.entries(KINDS).map(([id, text]) => ({ id, label: t(text) }))}
        onChange={(kind) => type(withContextKind(editor, kind as ContextKind))}
      />
      {item.kind === 'inline' && (
        <Textarea
          variant="enhanced"
          rows={8}
          title={t('layout.workspace-resource-content')}
          value={item.content ?? ''}
          onChange={({ target }) => change({ content: target.value })}
        />
      )}
      {item.kind === 'connection_query' && (
        <Textarea
          variant="enhanced"
          rows={8}
          dir="ltr"
          spellCheck={false}
          className="font-mono"
          title={t('layout.workspace-resource-query')}
          state={editor.queryError ? 'error' : 'default'}
          note={editor.queryError}
          value={editor.queryText ?? ''}
          onChange={({ target }) => type(withQueryText(editor, target.value))}
        />
      )}
      {item.kind === 'local_path_slot' && (
        <TextField
          title={t('layout.workspace-resource-slot-name')}
          value={item.slot ?? ''}
          onText={(slot) => change({ slot })}
        />
      )}
      {['bundle_asset', 'artifact_ref', 'memory_scope'].includes(item.kind) && (
        <TextField
          title={t('layout.workspace-resource-logical-reference')}
          dir="ltr"
          value={item.path ?? ''}
          onText={(path) => change({ path })}
        />
      )}
      <ChoiceField
        title={t('layout.workspace-resource-sharing')}
        wrapperClassName="w-full"
        value={item.sharing ?? 'reference_only'}
        options={Object.entries(SHARINGS).map(([id, text]) => ({ id, label: t(text) }))}
        onChange={(sharing) => change({ sharing: sharing as ContextItem['sharing'] })}
      />
    </>
  );
}
