/*
 * Draws one menu row, a dot and a name, on top of ChoiceRow, which gets the selection and the
 * handler. The dot's colour and the muted name follow configured alone.
 */
import { ChoiceRow } from '#page/kit/components/choice-row.tsx';
import { joinClassNames } from '#page/kit/components/class-names.ts';

interface Props {
  /**
   * Changes the looks and not the behaviour: onSelect is passed on either way, and the caller
   * decides what choosing such a row does.
   */
  configured: boolean;
  selected: boolean;
  /** Tells screen readers whether it is configured. */
  statusLabel: string;
  label: string;
  onSelect(): void;
}

/** A model, provider or server in a menu of models. */
export function ModelPickerMenuItem({ configured, selected, statusLabel, label, onSelect }: Props) {
  return (
    <ChoiceRow isSelected={selected} onSelect={onSelect}>
      <span
        role="img"
        aria-label={statusLabel}
        className={joinClassNames(
          'size-1.5 shrink-0 rounded-full',
          configured ? 'bg-ds-bg-success-default-default' : 'bg-ds-hairline-strong-default',
        )}
      />
      <span
        dir="auto"
        className={joinClassNames('truncate', !configured && 'text-ds-ink-muted-default')}
      >
        {label}
      </span>
    </ChoiceRow>
  );
}
