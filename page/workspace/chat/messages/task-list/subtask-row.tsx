/*
 * Draws one subtask as a row whose icon and colours follow its status. The status goes through a
 * lookup table with a fallback, and the resulting classes are joined with the row's own layout
 * classes. OptionalButton gets the row's content along with `onOpen`, which may be missing.
 */
import {
  CircleCheck,
  CircleDashed,
  CircleX,
  LoaderCircle,
  type LucideIcon,
  TriangleAlert,
} from 'lucide-react';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import type { Subtask, SubtaskStatus } from '#page/run-engine/chat/index.ts';
import { OptionalButton } from '../cards/optional-button.tsx';

interface RowStyle {
  /**
   * Without one, the row renders no glyph at all.
   */
  icon?: LucideIcon;
  iconTone: string;
  row: string;
  /**
   * Left out where the content keeps the colour it inherits, as for running and completed
   * subtasks.
   */
  text?: string;
}

const PENDING: RowStyle = {
  icon: CircleDashed,
  iconTone: 'text-ds-status-pending-text',
  row: 'bg-ds-bg-status-pending-subtle-default/40 hover:border-ds-border-status-pending-muted-default',
  text: 'text-ds-status-pending-text',
};
const RUNNING: RowStyle = {
  icon: LoaderCircle,
  iconTone: 'text-ds-status-running-text',
  row: 'bg-ds-bg-status-running-subtle-default/60 hover:border-ds-border-status-running-muted-default',
};

/**
 * The Record type requires an entry for each SubtaskStatus, so a status added there fails type
 * checking until it gets a style here.
 */
const ROW_STYLES: Record<SubtaskStatus, RowStyle> = {
  completed: {
    icon: CircleCheck,
    iconTone: 'text-ds-success-text',
    row: 'bg-ds-bg-status-completed-subtle-default/40 hover:border-ds-border-status-completed-muted-default',
  },
  failed: {
    icon: CircleX,
    iconTone: 'text-ds-error-text',
    row: 'bg-ds-bg-status-error-subtle-default/60 hover:border-ds-border-status-error-muted-default',
    text: 'text-ds-error-text',
  },
  running: RUNNING,
  blocked: {
    icon: TriangleAlert,
    iconTone: 'text-ds-warning-text',
    row: 'bg-ds-bg-warning-subtle-default/60 hover:border-ds-border-warning-muted-default',
    text: 'text-ds-warning-text',
  },
  skipped: { ...PENDING, icon: LoaderCircle },
  waiting: PENDING,
  '': PENDING,
};

/**
 * An undefined status becomes '' and so looks pending. A status that the table doesn't know at run
 * time gets the running colours without an icon.
 */
export function subtaskStyle(status: SubtaskStatus = ''): RowStyle {
  return ROW_STYLES[status] ?? { ...RUNNING, icon: undefined };
}

interface Props {
  subtask: Subtask;
  isTaskRunning: boolean;
  /** Shows the agent that works on the subtask. */
  onOpen?: () => void;
}

export function SubtaskRow({ subtask: { status, content }, isTaskRunning, onOpen }: Props) {
  // The icon spins only if the subtask and its task are both running, so a subtask still marked
  // running in a stopped task stays still.
  const style = subtaskStyle(status);
  return (
    <OptionalButton
      onClick={onOpen}
      className={joinClassNames(
        'flex w-full gap-2.5 rounded-field border border-transparent px-3 py-2 text-start text-ds-text-base',
        style.row,
      )}
    >
      {style.icon && (
        <IconGlyph
          icon={style.icon}
          className={joinClassNames(
            'mt-0.5',
            style.iconTone,
            status === 'running' && isTaskRunning && 'motion-safe:animate-spin',
          )}
        />
      )}
      <span className={joinClassNames('wrap-anywhere min-w-0 whitespace-pre-wrap', style.text)}>
        {content}
      </span>
    </OptionalButton>
  );
}
