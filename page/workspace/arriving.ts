import { type RefObject, useEffect, useRef } from 'react';

/** For rows that fade in when they are added to what is already shown. */
export const ARRIVING_CLASS = 'transition-opacity duration-150 in-data-settled:starting:opacity-0';

/** Content that an element shows from the beginning doesn't fade in. */
export function useSettledMark<Element extends HTMLElement>(): RefObject<Element | null> {
  const element = useRef<Element>(null);
  useEffect(() => element.current?.setAttribute('data-settled', ''), []);
  return element;
}
