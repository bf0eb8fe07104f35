import { LoaderCircle } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import type { ListedTask } from '#page/run-engine/chat/index.ts';

/** Far enough ahead that users who scroll seldom see it. */
const AHEAD = '1000px 0px';

interface Props {
  tasks: ListedTask[];
  /** `isBelow` tells from which side the user comes. */
  onNear: (tasks: ListedTask[], isBelow: boolean) => void;
}

/** Stands in the chat for tasks that aren't loaded yet. */
export function OlderTasks({ tasks, onNear }: Props) {
  const { t } = useTranslation();
  const mark = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const observer = new IntersectionObserver(
      (changes) => {
        // A slow computer tells of several at once.
        const entry = changes.at(-1);
        if (!entry?.isIntersecting) return;
        const { boundingClientRect: place, rootBounds: area } = entry;
        onNear(tasks, area !== null && place.top > (area.top + area.bottom) / 2);
      },
      { root: mark.current?.closest('[data-chat-scroll-area]') ?? null, rootMargin: AHEAD },
    );
    if (mark.current) observer.observe(mark.current);
    return () => observer.disconnect();
  }, [tasks, onNear]);
  return (
    <div
      ref={mark}
      role="status"
      aria-label={t('chat.timeline-history-loading')}
      // The browser keeps the visible text in its place, and not this.
      className="flex h-12 items-center justify-center text-ds-ink-subtle-default [overflow-anchor:none]"
    >
      <LoaderCircle aria-hidden className="size-icon-md motion-safe:animate-spin" />
    </div>
  );
}
