/*
 * Shows a task's plan in a dialog that can be edited or minimized. While there are no subtasks
 * yet, it lists what can be read from the streamed text; from the first subtask on, editable rows
 * take its place. Changes go through the edits object that the parent passes in, so this component
 * holds no draft of its own.
 */
import { Minimize2 } from 'lucide-react';
import { useEffect, useId, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { readRequest } from '#page/foundation/trigger-context.ts';
import { isCompositionKey } from '#page/kit/components/composition.ts';
import { IconButton } from '#page/kit/components/icon-button.tsx';
import type { ChatStore, Subtask } from '#page/run-engine/chat/index.ts';
import { UserContentText } from '../cards/user-content-text.tsx';
import type { PlanEdits } from './plan-edits.ts';
import { SplittingTasksHeader } from './splitting-tasks-header.tsx';
import { SubtaskEditorRows } from './subtask-editor-rows.tsx';
import { PlanItemList, planItems } from './subtask-planning-card.tsx';

interface Props {
  chatStore: ChatStore;
  taskId: string;
  userPrompt?: string;
  taskInfo: Subtask[];
  /**
   * Only used while `taskInfo` is empty.
   */
  streamingDecomposeText: string;
  isSplitting: boolean;
  edits: PlanEdits;
  onMinimize(): void;
}

/** Covers the chat while the user edits the plan before the agents start. */
export function PlanEditorOverlay({
  chatStore,
  taskId,
  userPrompt,
  taskInfo,
  streamingDecomposeText,
  isSplitting,
  edits,
  onMinimize,
}: Props) {
  const { t } = useTranslation();
  const titleId = useId();
  // A ref, because setting it must not cause another render. It lasts as long as the component
  // stays mounted.
  const hasOfferedLine = useRef(false);
  // The length is checked first because `every` is true for an empty list. Spaces don't count as
  // content: with "a" and " " the plan isn't full.
  const isFull = taskInfo.length > 0 && taskInfo.every(({ content }) => content.trim());
  useEffect(() => {
    // The effect runs again whenever the plan becomes full anew or `edits` is another object.
    // Without the ref, each of those runs would offer one more line, even after the user had
    // emptied a row and filled it again.
    if (!isFull || hasOfferedLine.current) return;
    hasOfferedLine.current = true;
    edits.offerLine();
  }, [isFull, edits]);

  return (
    <section
      role="dialog"
      aria-modal={false}
      aria-labelledby={titleId}
      onKeyDown={(event) => {
        // Key presses bubble up from the fields inside, so Escape works while one of them has the
        // focus. During composition, the same key belongs to the input method and must not
        // minimize the plan.
        if (event.key === 'Escape' && !isCompositionKey(event)) onMinimize();
      }}
      // At 200% zoom, the title and the request would leave no room for the subtasks.
      className="flex h-full flex-col gap-3 rounded-dialog border border-ds-hairline-default-default bg-ds-neutral-subtle-default p-4 shadow-floating short:py-2 short:pe-12"
    >
      <header className="flex items-center justify-between gap-2 short:absolute short:end-2 short:top-2">
        <h3 id={titleId} className="font-semibold text-ds-text-body-large short:sr-only">
          {t('chat.subtasks-planning')}
        </h3>
        <IconButton size="sm" label={t('chat.minimize-plan')} onClick={onMinimize}>
          <Minimize2 />
        </IconButton>
      </header>
      {userPrompt && (
        <div className="short:hidden">
          <UserContentText content={readRequest(userPrompt).words} variant="compact" />
        </div>
      )}
      {isSplitting && <SplittingTasksHeader chatStore={chatStore} taskId={taskId} />}
      <div className="-mx-2 min-h-0 flex-1 overflow-y-auto">
        {taskInfo.length > 0 ? (
          <SubtaskEditorRows taskInfo={taskInfo} edits={edits} />
        ) : (
          <div className="px-2">
            <PlanItemList items={planItems([], streamingDecomposeText)} />
          </div>
        )}
      </div>
    </section>
  );
}
