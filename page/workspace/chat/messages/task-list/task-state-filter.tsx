/*
 * Draws a chip with a label and count for each state that has subtasks. The chips come from a
 * fixed table and the numbers from `counts`; a click reports the state to the parent, which holds
 * the selection. Without a change handler, the chips get neither a click handler nor a pressed
 * state.
 */
import {
  CircleAlert,
  CircleCheck,
  CircleDashed,
  LoaderCircle,
  type LucideIcon,
} from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import { OptionalButton } from '../cards/optional-button.tsx';
import type { TaskFilterState } from './subtask-states.ts';

interface Chip {
  state: TaskFilterState;
  icon?: LucideIcon;
  tone: string;
}

/**
 * The chips appear in this order. Each `state` is also the last part of a `chat.` translation key,
 * so a new one needs a text there.
 */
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
  /**
   * Marks the matching chip; without it, none is highlighted.
   */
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
  // States with a count of 0 get no chip: 3 in all, 2 done and 1 failed give three chips, and an
  // empty list gives none.
  return (
    <div className="flex flex-wrap gap-0.5">
      {CHIPS.filter(({ state }) => counts[state] > 0).map(({ state, icon, tone }) => {
        // The ongoing state also includes blocked subtasks, so its icon spins only when
        // `isRunning` says that one is in progress.
        const isSelected = state === selectedState;
        return (
          <OptionalButton
            key={state}
            aria-pressed={onStateChange && isSelected}
            onClick={onStateChange && (() => onStateChange(state))}
            className={joinClassNames(
              'flex items-center gap-1 rounded-compact-control px-1.5 py-0.5 text-ds-text-meta',
              tone,
            )}
            buttonClassName={
              isSelected ? 'bg-ds-neutral-strong-default' : 'hover:bg-ds-neutral-default-hover'
            }
          >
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
          </OptionalButton>
        );
      })}
    </div>
  );
}
