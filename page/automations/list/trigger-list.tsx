/*
 * Shows automations as a scrolling list and puts a failure notice, loading placeholders or a
 * create button above the rows, depending on the state it is given. The caller owns the data and
 * the selection, and the rows call back with their trigger. Toggling is the exception: it goes to
 * toggleTrigger without passing through the caller.
 */
import { useRef } from 'react';
import { useTranslation } from 'react-i18next';
import type { CloudTrigger } from '#api/automations.ts';
import { AutomationIcon } from '#page/kit/automation-icon.ts';
import {
  FOCUS_RING_CLASS,
  joinClassNames,
  PADDED_SCROLL_CLASS,
} from '#page/kit/components/class-names.ts';
import { LoadFailure } from '#page/kit/components/load-failure.tsx';
import { Placeholder } from '#page/kit/components/placeholder.tsx';
import { LongList } from '#page/kit/long-list.tsx';
import { useListFocus } from '#page/kit/use-list-focus.ts';
import { toggleTrigger } from './toggle-trigger.ts';
import { TRIGGER_ROW_HEIGHT, TriggerListItem } from './trigger-list-item.tsx';

interface TriggerListProps {
  triggers: CloudTrigger[];
  /**
   * Null selects nothing: rows compare their id with ===, and a number never equals null.
   */
  selectedTriggerId: number | null;
  /**
   * Not the opposite of hasFailed. When a reload fails after an earlier success both are true, and
   * the notice stands above the old rows.
   */
  isLoaded: boolean;
  /**
   * Reaches only the retry state of the failure notice. The placeholders depend on isLoaded and
   * hasFailed, so a reload in the background doesn't bring them back.
   */
  isLoading: boolean;
  hasFailed: boolean;
  onRetry: () => void;
  /**
   * Passed on without a check for the row that is already selected, so the caller decides what a
   * second selection means.
   */
  onSelect: (trigger: CloudTrigger) => void;
  /** Called without an automation to create one. */
  onEdit: (trigger?: CloudTrigger) => void;
  onDelete: (trigger: CloudTrigger) => void;
}

export function TriggerList({
  triggers,
  selectedTriggerId,
  isLoaded,
  isLoading,
  hasFailed,
  onRetry,
  onSelect,
  onEdit,
  onDelete,
}: TriggerListProps) {
  const { t } = useTranslation();
  const area = useRef<HTMLDivElement>(null);
  // Ids are numbers, but the focus is tracked by strings. This function and the onFocus of the
  // rows must convert alike: trigger 7 is '7' in both.
  const { setFocusedId } = useListFocus(area, triggers, ({ id }) => String(id));
  return (
    <div ref={area} className={joinClassNames('@container min-w-0 flex-1', PADDED_SCROLL_CLASS)}>
      {/* Those that were loaded before stay in the list. */}
      {hasFailed && (
        <div className="pb-ds-8">
          <LoadFailure
            text={t('triggers.failed-to-load')}
            isRetrying={isLoading}
            onRetry={onRetry}
          />
        </div>
      )}
      {!isLoaded && !hasFailed && <TriggersLoading />}
      {isLoaded && triggers.length === 0 && (
        <button
          type="button"
          onClick={() => onEdit()}
          className={joinClassNames(
            'flex w-full cursor-pointer items-center gap-ds-12 rounded-card border border-ds-hairline-default-default border-dashed p-ds-16 text-start text-ds-ink-muted-default text-ds-text-base transition-colors hover:bg-ds-neutral-default-hover',
            FOCUS_RING_CLASS,
          )}
        >
          <AutomationIcon aria-hidden className="size-icon-md shrink-0" />
          {t('triggers.create-hint')}
        </button>
      )}
      <LongList
        items={triggers}
        textOf={({ name }) => name}
        rowHeight={TRIGGER_ROW_HEIGHT}
        isNewestFirst
      >
        {(part) => (
          <ul>
            {part.map((trigger) => (
              <TriggerListItem
                key={trigger.id}
                trigger={trigger}
                isSelected={trigger.id === selectedTriggerId}
                onFocus={() => setFocusedId(String(trigger.id))}
                onSelect={() => onSelect(trigger)}
                onEdit={() => onEdit(trigger)}
                onDelete={() => onDelete(trigger)}
                onToggle={() => void toggleTrigger(trigger)}
              />
            ))}
          </ul>
        )}
      </LongList>
    </div>
  );
}

/**
 * The placeholders carry no text, so the hidden line inside the status region is what a screen
 * reader can announce.
 */
function TriggersLoading() {
  const { t } = useTranslation();
  return (
    <div role="status" className="flex flex-col gap-ds-8">
      <span className="sr-only">{t('triggers.loading')}</span>
      <Placeholder className="h-[60px] rounded-card" />
      <Placeholder className="h-[60px] rounded-card" />
      <Placeholder className="h-[60px] rounded-card" />
    </div>
  );
}
