/*
 * Lets the user edit a plan as a list of text fields, with Enter adding a line and Backspace
 * removing an empty one. The rows keep no text themselves: a change goes out through the edits and
 * comes back as a new list of subtasks. The row that should get the focus may not exist yet when
 * the key is handled, so the handler notes its index and an effect moves the focus after the
 * render.
 */
import { type KeyboardEvent, useLayoutEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { isCompositionKey } from '#page/kit/components/composition.ts';
import type { Subtask } from '#page/run-engine/chat/index.ts';
import type { PlanEdits } from './plan-edits.ts';

interface Props {
  taskInfo: Subtask[];
  edits: PlanEdits;
}

export function SubtaskEditorRows({ taskInfo, edits }: Props) {
  const { t } = useTranslation();
  const list = useRef<HTMLOListElement>(null);
  // Index of the row to focus after the next render, or undefined if the focus should stay where
  // it is.
  const focusWanted = useRef<number>(undefined);
  // Runs after the new rows have been rendered.
  useLayoutEffect(() => {
    // The effect has no dependency list and so runs after every render, including those caused by
    // typing. Only a key that added or removed a row leaves something to do.
    if (focusWanted.current === undefined) return;
    const field = list.current?.querySelectorAll('textarea').item(focusWanted.current);
    // Cleared at once, or the next render would pull the cursor back to this row.
    focusWanted.current = undefined;
    field?.focus();
    // Puts the cursor at the end, so that after a Backspace the user continues where the row above
    // stops.
    field?.setSelectionRange(field.value.length, field.value.length);
  });

  function handleKey(event: KeyboardEvent<HTMLTextAreaElement>, index: number) {
    // Enter can also accept a word in an input method, and that must not add a row.
    if (isCompositionKey(event)) return;
    if (event.key === 'Enter' && !event.shiftKey) {
      event.preventDefault();
      // New lines go to the end, whichever row Enter was pressed in. With three rows, 0 to 2, the
      // new one has index 3, which is the current length.
      focusWanted.current = taskInfo.length;
      edits.add();
    } else if (event.key === 'Backspace' && !taskInfo[index]?.content && taskInfo.length > 1) {
      event.preventDefault();
      // Focuses the row above. When the first row is removed, 0 - 1 is raised to 0, which is the
      // row that moves up into its place. The last remaining row can't be removed, so there is
      // always one to focus.
      focusWanted.current = Math.max(0, index - 1);
      edits.remove(index);
    }
  }

  return (
    <ol ref={list} className="flex flex-col">
      {taskInfo.map(({ id, content }, index) => (
        <li
          key={id || `row-${index}`}
          className="flex gap-2.5 rounded-menu-row px-2 py-1.5 focus-within:bg-ds-neutral-default-default"
        >
          <span
            aria-hidden
            className="mt-[7px] size-1.5 shrink-0 rounded-full bg-ds-hairline-strong-default"
          />
          <StepField
            value={content}
            label={`${t('chat.task-step')} ${index + 1}`}
            placeholder={
              index === taskInfo.length - 1 ? t('chat.add-subtask-placeholder') : undefined
            }
            onChange={(text) => edits.update(index, text)}
            onKeyDown={(event) => handleKey(event, index)}
          />
        </li>
      ))}
    </ol>
  );
}

interface StepFieldProps {
  value: string;
  label: string;
  placeholder: string | undefined;
  onChange(text: string): void;
  onKeyDown(event: KeyboardEvent<HTMLTextAreaElement>): void;
}

/** As high as its text, because the user approves all of it. An invisible copy in the same cell sees to that. */
function StepField({ value, label, placeholder, onChange, onKeyDown }: StepFieldProps) {
  return (
    <div
      data-copy={value || placeholder}
      className="after:wrap-break-word grid min-w-0 flex-1 text-ds-ink-default-default text-ds-text-base after:invisible after:col-start-1 after:row-start-1 after:whitespace-pre-wrap after:content-[attr(data-copy)_'_']"
    >
      <textarea
        dir="auto"
        rows={1}
        value={value}
        aria-label={label}
        placeholder={placeholder}
        onChange={({ target }) => onChange(target.value)}
        onKeyDown={onKeyDown}
        className="col-start-1 row-start-1 resize-none overflow-hidden bg-transparent outline-none placeholder:text-ds-ink-subtle-default"
      />
    </div>
  );
}
