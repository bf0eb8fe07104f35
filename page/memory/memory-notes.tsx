/*
 * Shows a scope's notes as a searchable, sortable list below a field for writing new ones. The
 * notes, their load state and the archive switch live in the editor's store, while the search text
 * and the order are local and are lost when the component unmounts. The stored entries pass
 * through visibleEntries, and the result decides between placeholders, an empty state and the
 * list. The archive switch is changed through the editor, and the store's new state then brings
 * the next render.
 */
import { Archive } from 'lucide-react';
import { type ReactNode, useDeferredValue, useMemo, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useStore } from 'zustand';
import type { MemoryEntry, MemoryScope } from '#api/memory.ts';
import { Badge } from '#page/kit/components/badge.tsx';
import { ChoiceField } from '#page/kit/components/choice-field.tsx';
import { PRESSED_CLASS } from '#page/kit/components/class-names.ts';
import { EmptyState } from '#page/kit/components/empty-state.tsx';
import { TooltipButton } from '#page/kit/components/icon-button.tsx';
import { Placeholder } from '#page/kit/components/placeholder.tsx';
import { SearchInput } from '#page/kit/components/search-input.tsx';
import { SettingsRow, SettingsRowGroup } from '#page/kit/components/settings-layout.tsx';
import { LongList } from '#page/kit/long-list.tsx';
import { useListFocus } from '#page/kit/use-list-focus.ts';
import type { MemoryEditor } from './memory-editor.ts';
import { NoteComposer } from './note-composer.tsx';
import { NoteRow } from './note-row.tsx';
import { SCOPE_WORDS } from './scope-texts.ts';
import { type MemoryOrder, visibleEntries } from './visible-entries.ts';

/**
 * Kept outside the component, so that useListFocus gets the same function on every render.
 */
const idOf = ({ memory_id }: MemoryEntry) => memory_id;

interface MemoryNotesProps {
  editor: MemoryEditor;
  scope: MemoryScope;
  /**
   * Changes the title alone; the description still follows from the scope's type.
   */
  isNamedSession: boolean;
}

