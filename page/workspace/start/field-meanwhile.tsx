import { type KeyboardEvent, type RefObject, useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { isCompositionKey } from '#page/kit/components/composition.ts';
import { changeStartDraft } from '../drafts/start-draft.ts';

interface Props {
  /** Can't be used as long as this is shown. */
  composer: RefObject<HTMLElement | null>;
  text: string;
  place: string;
}

/** Takes what is typed, pasted or composed while the message is being sent. The next composer shows it. */
export function FieldMeanwhile({ composer, text, place }: Props) {
  const { t } = useTranslation();
  const field = useRef<HTMLTextAreaElement>(null);
  useEffect(() => {
    const takeKeyboard = () => {
      const { activeElement } = document;
      // Whoever has gone to another field, to a button or to the home page means that.
      const isFree = activeElement === document.body || activeElement === composer.current;
      const isReading = getSelection()?.isCollapsed === false;
      // Behind the home page it is hidden, and can't take it.
      if (isFree && !isReading) field.current?.focus({ preventScroll: true });
    };
    takeKeyboard();
    document.addEventListener('keydown', takeKeyboard);
    return () => document.removeEventListener('keydown', takeKeyboard);
  }, [composer]);

  const ignoreSending = (event: KeyboardEvent) => {
    if (event.key === 'Enter' && !event.shiftKey && !isCompositionKey(event))
      event.preventDefault();
  };
  return (
    <textarea
      ref={field}
      aria-label={t('chat.follow-up-placeholder')}
      className="sr-only"
      value={text}
      onChange={({ target }) => changeStartDraft({ typedMeanwhile: target.value }, place)}
      onKeyDown={ignoreSending}
    />
  );
}
