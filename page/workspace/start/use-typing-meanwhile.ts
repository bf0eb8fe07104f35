import { type RefObject, useEffect } from 'react';
import { changeStartDraft, getStartDraft } from '../drafts/start-draft.ts';

/** Keeps what is typed while the message is being sent: the next composer takes it. */
export function useTypingMeanwhile(
  field: RefObject<HTMLElement | null>,
  isStarting: boolean,
  place: string,
): void {
  useEffect(() => {
    if (!isStarting) return;
    const note = (event: KeyboardEvent) => {
      const { activeElement } = document;
      // Whoever has gone to another field, to a button or to the home page means that.
      if (activeElement !== document.body && activeElement !== field.current) return;
      if (!field.current?.checkVisibility()) return;
      const { typedMeanwhile: text } = getStartDraft(place);
      const typed = withKey(text, event);
      if (typed === text) return;
      event.preventDefault();
      changeStartDraft({ typedMeanwhile: typed }, place);
    };
    document.addEventListener('keydown', note);
    return () => document.removeEventListener('keydown', note);
  }, [field, isStarting, place]);
}

function withKey(text: string, event: KeyboardEvent): string {
  const { key, ctrlKey, altKey, metaKey, shiftKey } = event;
  const isShortcut = (ctrlKey || altKey || metaKey) && !event.getModifierState('AltGraph');
  if (isShortcut) return text;
  if (key === 'Backspace') return text.slice(0, -1);
  if (key === 'Enter' && shiftKey) return `${text}\n`;
  return key.length === 1 ? text + key : text;
}
