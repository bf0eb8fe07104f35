import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from './button.tsx';
import { joinClassNames, mergeStyleVars } from './class-names.ts';
import { type FieldState, fieldNoteToneClass, INPUT_STYLE_VARS } from './field-styles.ts';
import { InfoHint } from './info-hint.tsx';

/** The title and notes around a text field. */
export interface FieldBlockProps {
  title?: ReactNode;
  /** Explains the field behind an icon beside the title. */
  tooltip?: string;
  /** Under the field; web addresses in it become links. */
  note?: string;
  required?: boolean;
  state?: FieldState;
}

interface Props extends FieldBlockProps {
  fieldId: string;
  noteId: string;
  optional?: boolean;
  className?: string;
  noteClassName?: string;
  children: ReactNode;
}

export function FieldBlock({
  fieldId,
  noteId,
  title,
  tooltip,
  note,
  required,
  optional,
  state,
  className,
  noteClassName,
  children,
}: Props) {
  const { t } = useTranslation();
  return (
    <div
      className={joinClassNames('w-full min-w-0', className)}
      style={mergeStyleVars(INPUT_STYLE_VARS)}
    >
      {title && (
        <div className="mb-1.5 flex items-center gap-1 font-bold text-ds-ink-default-default text-ds-text-meta">
          <label htmlFor={fieldId}>{title}</label>
          {required && <span aria-hidden>*</span>}
          {optional && (
            <span className="rounded-4 bg-ds-neutral-muted-disabled px-1.5 py-0.5 font-normal text-[12px] text-ds-ink-muted-default leading-none">
              {t('layout.optional-parenthetical')}
            </span>
          )}
          {tooltip && <InfoHint text={tooltip} />}
        </div>
      )}
      {children}
      {note && (
        <p
          id={noteId}
          className={joinClassNames(
            'mt-1.5 w-full text-ds-text-meta!',
            fieldNoteToneClass(state),
            noteClassName,
          )}
        >
          <LinkedText text={note} />
        </p>
      )}
    </div>
  );
}

/** The icons and buttons inside a text field. */
export interface FieldIconProps {
  leadingIcon?: ReactNode;
  /** An icon button at the end of the field, such as the one that shows a password. */
  backIcon?: ReactNode;
  backIconAriaLabel?: string;
  onBackIconClick?: () => void;
  trailingButton?: ReactNode;
}

interface FieldButtonsProps extends Omit<FieldIconProps, 'leadingIcon'> {
  disabled?: boolean;
  className?: string;
}

export function FieldButtons({
  backIcon,
  backIconAriaLabel,
  onBackIconClick,
  trailingButton,
  disabled,
  className,
}: FieldButtonsProps) {
  if (!backIcon && !trailingButton) return null;
  return (
    <span className={joinClassNames('-me-1 flex shrink-0 items-center gap-1', className)}>
      {trailingButton}
      {backIcon && (
        <Button
          type="button"
          variant="ghost"
          size="xs"
          buttonContent="icon-only"
          buttonRadius="full"
          tabIndex={-1}
          aria-label={backIconAriaLabel}
          disabled={disabled}
          onClick={onBackIconClick}
        >
          {backIcon}
        </Button>
      )}
    </span>
  );
}

function LinkedText({ text }: { text: string }) {
  // The group in the pattern keeps the addresses in the list, at odd indexes.
  return text.split(/(https?:\/\/\S+)/i).map((part, index) =>
    index % 2 === 0 ? (
      part
    ) : (
      <a
        // biome-ignore lint/suspicious/noArrayIndexKey: the same address may stand in a note twice.
        key={index}
        href={part}
        target="_blank"
        rel="noopener noreferrer"
        className="text-ds-status-splitting-text underline transition-opacity duration-200 hover:opacity-70"
      >
        {part}
      </a>
    ),
  );
}
