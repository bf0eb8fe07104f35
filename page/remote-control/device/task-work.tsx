/*
 * Shows how far a chat task has come: a spinner line, the plan's subtasks and the agents' steps.
 * workStepsOf turns the task's agent logs into rows, and isTaskAtWork tells whether the task still
 * counts as running. While it does, the plan and the latest steps are visible at once; afterwards
 * both wait behind the button that carries the number of steps. The open flag is the only state
 * kept here, and everything else is worked out anew from the task on each render.
 */
import { Check, ChevronDown, Circle, LoaderCircle, type LucideIcon, X } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import type { ChatTask, Subtask } from '#page/run-engine/chat/index.ts';
import { isTaskAtWork, type WorkStep, workStepsOf } from './work-steps.ts';

/** The steps of a running task that are shown without a tap. */
const LAST_STEPS = 3;

/** The plan and the agents' steps, which are folded up once the task has ended. */
export function TaskWork({ task }: { task: ChatTask }) {
  const { t } = useTranslation();
  const [isOpen, setIsOpen] = useState(false);
  const steps = workStepsOf(task);
  // Subtasks with blank content are dropped here, so they neither draw an empty row nor keep the
  // component from returning null below.
  const plan = task.taskRunning.filter(({ content }) => content.trim());
  const isAtWork = isTaskAtWork(task);
  // An open question hides the spinner, but the task still counts as at work, so its plan and
  // latest steps stay visible.
  const isWaiting = task.activeAsk !== '';
  // Without steps or a plan, only the spinner could be left, and it needs a task that is at work
  // and not waiting.
  if (steps.length + plan.length === 0 && (!isAtWork || isWaiting)) return null;
  // Of five steps this keeps the third to the fifth; of two it keeps both.
  const lastSteps = isAtWork ? steps.slice(-LAST_STEPS) : [];
  const shown = isOpen ? steps : lastSteps;
  return (
    <div className="flex flex-col gap-2 text-ds-text-body-large">
      <div className="flex items-center gap-2 text-ds-ink-muted-default">
        {isAtWork && !isWaiting && (
          <>
            <LoaderCircle aria-hidden className="size-icon-md animate-spin" />
            <span className="py-3">{t('chat.in-progress')}</span>
          </>
        )}
        {steps.length > 0 && (
          <button
            type="button"
            aria-expanded={isOpen}
            onClick={() => setIsOpen(!isOpen)}
            className="flex min-h-11 items-center gap-2 rounded-field"
          >
            {t('layout.remote-control-steps', { count: steps.length })}
            <ChevronDown
              aria-hidden
              className={joinClassNames(
                'size-icon-md transition-transform',
                isOpen && 'rotate-180',
              )}
            />
          </button>
        )}
      </div>
      {(isOpen || isAtWork) && plan.length > 0 && (
        <ul className="flex flex-col gap-1.5">
          {plan.map((subtask) => (
            <PlanRow key={subtask.id} subtask={subtask} />
          ))}
        </ul>
      )}
      {shown.length > 0 && (
        <ol className="flex flex-col gap-2 border-ds-hairline-default-default border-s-2 border-solid ps-3">
          {shown.map((step) => (
            <StepRow key={step.id} step={step} isOpen={isOpen} />
          ))}
        </ol>
      )}
    </div>
  );
}

/**
 * Partial, because a status without an entry is allowed: PlanRow then falls back to the plain
 * circle.
 */
const SUBTASK_ICONS: Partial<Record<NonNullable<Subtask['status']>, LucideIcon>> = {
  completed: Check,
  failed: X,
  running: LoaderCircle,
};

function PlanRow({ subtask: { content, status } }: { subtask: Subtask }) {
  const Icon = (status && SUBTASK_ICONS[status]) || Circle;
  return (
    <li className="flex items-start gap-2">
      <Icon
        aria-hidden
        className={joinClassNames(
          'mt-0.5 size-icon-md shrink-0 text-ds-ink-muted-default',
          status === 'running' && 'animate-spin',
        )}
      />
      <span dir="auto" className="min-w-0 break-words">
        {content}
      </span>
    </li>
  );
}

/**
 * The title is cut to one line even when open, while the detail is held to two lines only when
 * folded. Line breaks in the detail are kept.
 */
function StepRow({ step: { title, detail }, isOpen }: { step: WorkStep; isOpen: boolean }) {
  return (
    <li className="min-w-0">
      <p dir="auto" className="truncate font-medium">
        {title}
      </p>
      <p
        dir="auto"
        className={joinClassNames(
          'whitespace-pre-wrap break-words text-ds-ink-muted-default',
          !isOpen && 'line-clamp-2',
        )}
      >
        {detail}
      </p>
    </li>
  );
}
