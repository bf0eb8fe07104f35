/*
 * Puts a title and a note around a control that looks like a text field, and ties them together by
 * ids. The frame works out the look from state and disabled, applies the parts for wrapper and
 * note itself, and calls its children as a function with the ids and ARIA attributes. The look of
 * the trigger itself is for whoever renders it, which is why the resolver and the sizes are
 * exported.
 */
import { type ReactNode, useId } from 'react';
import { joinClassNames } from './class-names.ts';
import { FIELD_BOX_CLASS, INPUT_SIZE_CLASSES } from './field-styles.ts';
import { InfoHint } from './info-hint.tsx';

type TriggerState = 'error' | 'success';
export type TriggerSize = 'xs' | 'sm' | 'default';

interface TriggerLook {
  wrapper: string;
  trigger: string;
  note: string;
}

/**
 * Disabled is checked first, so disabled together with error gives the plain, dimmed look without
 * error colours. Any string other than error or success counts as plain.
 */
export function resolveTriggerStateStyles(state?: string, disabled = false): TriggerLook {
  const plain = { wrapper: '', trigger: 'border-transparent', note: 'text-ds-ink-muted-default' };
  if (disabled) return { ...plain, wrapper: 'cursor-not-allowed opacity-50' };
  if (state === 'error') {
    return {
      wrapper: '',
      trigger: 'border-ds-border-error-default-default bg-ds-bg-error-subtle-default',
      note: 'text-ds-error-text',
    };
  }
  if (state === 'success') {
    return {
      wrapper: '',
      trigger: 'border-ds-border-success-default-default bg-ds-bg-success-subtle-default',
      note: 'text-ds-status-completed-text',
    };
  }
  return plain;
}

/**
 * Takes default and sm from the inputs, so that triggers and inputs in one row have equal heights,
 * and adds a smaller size.
 */
export const TRIGGER_SIZE_CLASSES: Record<TriggerSize, string> = {
  ...INPUT_SIZE_CLASSES,
  xs: `h-control-sm ${FIELD_BOX_CLASS}`,
};

/** Surrounds a trigger that looks like a text field. */
export interface FieldTriggerProps {
  title?: ReactNode;
  tooltip?: string;
  note?: ReactNode;
  required?: boolean;
  state?: TriggerState;
  disabled?: boolean;
}

interface Props extends FieldTriggerProps {
  className?: string;
  titleClassName: string;
  /** Renders the trigger, with the attributes that tie it to its title and note for screen readers. */
  children: (links: {
    /**
     * Not an ARIA attribute like the others, so the child has to use it itself, for example in
     * aria-labelledby.
     */
    titleId?: string;
    'aria-describedby'?: string;
    'aria-invalid'?: true;
  }) => ReactNode;
}

/**
 * An id is passed on only if its title or note is drawn, so no reference points to a missing
 * element. aria-invalid is true or undefined, never false, which leaves the attribute out when
 * there is no error.
 */
export function FieldTriggerFrame({
  title,
  tooltip,
  note,
  required = false,
  state,
  disabled = false,
  className,
  titleClassName,
  children,
}: Props) {
  // Unique for each frame; the endings title and note make two ids of it.
  const id = useId();
  const look = resolveTriggerStateStyles(state, disabled);
  return (
    <div className={joinClassNames(className, look.wrapper)}>
      {title && (
        <div
          className={joinClassNames(
            'mb-1.5 flex items-center gap-1 text-ds-ink-default-default text-ds-text-meta',
            titleClassName,
          )}
        >
          <span id={`${id}title`}>{title}</span>
          {required && <span aria-hidden>*</span>}
          {tooltip && <InfoHint text={tooltip} />}
        </div>
      )}
      {children({
        titleId: title ? `${id}title` : undefined,
        'aria-describedby': note ? `${id}note` : undefined,
        'aria-invalid': state === 'error' || undefined,
      })}
      {note && (
        <p id={`${id}note`} className={joinClassNames('mt-1 text-[12px] leading-4', look.note)}>
          {note}
        </p>
      )}
    </div>
  );
}
