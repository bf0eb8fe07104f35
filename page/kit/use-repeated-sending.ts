import { useRef } from 'react';

const REPEATED_MS = 500;

/**
 * Tells whether a text is sent only because Enter was pressed twice, or "Send" double-clicked. That still
 * means one message, even if the text has come back with an explanation. Undefined if nothing is left to send.
 */
export function useRepeatedSending(): (text: string | undefined) => boolean {
  const last = useRef<{ text?: string; at: number }>({ at: Number.NEGATIVE_INFINITY });
  return (text) => {
    const now = performance.now();
    const isSoon = now - last.current.at < REPEATED_MS;
    if (isSoon && (text === undefined || text === last.current.text)) return true;
    last.current = { text, at: now };
    return false;
  };
}
