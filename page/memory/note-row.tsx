/*
 * Shows one note as a list row that switches between reading and editing. The row is in edit mode
 * exactly when the draft store holds an edit under its id, so an edit begun earlier reappears when
 * the row is mounted again. Requests go through `editor.act`; saving also asks the drafts which
 * version it replaces, and tells them of a conflict or a success.
 */
import { Ellipsis, Star } from 'lucide-react';
import { memo, useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { useStore } from 'zustand';
import type { MemoryEntry } from '#api/memory.ts';
import { isConflict } from '#page/foundation/requests/service-response.ts';
import { Button } from '#page/kit/components/button.tsx';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { isCompositionKey } from '#page/kit/components/composition.ts';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '#page/kit/components/dropdown-menu.tsx';
import { IconButton } from '#page/kit/components/icon-button.tsx';
import { Textarea } from '#page/kit/components/textarea.tsx';
import {
  archiveMemoryEntry,
  confirmMemoryEntry,
  pinMemoryEntry,
  restoreMemoryEntry,
  updateMemoryEntry,
} from './memory-api.ts';
import type { MemoryEditor } from './memory-editor.ts';
import { kindLabel, trustLabel } from './visible-entries.ts';

interface NoteRowProps {
  entry: MemoryEntry;
  editor: MemoryEditor;
  onFocus: (id: string) => void;
}

/**
 * Memoised, so a render of the parent is skipped while all three props keep their identity. An
 * `onFocus` created anew on each render would defeat this.
 */
export const NoteRow = memo(function NoteRow({ entry, editor, onFocus }: NoteRowProps) {
  const { t } = useTranslation();
  const { memory_id: id, content, created_by, confirmed_by_user, pinned_by_user } = entry;
  const creator = created_by === 'user' ? t('setting.memory-source-user') : created_by;
  const isArchived = Boolean(entry.deleted_at);
  const { drafts } = editor;
  // Selects this note's text alone, so typing in another row doesn't render this one. Undefined
  // means that there is no edit, whereas an empty string is an edit whose field was cleared; hence
  // the comparison below instead of a truth test.
  const editedText = useStore(drafts.store, ({ edits }) => edits[id]?.text);
  const isEdited = editedText !== undefined;
  const facts = [
    kindLabel(entry.kind, t),
    t(confirmed_by_user ? 'setting.memory-confirmed-by-you' : 'setting.memory-unconfirmed'),
    t('setting.memory-source', { source: creator }),
    ...(isArchived ? [t('setting.memory-archived')] : []),
  ];
  // The name joins verb and note id, as in `star 42`, and the request gets the entry of the
  // current render.
  const act = (name: string, change: (note: MemoryEntry) => Promise<unknown>) =>
    void editor.act(`${name} ${id}`, () => change(entry));

  const editButton = useRef<HTMLButtonElement>(null);
  // Lags one effect behind `isEdited`. In the render where the user begins an edit it is still
  // false, so the field takes the focus; in a row that mounts with an older edit it is already
  // true, so the field doesn't.
  const wasEdited = useRef(isEdited);
  useEffect(() => {
    // The focus was lost together with the field.
    if (wasEdited.current && !isEdited && document.activeElement === document.body) {
      // Runs only if the focus fell back to the body; a control that the user has moved to keeps
      // it. An archived note has no edit button, so the ref is null and nothing happens.
      editButton.current?.focus({ preventScroll: true });
    }
    // Has to follow the test above, which needs the previous value.
    wasEdited.current = isEdited;
  }, [isEdited]);

  // Suppose the note said 'A' when the edit began and the list now has 'B'. `replacedBy` returns
  // the note with 'A', so the update is made against what the user saw. If that ends in a
  // conflict, the starting note is dropped, and the next save is made against the entry listed by
  // then.
  async function save(text: string): Promise<void> {
    const isSaved = await editor.act(`save ${id} ${text}`, () =>
      updateMemoryEntry(drafts.replacedBy(entry), text.trim()).catch((error) => {
        if (isConflict(error)) drafts.noticeConflict(id);
        // Thrown again because a swallowed error would look like a successful update to
        // `editor.act`.
        throw error;
      }),
    );
    // Takes the untrimmed text, since the draft is compared with it exactly. If the user has typed
    // on, the edit stays and its starting note takes over the saved content, so the next save
    // doesn't mistake this one for someone else's change.
    if (isSaved) drafts.forgetEdit(id, text);
  }
  return (
    <li
      data-item={id}
      onFocus={() => onFocus(id)}
      className={joinClassNames(
        'flex items-start gap-ds-8 border-ds-hairline-subtle-default border-b px-ds-16 py-ds-12',
        isArchived && 'opacity-60',
      )}
    >
      <div className="min-w-0 flex-1">
        <p
          title={t('setting.memory-entry-source-title', {
            trust: trustLabel(entry, t),
            creator,
          })}
          className="truncate text-ds-ink-muted-default text-ds-text-meta"
        >
          {facts.join(' · ')}
        </p>
        {isEdited ? (
          <Textarea
            // An edit that was begun earlier doesn't take the focus.
            autoFocus={!wasEdited.current}
            aria-label={t('setting.memory-edit')}
            value={editedText}
            onChange={({ target }) => drafts.typeEdit(id, target.value)}
            onKeyDown={(event) => {
              // Escape drops the edit without asking, so a key that belongs to an input method's
              // composition must not count.
              if (event.key === 'Escape' && !isCompositionKey(event)) drafts.endEdit(id);
            }}
            className="mt-1 resize-y bg-ds-neutral-subtle-default"
          />
        ) : (
          <p
            dir="auto"
            title={content}
            className="wrap-anywhere mt-1 line-clamp-4 w-fit max-w-full whitespace-pre-wrap text-ds-ink-default-default text-ds-text-base"
          >
            {content}
          </p>
        )}
      </div>
      <div className="flex shrink-0 items-center gap-ds-xs">
        {isEdited && (
          <Button
            variant="secondary"
            size="xs"
            disabled={!editedText.trim()}
            onClick={() => void save(editedText)}
          >
            {t('setting.save')}
          </Button>
        )}
        {!isEdited && !isArchived && (
          <Button
            ref={editButton}
            variant="ghost"
            size="xs"
            onClick={() => drafts.beginEdit(entry)}
          >
            {t('setting.edit')}
          </Button>
        )}
        {!isArchived &&
          (pinned_by_user ? (
            <Star
              role="img"
              aria-label={t('setting.memory-starred')}
              className="mx-1.5 size-icon-sm fill-current text-ds-warning-text"
            />
          ) : (
            <IconButton
              label={t('setting.memory-star')}
              onClick={() => act('star', pinMemoryEntry)}
            >
              <Star aria-hidden />
            </IconButton>
          ))}
        <DropdownMenu>
          <DropdownMenuTrigger asChild>
            <IconButton label={t('setting.memory-more-actions')}>
              <Ellipsis aria-hidden />
            </IconButton>
          </DropdownMenuTrigger>
          <DropdownMenuContent align="end">
            {!isArchived && !confirmed_by_user && (
              <DropdownMenuItem onSelect={() => act('confirm', confirmMemoryEntry)}>
                {t('setting.memory-confirm')}
              </DropdownMenuItem>
            )}
            <DropdownMenuItem
              onSelect={() =>
                isArchived ? act('restore', restoreMemoryEntry) : act('archive', archiveMemoryEntry)
              }
            >
              {t(isArchived ? 'setting.memory-restore' : 'setting.memory-archive')}
            </DropdownMenuItem>
          </DropdownMenuContent>
        </DropdownMenu>
      </div>
    </li>
  );
});
