import {
  CircleAlert,
  CircleCheck,
  CircleDashed,
  LoaderCircle,
  type LucideIcon,
} from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { FOCUS_RING_CLASS, joinClassNames } from '#page/kit/components/class-names.ts';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import type { TaskFilterState } from './subtask-states.ts';

interface Chip {
  state: TaskFilterState;
  icon?: LucideIcon;
  tone: string;
}

const CHIPS: Chip[] = [
  { state: 'all', tone: 'text-ds-ink-default-default' },
  { state: 'done', icon: CircleCheck, tone: 'text-ds-success-text' },
  { state: 'reassigned', icon: CircleAlert, tone: 'text-ds-status-reassigning-text' },
  { state: 'ongoing', icon: LoaderCircle, tone: 'text-ds-status-running-text' },
  { state: 'failed', icon: CircleAlert, tone: 'text-ds-error-text' },
  { state: 'pending', icon: CircleDashed, tone: 'text-ds-status-pending-text' },
];

interface Props {
  counts: Record<TaskFilterState, number>;
  selectedState?: TaskFilterState;
  /** Without it, the counts are only shown. */
  onStateChange?: (state: TaskFilterState) => void;
  /** Whether any subtask is in progress. */
  isRunning?: boolean;
}

/** Counts the subtasks in each state and lets the user filter by it. */
export function TaskStateFilter({
  counts,
  selectedState,
  onStateChange,
  isRunning = false,
}: Props) {
  const { t } = useTranslation();
  return (
    <div className="flex flex-wrap gap-0.5">
      {CHIPS.filter(({ state }) => counts[state] > 0).map(({ state, icon, tone }) => {
        const isSelected = state === selectedState;
        const content = (
          <>
            {icon && (
              <IconGlyph
                icon={icon}
                recipe="main-compact"
                className={joinClassNames(
                  state === 'ongoing' && isRunning && 'motion-safe:animate-spin',
                )}
              />
            )}
            {t(`chat.${state}`)}
            <span className="tabular-nums">{counts[state]}</span>
          </>
        );
        const chipClass = joinClassNames(
          'flex items-center gap-1 rounded-compact-control px-1.5 py-0.5 text-ds-text-meta',
          tone,
        );
        if (!onStateChange) {
          return (
            <span key={state} className={chipClass}>
              {content}
            </span>
          );
        }
        return (
          <button
            key={state}
            type="button"
            aria-pressed={isSelected}
            onClick={() => onStateChange(state)}
            className={joinClassNames(
              chipClass,
              'cursor-pointer',
              isSelected ? 'bg-ds-neutral-strong-default' : 'hover:bg-ds-neutral-default-hover',
              FOCUS_RING_CLASS,
            )}
          >
            {content}
          </button>
        );
      })}
    </div>
  );
}
