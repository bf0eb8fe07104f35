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
  const focusWanted = useRef<number>(undefined);
  // Runs after the new rows have been rendered.
  useLayoutEffect(() => {
    if (focusWanted.current === undefined) return;
    const field = list.current?.querySelectorAll('textarea').item(focusWanted.current);
    focusWanted.current = undefined;
    field?.focus();
    field?.setSelectionRange(field.value.length, field.value.length);
  });

  function handleKey(event: KeyboardEvent<HTMLTextAreaElement>, index: number) {
    if (isCompositionKey(event)) return;
    if (event.key === 'Enter' && !event.shiftKey) {
      event.preventDefault();
      focusWanted.current = taskInfo.length;
      edits.add();
    } else if (event.key === 'Backspace' && !taskInfo[index]?.content && taskInfo.length > 1) {
      event.preventDefault();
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
          <textarea
            dir="auto"
            rows={1}
            value={content}
            aria-label={`${t('chat.task-step')} ${index + 1}`}
            placeholder={
              index === taskInfo.length - 1 ? t('chat.add-subtask-placeholder') : undefined
            }
            onChange={({ target }) => edits.update(index, target.value)}
            onKeyDown={(event) => handleKey(event, index)}
            className="field-sizing-content min-w-0 flex-1 resize-none bg-transparent text-ds-ink-default-default text-ds-text-base outline-none placeholder:text-ds-ink-subtle-default"
          />
        </li>
      ))}
    </ol>
  );
}
