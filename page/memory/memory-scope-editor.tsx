/*
 * Puts together everything about one scope: its heading, conflicts between two copies of a note,
 * the settings and the notes. One editor is opened per mounted component and started in an effect,
 * and all the parts below share it. They read from its store and send changes through its methods,
 * so a decision in one part reaches the others by way of the store.
 */
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useStore } from 'zustand';
import type { MemoryReconciliationItem, MemoryScope } from '#api/memory.ts';
import { Badge } from '#page/kit/components/badge.tsx';
import { Button } from '#page/kit/components/button.tsx';
import { LoadFailure } from '#page/kit/components/load-failure.tsx';
import { SettingsRow, SettingsRowGroup } from '#page/kit/components/settings-layout.tsx';
import { toast } from '#page/kit/components/toaster.tsx';
import { resolveMemoryReconciliation } from './memory-api.ts';
import { type MemoryEditor, openMemoryEditor } from './memory-editor.ts';
import { MemoryNotes } from './memory-notes.tsx';
import { MemoryScopeSettings } from './memory-scope-settings.tsx';
import { SCOPE_WORDS } from './scope-texts.ts';

interface MemoryScopeEditorProps {
  scope: MemoryScope;
  /** For a session that is shown by itself. */
  sessionName?: string;
}

/** The notes of one scope and its settings. Needs another `key` for each scope. */
export function MemoryScopeEditor({ scope, sessionName }: MemoryScopeEditorProps) {
  const { t } = useTranslation();
  // The function runs for the first render alone, so a later `scope` would be ignored here while
  // the children already received it. This is why each scope needs its own `key`.
  const [editor] = useState(() => openMemoryEditor(scope));
  // React keeps what `start` returns and calls it as the cleanup on unmounting, so the short arrow
  // form without braces matters.
  useEffect(() => editor.start(), [editor]);
  const conflicts = useStore(editor.store, (state) => state.conflicts);
  // Empty once the scope has been loaded, even if a later action fails. The settings then stay in
  // place, and MemoryNotes shows the error instead.
  const loadError = useStore(editor.store, ({ scopeState, error }) => (scopeState ? '' : error));
  const word = SCOPE_WORDS[scope.scope_type];

  // A failed load replaces the settings only. MemoryNotes keeps its position in the tree through
  // failure and retry, so React keeps its state.
  return (
    <>
      {sessionName && (
        <SettingsRowGroup>
          <SettingsRow
            title={t('layout.memory-editor-title', { scopeName: sessionName })}
            description={t('layout.memory-editor-project-description')}
          />
        </SettingsRowGroup>
      )}
      <SettingsRowGroup>
        <SettingsRow
          title={
            <span className="flex flex-wrap items-center gap-ds-8">
              {t(`setting.memory-${word}-title`)}
              <Badge variant="outline" size="sm">
                {t(`setting.memory-${word}-eyebrow`)}
              </Badge>
            </span>
          }
          description={t(`setting.memory-${word}-description`)}
        />
      </SettingsRowGroup>
      {conflicts.length > 0 && <ConflictReview editor={editor} conflicts={conflicts} />}
      {loadError ? (
        <LoadFailure text={loadError} onRetry={() => void editor.reload()} />
      ) : (
        <MemoryScopeSettings editor={editor} scope={scope} />
      )}
      {/* The user may be writing a note already. */}
      <MemoryNotes editor={editor} scope={scope} isNamedSession={sessionName !== undefined} />
    </>
  );
}

interface ConflictReviewProps {
  editor: MemoryEditor;
  conflicts: MemoryReconciliationItem[];
}

/** Notes that another device has changed too. */
function ConflictReview({ editor, conflicts }: ConflictReviewProps) {
  const { t } = useTranslation();
  return (
    <SettingsRowGroup>
      <SettingsRow
        title={t('setting.memory-reconciliation-title')}
        description={t('setting.memory-reconciliation-description')}
      />
      {conflicts.map(({ reconciliation_id: id, local_entry, cloud_entry }) => {
        // The name contains the id, so that decisions on different conflicts have different names.
        // The request is passed as a function for `act` to run. Nothing is removed here: a pair
        // disappears when the store's `conflicts` no longer contain it.
        const decide = (decision: 'local' | 'cloud') =>
          void editor.act(
            `resolve ${id}`,
            () => resolveMemoryReconciliation(id, decision),
            toast.error,
          );
        // Stands in for the text of an archived note. The local copy counts as archived when it
        // has no content, the cloud copy when it has a `deleted_at`, even if its content is still
        // there. A cloud copy with neither is shown as empty.
        const archived = t('setting.memory-archived');
        return (
          <div key={id} className="grid gap-ds-12 p-ds-16 sm:grid-cols-2">
            <Version
              title={t('setting.memory-this-device')}
              content={local_entry.content ?? archived}
              choice={t('setting.memory-keep-this-device')}
              onChoose={() => decide('local')}
            />
            <Version
              title={t('setting.memory-cloud-copy')}
              content={cloud_entry.deleted_at ? archived : (cloud_entry.content ?? '')}
              choice={t('setting.memory-use-cloud-copy')}
              onChoose={() => decide('cloud')}
            />
          </div>
        );
      })}
    </SettingsRowGroup>
  );
}

interface VersionProps {
  title: string;
  content: string;
  choice: string;
  onChoose: () => void;
}

/**
 * One side of a conflict, with no knowledge of which one it is. The text takes its direction from
 * its own content and keeps its line breaks. It also fills the spare height, so the buttons of a
 * short and a long version stay level when side by side.
 */
function Version({ title, content, choice, onChoose }: VersionProps) {
  return (
    <section className="flex flex-col items-start gap-ds-8 rounded-field bg-ds-neutral-subtle-default p-ds-12">
      <h3 className="font-semibold text-ds-ink-muted-default text-ds-text-meta">{title}</h3>
      <p
        dir="auto"
        className="wrap-anywhere w-full flex-1 whitespace-pre-wrap text-ds-ink-default-default text-ds-text-base"
      >
        {content}
      </p>
      <Button variant="secondary" size="sm" onClick={onChoose}>
        {choice}
      </Button>
    </section>
  );
}
