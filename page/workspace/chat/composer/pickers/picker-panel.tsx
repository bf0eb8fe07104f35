/*
 * Keeps track of which picker is open and shows it in a panel above the composer. `usePicker` owns
 * that state and offers the toggles for the buttons, while `PickerPanel` edits the composer's text
 * when an item is picked. The panel stays open after a pick, so several items can be toggled in a
 * row; Escape or a press outside closes it.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { focusAtEnd } from '#page/kit/focus-at-end.ts';
import type { ComposerInputProps } from '../composer-input.tsx';
import { PICKER_TRIGGER } from '../composer-tool-button.tsx';
import { ENTERING_CLASS } from '../entrance-animation.ts';
import { ConnectorPicker } from './connector-picker.tsx';
import { toggleMention } from './mentions.ts';
import type { PickerItem } from './picker-list.tsx';
import { SkillPicker } from './skill-picker.tsx';

type PickerName = 'connector' | 'skill';

/** At most one picker is open, and none while there is no text field. */
export function usePicker(isAvailable: boolean) {
  const [open, setOpen] = useState<PickerName>();
  // Set while rendering rather than in an effect, so React starts over with the picker closed
  // before anything is painted. The test of `open` keeps this from looping.
  if (open && !isAvailable) setOpen(undefined);
  const toggle = (name: PickerName) => setOpen(open === name ? undefined : name);
  return {
    open,
    close: () => setOpen(undefined),
    toggles: {
      connectorPanelOpen: open === 'connector',
      onToggleConnectorPanel: () => toggle('connector'),
      skillPanelOpen: open === 'skill',
      onToggleSkillPanel: () => toggle('skill'),
    },
  };
}

interface Props {
  open?: PickerName;
  close(): void;
  inputProps: Pick<ComposerInputProps, 'value' | 'onChange' | 'textareaRef'>;
}

export function PickerPanel({ open, close, inputProps }: Props) {
  const { t } = useTranslation();
  const panel = useRef<HTMLDivElement>(null);
  const { value, onChange, textareaRef } = inputProps;

  // Keyboard and screen reader users continue inside the list.
  useEffect(() => panel.current?.focus({ preventScroll: true }), []);
  // As an effect event it sees the latest `close`, although the listener is added only once.
  const closeOnPressOutside = useEffectEvent(({ target }: PointerEvent) => {
    if (!(target instanceof Element) || panel.current?.contains(target)) return;
    // Presses on a picker's button are left to that button. Closing here on pointer down would let
    // the click that follows find the picker closed and open it again.
    if (!target.closest(`[${PICKER_TRIGGER}]`)) close();
  });
  useEffect(() => {
    document.addEventListener('pointerdown', closeOnPressOutside);
    return () => document.removeEventListener('pointerdown', closeOnPressOutside);
  }, []);

  function toggleItem({ token }: PickerItem) {
    onChange(toggleMention(value, token));
    // Waits for the next frame, so that the field holds the new text before the caret moves to its
    // end.
    requestAnimationFrame(() => focusAtEnd(textareaRef.current));
  }

  // Anything but 'connector' shows the skills, a missing `open` included, so it is up to the
  // caller to mount the panel only while a picker is open.
  const Picker = open === 'connector' ? ConnectorPicker : SkillPicker;
  return (
    <div
      ref={panel}
      role="dialog"
      tabIndex={-1}
      aria-label={t(
        open === 'connector' ? 'chat.input-attach-connectors' : 'chat.input-attach-skills',
      )}
      onKeyDown={(event) => {
        if (event.key !== 'Escape') return;
        // Keeps handlers further up from acting on the same Escape.
        event.stopPropagation();
        close();
        // The focus was inside the panel, so it is handed back to the text field.
        focusAtEnd(textareaRef.current);
      }}
      className={joinClassNames(
        ENTERING_CLASS,
        'absolute inset-x-0 bottom-full z-10 mb-2 rounded-popover border border-ds-hairline-subtle-default bg-ds-neutral-subtle-default shadow-popover outline-none starting:translate-y-1',
      )}
    >
      <Picker inputValue={value} onToggleItem={toggleItem} />
    </div>
  );
}
