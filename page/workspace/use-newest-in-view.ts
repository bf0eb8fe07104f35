import { type RefObject, useEffect, useRef } from 'react';
import { useReducedMotionPreference } from '#page/kit/motion.ts';
import { isSelectingIn } from './chat/messages/list/signs-of-reading.ts';

/** Within this distance of the end, the list follows new entries. */
const AT_END_PX = 60;

/** Shows the newest entry of a list when `content` has changed, unless the user has scrolled up or selects text. */
export function useNewestInView(list: RefObject<HTMLElement | null>, content: unknown): void {
  const isAtEnd = useRef(true);
  const behavior = useReducedMotionPreference() ? 'auto' : 'smooth';
  useEffect(() => {
    const element = list.current;
    if (!element) return;
    element.scrollTop = element.scrollHeight;
    let last = element.scrollTop;
    const note = () => {
      const { scrollTop, clientHeight, scrollHeight } = element;
      const isNear = scrollTop + clientHeight >= scrollHeight - AT_END_PX;
      // On its way down the list may be far from the end that it follows. Only the user scrolls up.
      isAtEnd.current = isNear || (isAtEnd.current && scrollTop >= last);
      last = scrollTop;
    };
    element.addEventListener('scroll', note, { passive: true });
    return () => element.removeEventListener('scroll', note);
  }, [list]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the content is the reason to scroll.
  useEffect(() => {
    const element = list.current;
    if (!element || !isAtEnd.current || isSelectingIn(element)) return;
    element.scrollTo({ top: element.scrollHeight, behavior });
  }, [content]);
}