/** The notes themselves, with a field for new ones. */
export function MemoryNotes({ editor, scope, isNamedSession }: MemoryNotesProps) {
  const { t } = useTranslation();
  // Without a selector this renders again on every change in the store, not just on those to the
  // notes.
  const { entries, scopeState, loading, error, showsArchived } = useStore(editor.store);
  const [search, setSearch] = useState('');
  const [order, setOrder] = useState<MemoryOrder>('added-time');
  // Becomes part of the translation keys: 'space' leads to
  // 'setting.memory-space-collection-title'.
  const word = SCOPE_WORDS[scope.scope_type];
  /** False until they have been loaded. */
  const isKnown = scopeState !== null;
  // Counts from all entries and not from the visible ones, so a search leaves the badge alone.
  // Archived notes are left out: five entries of which two have a `deleted_at` give 3.
  const savedCount = entries.filter((entry) => !entry.deleted_at).length;

  // Typing stays quick with thousands of notes.
  const wanted = useDeferredValue(search);
  // While a key is being handled `wanted` still has its old value, so the memo returns the same
  // array at once. The filtering then runs in a later render that React may interrupt.
  const visible = useMemo(
    () => visibleEntries(entries, wanted, order, t),
    [entries, wanted, order, t],
  );
  // Null as long as placeholders or the empty state stand in for the list, since the element
  // exists only in the last branch of `content`.
  const list = useRef<HTMLDivElement>(null);
  const { setFocusedId } = useListFocus(list, visible, idOf);

  // The order of the checks matters: before the first load there are no entries either, and the
  // empty state would wrongly say so. If loading has ended without a scope state this returns
  // `false`, which renders nothing; MemoryScopeEditor shows the failure in that case.
  function content(): ReactNode {
    if (!isKnown) return loading && <LoadingNotes />;
    if (visible.length === 0) {
      return <NoNotes editor={editor} isSearching={search.trim() !== ''} word={word} />;
    }
    return (
      // The last row's line would touch the edge.
      <div ref={list} className="-mb-px">
        <LongList items={visible} textOf={({ content }) => content} rowHeight={76} isNewestFirst>
          {(part) => (
            <ul>
              {part.map((entry) => (
                <NoteRow
                  key={entry.memory_id}
                  entry={entry}
                  editor={editor}
                  onFocus={setFocusedId}
                />
              ))}
            </ul>
          )}
        </LongList>
      </div>
    );
  }

  // The search row also stays when there are no entries, as long as a search or the archive view
  // is on. Otherwise an empty archive would take away the button that leads back from it. Errors
  // appear here only once the scope is known, as earlier ones replace the settings in
  // MemoryScopeEditor.
  return (
    <SettingsRowGroup>
      <SettingsRow
        title={
          <span className="flex items-center gap-ds-8">
            {t(
              isNamedSession
                ? 'setting.memory-session-saved-title'
                : `setting.memory-${word}-collection-title`,
            )}
            {/* It has its place already, so that the field below stays in its own. */}
            <Badge variant="secondary" size="sm" className={isKnown ? undefined : 'invisible'}>
              {savedCount}
            </Badge>
          </span>
        }
        description={t(`setting.memory-${word}-collection-description`)}
      >
        <div className="flex flex-col gap-ds-12">
          <NoteComposer
            editor={editor}
            scope={scope}
            placeholder={t(`setting.memory-${word}-composer-placeholder`)}
          />
          {(entries.length > 0 || search || showsArchived) && (
            <div className="flex flex-wrap items-center gap-ds-8">
              <div className="min-w-40 flex-1">
                <SearchInput
                  value={search}
                  onChange={({ target }) => setSearch(target.value)}
                  placeholder={t('setting.memory-search')}
                  color="subtle-default"
                  clearOnEscape
                />
              </div>
              <ChoiceField
                size="xs"
                variant="secondary"
                aria-label={t('setting.memory-order')}
                value={order}
                options={[
                  { id: 'added-time', label: t('setting.memory-order-added-time') },
                  { id: 'type', label: t('setting.memory-order-type') },
                ]}
                onChange={setOrder}
              />
              <TooltipButton
                label={t(
                  showsArchived ? 'setting.memory-hide-archived' : 'setting.memory-show-archived',
                )}
                aria-pressed={showsArchived}
                className={PRESSED_CLASS}
                onClick={() => editor.showArchived(!showsArchived)}
              >
                <Archive aria-hidden />
              </TooltipButton>
            </div>
          )}
          {isKnown && error && (
            <p role="alert" className="text-ds-error-text text-ds-text-base">
              {error}
            </p>
          )}
        </div>
      </SettingsRow>
      {content()}
    </SettingsRowGroup>
  );
}

/**
 * The placeholders carry no text here, so the label on the status role is what tells a screen
 * reader that notes are loading.
 */
function LoadingNotes() {
  const { t } = useTranslation();
  return (
    <div
      role="status"
      aria-label={t('setting.memory-saved-loading')}
      className="flex flex-col gap-ds-12 p-ds-16"
    >
      {[1, 2, 3].map((row) => (
        <Placeholder key={row} className="h-12 w-full" />
      ))}
    </div>
  );
}

interface NoNotesProps {
  editor: MemoryEditor;
  isSearching: boolean;
  word: 'personal' | 'space' | 'session';
}

function NoNotes({ editor, isSearching, word }: NoNotesProps) {
  const { t } = useTranslation();
  const showsArchived = useStore(editor.store, (state) => state.showsArchived);
  // `as const` keeps the literal type, so that the keys built from it below aren't widened to
  // plain strings.
  const emptyReason = showsArchived ? 'no-archived' : (`${word}-empty` as const);
  // A search outranks the archive view, and that outranks the scope's own text. For 'space' with
  // neither of them the title's key becomes 'setting.memory-space-empty-title'.
  const reason = isSearching ? 'no-matching' : emptyReason;
  // The way to the archive is offered only where it leads somewhere new: not while archived notes
  // are shown already, and not when a search is the reason for the empty list.
  const hasMore = !isSearching && !showsArchived;
  return (
    <EmptyState
      title={t(`setting.memory-${reason}-title`)}
      hint={
        <>
          <p>{t(`setting.memory-${reason}-description`)}</p>
          {hasMore && (
            <p className="mt-ds-6 text-ds-text-meta">{t('setting.memory-history-not-stored')}</p>
          )}
        </>
      }
      actionLabel={hasMore ? t('setting.memory-view-archived') : undefined}
      onAction={() => editor.showArchived(true)}
    />
  );
}
