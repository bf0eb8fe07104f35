/*
 * Shows what happened in one subtask, from top to bottom: a question it waits for, its tool calls,
 * and its report. The area scrolls as a whole and follows new content through `useNewestInView`.
 * Each call becomes a row whose method decides, in `actionOf`, whether it is a button that opens
 * something or plain text. Notices are the exception and appear as Markdown between the calls.
 */
import { LoaderCircle } from 'lucide-react';
import { memo, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { FOCUS_RING_CLASS, joinClassNames } from '#page/kit/components/class-names.ts';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import { TooltipSimple } from '#page/kit/components/tooltip.tsx';
import { LongList } from '#page/kit/long-list.tsx';
import {
  type Subtask,
  type ToolkitEntry,
  toolActionLabel,
  toolkitLabel,
} from '#page/run-engine/chat/index.ts';
import type { ShownTask } from '#page/run-engine/control/index.ts';
import { renderToolkitIcon } from '../../agents/toolkit-icons.tsx';
import { CompactMarkdown } from '../../chat/messages/cards/compact-markdown.tsx';
import { CopyButton } from '../../chat/messages/cards/copy-button.tsx';
import { VerbatimText } from '../../chat/messages/cards/verbatim-text.tsx';
import { useNewestInView } from '../../use-newest-in-view.ts';
import { openOutside } from '../open-outside.ts';
import { showWorkspace } from '../workspaces.ts';
import { WaitingQuestion } from './waiting-question.tsx';

const ROW_HEIGHT = 52;

interface Props {
  task: ShownTask;
  subtask: Subtask;
  /**
   * Decides only whether the icon of a running call spins. A call still marked as running in a
   * task that has stopped keeps the icon, but it stands still.
   */
  isTaskRunning: boolean;
}

/** The tools that an agent used for a subtask, and their results. */
export function SubtaskDetail({ task, subtask, isTaskRunning }: Props) {
  const { t } = useTranslation();
  const { toolkits = [], report } = subtask;
  const area = useRef<HTMLDivElement>(null);
  // Scrolling is triggered by a new `subtask` object, not by its fields. An entry pushed into the
  // same object would not bring the list to its end.
  useNewestInView(area, subtask);
  return (
    <div ref={area} className="nowheel h-full overflow-y-auto overscroll-contain px-3 py-3">
      <WaitingQuestion task={task} subtask={subtask} />
      <LongList
        items={toolkits}
        textOf={({ toolkitName, message }) => `${toolkitLabel(toolkitName)} ${message}`}
        rowHeight={ROW_HEIGHT}
      >
        {(part) =>
          part.map((entry, index) => (
            <ToolkitRow
              // biome-ignore lint/suspicious/noArrayIndexKey: calls are only ever added.
              key={index}
              task={task}
              entry={entry}
              isTaskRunning={isTaskRunning}
            />
          ))
        }
      </LongList>
      {report && (
        <section className="mt-2 rounded-card bg-ds-neutral-subtle-default">
          <header className="sticky -top-3 z-10 flex items-center justify-between gap-2 rounded-t-card bg-ds-neutral-subtle-default px-3 py-1.5">
            <h4 className="font-semibold text-ds-text-base">{t('chat.completion-report')}</h4>
            <CopyButton text={report} />
          </header>
          <CompactMarkdown content={report} className="select-text px-3 pb-3" />
        </section>
      )}
    </div>
  );
}

interface RowProps {
  task: ShownTask;
  entry: ToolkitEntry;
  isTaskRunning: boolean;
}

/**
 * The memo compares the props by identity, so a new call at the end leaves the earlier rows alone
 * as long as their entries are the same objects. An entry whose status changes must be replaced to
 * be drawn again.
 */
const ToolkitRow = memo(function ToolkitRow({ task, entry, isTaskRunning }: RowProps) {
  // Draws the names anew when the language changes.
  useTranslation();
  const { toolkitName, toolkitMethods: method, message, toolkitStatus } = entry;
  // A notice has no icon, action or tooltip, so it leaves before those are worked out.
  if (toolkitName === 'notice') {
    return <CompactMarkdown content={message} className="py-1.5" />;
  }
  const action = actionOf(task, entry);
  // Only a row that leads somewhere is a button. The others stay out of the tab order and get no
  // hover colour.
  const Row = action ? 'button' : 'div';
  const row = (
    <Row
      {...(action && { type: 'button', onClick: action })}
      className={joinClassNames(
        'flex w-full flex-col gap-0.5 rounded-field px-2 py-1.5 text-start text-ds-text-base',
        action && 'cursor-pointer hover:bg-ds-neutral-default-hover',
        FOCUS_RING_CLASS,
        '-outline-offset-2',
      )}
    >
      <span className="flex items-center gap-2 font-semibold">
        {toolkitStatus === 'running' ? (
          <IconGlyph
            icon={LoaderCircle}
            className={joinClassNames(isTaskRunning && 'motion-safe:animate-spin')}
          />
        ) : (
          renderToolkitIcon(toolkitName)
        )}
        <span className="min-w-0 truncate">{toolkitLabel(toolkitName)}</span>
      </span>
      <span dir="auto" className="truncate ps-6 text-ds-ink-muted-default text-ds-text-meta">
        {toolActionLabel(toolkitName, method)} {message}
      </span>
    </Row>
  );
  // The row cuts the message off at the end of its line, so the tooltip holds the full text. An
  // empty message needs none.
  if (!message) return row;
  return (
    <TooltipSimple
      side="bottom"
      align="start"
      sideOffset={4}
      className="nowheel max-h-[200px] max-w-[296px] overflow-y-auto"
      content={<VerbatimText text={message} />}
    >
      {row}
    </TooltipSimple>
  );
});

/** What a call leads to, if anything. */
function actionOf(task: ShownTask, entry: ToolkitEntry): (() => void) | undefined {
  // The method names are matched exactly, so a call with a different spelling simply becomes a row
  // that can't be clicked.
  switch (entry.toolkitMethods) {
    case 'write to file':
      return () => showWorkspace(task, 'documentWorkSpace');
    case 'visit page':
      // Only the first line of the message is opened: a message of "a", a line break and "b"
      // yields "a". The fallback is there for the type checker, as splitting with a limit of 1
      // still gives one piece. For `scrape` the whole message is passed.
      return () => openOutside(entry.message.split('\n', 1)[0] ?? '');
    case 'scrape':
      return () => openOutside(entry.message);
    default:
      return undefined;
  }
}
