/*
 * Reveals a text that may still be growing. Each chunk it shows causes a render, and that render
 * schedules the timer for the next chunk, until everything is shown.
 */
import { useEffect, useState } from 'react';
import { useReducedMotionPreference } from '#page/kit/motion.ts';
import { nextWordChunk } from './plan-text.ts';

const WORD_MS = 45;
const SENTENCE_MS = 140;
const SENTENCE_END = /[.!?。！？]\s*$/;

/** Reveals a growing text word by word, pausing after each sentence. */
export function useWordTypewriter(text: string): string {
  const isMotionReduced = useReducedMotionPreference();
  const [typed, setTyped] = useState('');
  // A text that no longer starts with what was typed is a different one, so typing begins again
  // from nothing.
  const shown = text.startsWith(typed) ? typed : '';
  useEffect(() => {
    if (isMotionReduced || shown.length >= text.length) return;
    // After "Read it. " the next word waits 140 ms, after "Read " only 45 ms.
    const pause = SENTENCE_END.test(shown) ? SENTENCE_MS : WORD_MS;
    const timer = setTimeout(() => setTyped(shown + nextWordChunk(text, shown.length)), pause);
    return () => clearTimeout(timer);
  }, [text, shown, isMotionReduced]);
  return isMotionReduced ? text : shown;
}
