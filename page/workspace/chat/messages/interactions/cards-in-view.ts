import { type RefObject, useLayoutEffect } from 'react';
import { useStore } from 'zustand';
import { createStore } from 'zustand/vanilla';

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
    const observer = new IntersectionObserver((changes) =>
      setInView(interactionId, changes.at(-1)?.isIntersecting === true),
    );
    if (card.current) observer.observe(card.current);
    return () => {
      observer.disconnect();
      setInView(interactionId, false);
    };
  }, [card, interactionId]);
}

export function useIsCardInView(interactionId: string | undefined): boolean {
  return useStore(cardsInView, (ids) => interactionId !== undefined && ids.includes(interactionId));
}
