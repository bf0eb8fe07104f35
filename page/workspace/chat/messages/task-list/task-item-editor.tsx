/*
 * Shows one step of a plan as a text field that is read-only until the user edits it. The text
 * lives with the parent: typing goes out through `onUpdate` and comes back in `taskInfo.content`,
 * while this component keeps just the edit mode and a pending save. Leaving the field starts a
 * short timer, and both that timer and the save button end in the same `save` function.
 */
import { Check, Pencil, Plus, Trash2 } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { IconButton } from '#page/kit/components/icon-button.tsx';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import type { Subtask } from '#page/run-engine/chat/task/task-types.ts';

interface Props {
  taskInfo: Subtask;
  /**
   * Zero-based; the field's label adds one.
   */
  taskIndex: number;
  onUpdate(content: string): void;
  onSave(): void;
  onDelete(): void;
}

export function TaskItemEditor({ taskInfo, taskIndex, onUpdate, onSave, onDelete }: Props) {
  const { t } = useTranslation();
  const [isEditing, setIsEditing] = useState(false);
  const field = useRef<HTMLTextAreaElement>(null);
  // Holds the save scheduled by a blur. It is a ref because changing it needs no render.
  const saveTimer = useRef<ReturnType<typeof setTimeout>>(undefined);
  // A row that is unmounted within the 100 ms after a blur doesn't save any more.
  useEffect(() => () => clearTimeout(saveTimer.current), []);

  function edit() {
    // The field is already mounted while read-only, so it can take focus before the new state has
    // rendered.
    setIsEditing(true);
    field.current?.focus();
  }
  function save() {
    // Clicking the save button first blurs the field, which schedules a save. Clearing that timer
    // keeps `onSave` from running twice.
    clearTimeout(saveTimer.current);
    onSave();
    setIsEditing(false);
  }
  return (
    <li
      onDoubleClick={edit}
      className="group/item flex items-start gap-2 rounded-menu-row px-2 py-1.5 hover:bg-ds-neutral-default-default"
    >
      <span aria-hidden className="flex h-5 w-3 shrink-0 items-center justify-center">
        {taskInfo.id ? (
          <span className="size-1.5 rounded-full bg-ds-hairline-strong-default" />
        ) : (
          <IconGlyph icon={Plus} recipe="main-compact" />
        )}
      </span>
      <textarea
        ref={field}
        rows={1}
        readOnly={!isEditing}
        tabIndex={isEditing ? 0 : -1}
        value={taskInfo.content}
        aria-label={`${t('chat.task-step')} ${taskIndex + 1}`}
        placeholder={t('layout.add-new-task')}
        onChange={({ target }) => onUpdate(target.value)}
        // The delay lets a click on one of the buttons go first.
        onBlur={() => {
          if (isEditing) saveTimer.current = setTimeout(save, 100);
        }}
        className="field-sizing-content min-w-0 flex-1 resize-none bg-transparent text-ds-text-base outline-none"
      />
      <span
        className={joinClassNames(
          'flex shrink-0 focus-within:opacity-100 group-hover/item:opacity-100',
          !isEditing && 'opacity-0',
        )}
      >
        {isEditing ? (
          <IconButton label={t('layout.save')} onClick={save}>
            <Check />
          </IconButton>
        ) : (
          <IconButton label={t('layout.edit')} onClick={edit}>
            <Pencil />
          </IconButton>
        )}
        <IconButton tone="error" label={t('layout.delete')} onClick={onDelete}>
          <Trash2 />
        </IconButton>
      </span>
    </li>
  );
}
