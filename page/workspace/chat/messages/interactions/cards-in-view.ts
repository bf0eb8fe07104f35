import { type RefObject, useLayoutEffect } from 'react';
import { useStore } from 'zustand';
import { createStore } from 'zustand/vanilla';

/** Longer than the chat takes to scroll to a new card. */
const ARRIVING_MS = 400;

/** The ids of the requests whose cards the user sees. */
const cardsInView = createStore<readonly string[]>(() => []);

function setInView(interactionId: string, isInView: boolean): void {
  cardsInView.setState((ids) => {
    const others = ids.filter((id) => id !== interactionId);
    return isInView ? [...others, interactionId] : others;
  }, true);
}

/** Lets the composer know whether it has to show the question itself. */
export function useReportedView(card: RefObject<HTMLElement | null>, interactionId: string): void {
  useLayoutEffect(() => {
    // A new card comes into view, so the composer doesn't show its question for a moment.
    setInView(interactionId, true);
    const root = card.current?.closest('[data-chat-scroll-area]');
    const covered = root ? getComputedStyle(root).scrollPaddingBottom : '0px';
    const observer = new IntersectionObserver(
      (changes) => setInView(interactionId, changes.at(-1)?.isIntersecting === true),
      // What lies behind the composer isn't seen.
      { root, rootMargin: `0px 0px -${covered}` },
    );
    const timer = setTimeout(() => card.current && observer.observe(card.current), ARRIVING_MS);
    return () => {
      clearTimeout(timer);
      observer.disconnect();
      setInView(interactionId, false);
    };
  }, [card, interactionId]);
}

export function useIsCardInView(interactionId: string | undefined): boolean {
  return useStore(cardsInView, (ids) => interactionId !== undefined && ids.includes(interactionId));
}
