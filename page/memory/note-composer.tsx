/*
 * Offers the field, kind picker and button with which a note is added to one memory scope. What is
 * typed lives in the editor's draft store and so outlasts this component, while the chosen kind is
 * local state and starts at 'fact' on each mount. Adding hands `editor.act` a name and the
 * request, and the draft is cleared only after that request has succeeded.
 */
import { Plus } from 'lucide-react';
import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useStore } from 'zustand';
import { MEMORY_ENTRY_KINDS, type MemoryKind, type MemoryScope } from '#api/memory.ts';
import { Button } from '#page/kit/components/button.tsx';
import { ChoiceField } from '#page/kit/components/choice-field.tsx';
import { Textarea } from '#page/kit/components/textarea.tsx';
import { createMemoryEntry } from './memory-api.ts';
import type { MemoryEditor } from './memory-editor.ts';
import { kindLabel } from './visible-entries.ts';

interface NoteComposerProps {
  editor: MemoryEditor;
  scope: MemoryScope;
  placeholder: string;
}

/** A field for new notes. */
export function NoteComposer({ editor, scope, placeholder }: NoteComposerProps) {
  const { t } = useTranslation();
  const text = useStore(editor.drafts.store, ({ newNote }) => newNote);
  // Not reset after adding, so several notes of one kind can be entered in a row.
  const [kind, setKind] = useState<MemoryKind>('fact');
  const field = useRef<HTMLTextAreaElement>(null);
  const button = useRef<HTMLButtonElement>(null);

  async function add(): Promise<void> {
    const content = text.trim();
    await editor.act(`add ${kind} ${content}`, async () => {
      await createMemoryEntry(scope, { content, kind });
      // A rejected request skips this, and the draft stays. The field remains editable meanwhile:
      // if 'Buy milk' was sent and the field now says 'Buy milk and eggs', the texts differ and
      // nothing is cleared.
      editor.drafts.forgetNewNote(content);
      // The button is disabled while the field is empty, and would lose the focus.
      if (document.activeElement === button.current) field.current?.focus({ preventScroll: true });
    });
  }
  return (
    <div className="flex flex-col gap-ds-8">
      <Textarea
        ref={field}
        aria-label={t('setting.memory-new')}
        placeholder={placeholder}
        value={text}
        onChange={({ target }) => editor.drafts.setNewNote(target.value)}
        className="resize-y bg-ds-neutral-subtle-default"
      />
      <div className="flex flex-wrap items-center justify-end gap-ds-8">
        <ChoiceField
          size="xs"
          variant="secondary"
          aria-label={t('setting.memory-type')}
          value={kind}
          options={MEMORY_ENTRY_KINDS.map((id) => ({ id, label: kindLabel(id, t) }))}
          onChange={setKind}
        />
        <Button ref={button} size="sm" disabled={!text.trim()} onClick={() => void add()}>
          <Plus aria-hidden />
          {t('setting.add')}
        </Button>
      </div>
    </div>
  );
}
