import { type CompositionEvent, type KeyboardEvent, useState } from 'react';

/**
 * Whether the key belongs to an input method. Enter then accepts a suggestion and Escape drops it, and
 * neither may reach the form. Some browsers end the composition first, and only the key code shows it.
 */
export function isCompositionKey(event: KeyboardEvent): boolean {
  return event.nativeEvent.isComposing || event.keyCode === 229;
}

interface CompositionHandlers<Field> {
  onCompositionStart?: (event: CompositionEvent<Field>) => void;
  onCompositionEnd?: (event: CompositionEvent<Field>) => void;
}

/** Hides a field's placeholder while the user composes text with an input method. */
export function useCompositionPlaceholder<Field>({
  onCompositionStart,
  onCompositionEnd,
}: CompositionHandlers<Field>) {
  const [isComposing, setIsComposing] = useState(false);
  return {
    placeholderClass: isComposing && 'placeholder:text-transparent!',
    compositionHandlers: {
      onCompositionStart(event: CompositionEvent<Field>) {
        setIsComposing(true);
        onCompositionStart?.(event);
      },
      onCompositionEnd(event: CompositionEvent<Field>) {
        setIsComposing(false);
        onCompositionEnd?.(event);
      },
    },
  };
}
