import { useEffect, useState } from 'react';
import { useReducedMotionPreference } from '#page/kit/motion.ts';
import { nextWordChunk } from './plan-text.ts';

const SENTENCE_END = /[.!?。！？]\s*$/;

/** Reveals a growing text word by word, pausing after each sentence. */
export function useWordTypewriter(
  text: string,
  { intervalMs = 45, punctuationPauseMs = 140 } = {},
): string {
  const isMotionReduced = useReducedMotionPreference();
  const [typed, setTyped] = useState('');
  const shown = text.startsWith(typed) ? typed : '';
  useEffect(() => {
    if (isMotionReduced || shown.length >= text.length) return;
    const pause = SENTENCE_END.test(shown) ? punctuationPauseMs : intervalMs;
    const timer = setTimeout(() => setTyped(shown + nextWordChunk(text, shown.length)), pause);
    return () => clearTimeout(timer);
  }, [text, shown, isMotionReduced, intervalMs, punctuationPauseMs]);
  return isMotionReduced ? text : shown;
}
