import { useEffect, useLayoutEffect, useRef, useState } from 'react';

/** Shorter steps would be invisible. */
const SHORTEST_STEP_MS = 16;

export interface TypewriterOptions {
  /** Milliseconds per character. */
  speed: number;
  isEnabled: boolean;
  /** Called each time the whole text has been typed. */
  onTyped: (() => void) | undefined;
}

/** Returns the part of the text typed so far, and goes on when the text grows. */
export function useTypewriter(
  text: string,
  { speed, isEnabled, onTyped }: TypewriterOptions,
): string {
  const [progress, setProgress] = useState({ text: '', length: 0 });
  let { length } = progress;
  if (!isEnabled) length = text.length;
  else if (progress.text !== text && !text.startsWith(progress.text)) length = 0;
  if (progress.text !== text || progress.length !== length) setProgress({ text, length });

  const isWhole = length === text.length;
  useEffect(() => {
    if (isWhole) return;
    let typedUntil = performance.now();
    // A text may grow faster than the timer fires, so growth must not restart it.
    const timer = setInterval(
      () => {
        const characters = Math.floor((performance.now() - typedUntil) / Math.max(speed, 0.01));
        if (characters < 1) return;
        typedUntil += characters * speed;
        setProgress((last) => ({
          ...last,
          length: Math.min(last.text.length, last.length + characters),
        }));
      },
      Math.max(speed, SHORTEST_STEP_MS),
    );
    return () => clearInterval(timer);
  }, [isWhole, speed]);

  const callback = useRef(onTyped);
  useLayoutEffect(() => {
    callback.current = onTyped;
  });
  const isEmpty = isEnabled && text === '';
  // biome-ignore lint/correctness/useExhaustiveDependencies: called for each text once it is complete.
  useEffect(() => {
    if (isWhole && !isEmpty) callback.current?.();
  }, [isWhole, isEmpty, text]);

  // Never split a surrogate pair, which would show as a question mark.
  return text.slice(0, /[\ud800-\udbff]/.test(text[length - 1] ?? '') ? length - 1 : length);
}
