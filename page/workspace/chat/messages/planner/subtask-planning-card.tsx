/*
 * Turns a plan into list items and shows them in a compact card within the conversation. The items
 * come from the task's subtasks if it has some, and otherwise from the tagged text that is
 * streaming in. Before the first item can be read, the card shows the splitting header with its
 * clock instead. The item list is a component of its own and depends only on the items it is
 * given.
 */
import { LoaderCircle, Maximize2 } from 'lucide-react';
import { useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#page/kit/components/button.tsx';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { IconButton } from '#page/kit/components/icon-button.tsx';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import type { ChatStore, Subtask } from '#page/run-engine/chat/index.ts';
import { ShinyText } from '../cards/shiny-text.tsx';
import { parseTaskTags } from './plan-text.ts';
import { SplittingTasksHeader } from './splitting-tasks-header.tsx';

interface PlanItem {
  /**
   * Identifies a row across renders. A streamed row is keyed by its position, so it is updated as
   * its text grows rather than mounted again, which would restart its entrance.
   */
  key: string;
  text: string;
  isStreaming: boolean;
}

/** The subtasks of a plan, or as many as can be read while it is still being written. */
export function planItems(taskInfo: Subtask[], streamingText: string): PlanItem[] {
  // Subtasks take over from the streamed text as soon as there is one, even if it is still blank.
  // A plan of only blank lines therefore gives no items and doesn't fall back to the text.
  if (taskInfo.length > 0) {
    // Lines without content, such as one just added in the editor, are left out. The index in the
    // fallback key counts what remains: if the first of three is blank, the third gets `task-1`.
    return taskInfo
      .filter(({ content }) => content)
      .map(({ id, content }, index) => ({
        key: id || `task-${index}`,
        text: content,
        isStreaming: false,
      }));
  }
  const { tasks, isStreaming } = parseTaskTags(streamingText);
  // Only the last item can still be growing. "<task>Collect data</task> <task>Write rep" gives a
  // finished `stream-0` and a streaming `stream-1`.
  return tasks.map((text, index) => ({
    key: `stream-${index}`,
    text,
    isStreaming: isStreaming && index === tasks.length - 1,
  }));
}

interface Props {
  chatStore: ChatStore;
  taskId: string;
  summaryTask: string;
  taskInfo: Subtask[];
  streamingDecomposeText: string;
  isSplitting: boolean;
  /**
   * If false, both ways to expand are missing and a long list scrolls within the card instead.
   */
  canExpand?: boolean;
  /** Returns the focus to the button after the editor has closed. */
  hasFocus?: boolean;
  onExpand(): void;
}

/** The collapsed plan within its turn. */
export function SubtaskPlanningCard({
  chatStore,
  taskId,
  summaryTask,
  taskInfo,
  streamingDecomposeText,
  isSplitting,
  canExpand = true,
  hasFocus = false,
  onExpand,
}: Props) {
  const { t } = useTranslation();
  // The streamed text changes with each typed word, and the plan is parsed again only then or when
  // the subtasks change.
  const items = useMemo(
    () => planItems(taskInfo, streamingDecomposeText),
    [taskInfo, streamingDecomposeText],
  );
  // The agents answered without a plan.
  if (!isSplitting && items.length === 0) return null;
  const title = summaryTask || t('chat.subtasks-planning');
  // The part before the first bar is the name and the rest is a lighter summary. "Shop|Build a
  // page|Test it" gives "Shop" and "Build a page|Test it", with later bars put back. A title
  // without a bar is all name. While the task is being split, the title is shown whole.
  const [name, ...summary] = title.split('|');
  // The list is at most 200px high. If it can be expanded and has more than three items, it takes
  // that full height, fades out at the bottom and has a button over the fade. With three items or
  // fewer that button is left out, and the icon in the header remains.
  return (
    <section className="overflow-hidden rounded-card border border-ds-hairline-subtle-default bg-ds-neutral-subtle-default">
      <header className="flex min-h-11 items-center gap-2 px-4 py-2">
        <h4
          dir="auto"
          className="min-w-0 flex-1 truncate font-medium text-ds-text-base"
          title={title}
        >
          {isSplitting ? (
            <ShinyText text={title} speed={3} />
          ) : (
            <>
              {name}
              {summary.length > 0 && (
                <span className="font-normal text-ds-ink-subtle-default">
                  <span className="px-1.5 text-ds-hairline-strong-default">|</span>
                  {summary.join('|')}
                </span>
              )}
            </>
          )}
        </h4>
        {canExpand && (
          <IconButton label={t('chat.expand-plan')} autoFocus={hasFocus} onClick={onExpand}>
            <Maximize2 />
          </IconButton>
        )}
      </header>
      {isSplitting && items.length === 0 && (
        <div className="px-4 pb-3">
          <SplittingTasksHeader chatStore={chatStore} taskId={taskId} />
        </div>
      )}
      {items.length > 0 && (
        <div className="relative">
          <div
            className={joinClassNames(
              'max-h-[200px] px-4 pb-3',
              canExpand ? 'overflow-hidden' : 'overflow-y-auto',
              canExpand && items.length > 3 && 'mask-b-from-40% h-[200px]',
            )}
          >
            <PlanItemList items={items} />
          </div>
          {canExpand && items.length > 3 && (
            <div className="absolute inset-x-0 bottom-3 flex justify-center">
              <Button type="button" variant="secondary" size="sm" onClick={onExpand}>
                {t('chat.expand-subtasks')}
              </Button>
            </div>
          )}
        </div>
      )}
    </section>
  );
}

/**
 * An item that is still being written has a spinner in place of its bullet. Line breaks within a
 * subtask are kept.
 */
export function PlanItemList({ items }: { items: PlanItem[] }) {
  return (
    <ol className="flex flex-col gap-2 text-ds-text-base">
      {items.map(({ key, text, isStreaming }) => (
        <li key={key} className="chat-enter flex gap-2.5">
          {isStreaming ? (
            <IconGlyph
              icon={LoaderCircle}
              className="mt-0.5 text-ds-information-text motion-safe:animate-spin"
            />
          ) : (
            <span aria-hidden className="flex size-4 shrink-0 items-center justify-center pt-1">
              <span className="size-1.5 rounded-full bg-ds-hairline-strong-default" />
            </span>
          )}
          <span className="wrap-anywhere min-w-0 whitespace-pre-wrap">{text}</span>
        </li>
      ))}
    </ol>
  );
}
