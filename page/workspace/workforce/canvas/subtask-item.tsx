/*
 * Draws one subtask as a row that can be clicked to open it and whose text can still be selected.
 * Status, reassignment and failures decide the colours, icon and badge, with reassignment taking
 * precedence over the status. The click handler sits on the row, and a real button inside makes
 * the same action available to the keyboard. Below the text, the tool in use is named while it
 * runs.
 */
import { CornerUpRight } from 'lucide-react';
import { memo } from 'react';
import { useTranslation } from 'react-i18next';
import { Badge } from '#page/kit/components/badge.tsx';
import { FOCUS_RING_CLASS, joinClassNames } from '#page/kit/components/class-names.ts';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import { type Subtask, toolkitLabel } from '#page/run-engine/chat/index.ts';
import { renderToolkitIcon } from '../../agents/toolkit-icons.tsx';
import { ShinyText } from '../../chat/messages/cards/shiny-text.tsx';
import { subtaskStyle } from '../../chat/messages/task-list/subtask-row.tsx';
import { formatSubtaskNumber } from './subtask-number.ts';

interface Props {
  subtask: Subtask;
  isTaskRunning: boolean;
  isSelected: boolean;
  onOpen(subtask: Subtask): void;
}

/**
 * The memo helps only if `onOpen` stays the same function between renderings, which is why the
 * card wraps it in `useCallback`.
 */
export const SubtaskItem = memo(function SubtaskItem(props: Props) {
  const { subtask, isTaskRunning, isSelected, onOpen } = props;
  const { t } = useTranslation();
  // With 2 failures, a subtask that is now failed shows attempt 2, while one that is running again
  // shows attempt 3. Without failures there is no such badge.
  const { id, content, status, reAssignTo, failure_count: failures = 0 } = subtask;
  // A reassigned subtask looks blocked whatever its own status is, and gets an arrow as its icon.
  const style = subtaskStyle(reAssignTo ? 'blocked' : status);
  const icon = reAssignTo ? CornerUpRight : style.icon;
  const number = formatSubtaskNumber(id);
  const shownNumber = number && t('chat.task-number', { value: number });
  // Notices are skipped, so one that arrives during a call doesn't hide the tool. Only the latest
  // call counts, even if an earlier one is still marked as running.
  const tool = subtask.toolkits?.findLast(({ toolkitName }) => toolkitName !== 'notice');
  // It needs no click handler: its click, also one made with the keyboard, bubbles up to the row,
  // and a handler here would open the subtask twice. The label takes only the first line of the
  // content.
  const openButton = (
    <button
      type="button"
      aria-pressed={isSelected}
      aria-label={[shownNumber, content.replace(/\n.*/s, '')].filter(Boolean).join(' ')}
      className={joinClassNames(
        'cursor-pointer rounded-4',
        // Without a number to show, it lies behind the text.
        number ? 'text-ds-text-meta' : 'absolute inset-1 -z-10',
        FOCUS_RING_CLASS,
      )}
    >
      {shownNumber}
    </button>
  );
  // A click that ends a text selection doesn't open the subtask. If the browser reports no
  // selection object, the click still counts.
  return (
    // The text can be selected, which a button's can't.
    // biome-ignore lint/a11y/noStaticElementInteractions: the button in it does the same.
    // biome-ignore lint/a11y/useKeyWithClickEvents: likewise.
    <div
      onClick={() => getSelection()?.isCollapsed !== false && onOpen(subtask)}
      className={joinClassNames(
        'relative isolate mb-1 flex cursor-pointer gap-2 rounded-field border px-2.5 py-2 text-ds-text-base',
        style.row,
        style.iconTone,
        isSelected ? 'border-current' : 'border-transparent',
      )}
    >
      {!number && openButton}
      {icon && (
        <IconGlyph
          icon={icon}
          className={joinClassNames(
            'mt-0.5',
            status === 'running' && !reAssignTo && isTaskRunning && 'motion-safe:animate-spin',
          )}
        />
      )}
      <div className="flex min-w-0 flex-1 flex-col gap-1">
        <div className="flex flex-wrap items-center gap-1.5 empty:hidden">
          {number && openButton}
          {reAssignTo ? (
            <Badge variant="secondary" tone="warning" size="xs">
              {t('chat.reassigned-to', { name: reAssignTo })}
            </Badge>
          ) : (
            failures > 0 && (
              <Badge variant="secondary" tone={ATTEMPT_TONES[status ?? '']} size="xs">
                {t('chat.attempt-number', { count: status === 'failed' ? failures : failures + 1 })}
              </Badge>
            )
          )}
        </div>
        <p
          dir="auto"
          className="wrap-anywhere cursor-text select-text whitespace-pre-wrap text-ds-ink-default-default"
        >
          {content}
        </p>
        {status === 'running' && tool?.toolkitStatus === 'running' && (
          <span className="flex items-center gap-1.5 text-ds-text-meta">
            {renderToolkitIcon(tool.toolkitName)}
            <ShinyText text={toolkitLabel(tool.toolkitName)} className="max-w-[200px] truncate" />
          </span>
        )}
      </div>
    </div>
  );
});

/**
 * Any other status gives undefined, which leaves the badge without a tone of its own.
 */
const ATTEMPT_TONES: Partial<Record<string, 'error' | 'success'>> = {
  failed: 'error',
  completed: 'success',
};
