import { type PointerEvent, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { readingShift } from '#page/kit/motion.ts';

export const SESSION_CHAT_MIN_WIDTH = 360;
const SESSION_CHAT_MAX_WIDTH = 680;
export const PREVIEW_MIN_WIDTH = 320;
const CHAT_WIDTH_VARIABLE = '--session-chat-width';
export const SESSION_SIDE_PANEL_ID = 'session-side-panel';
/** For the whole page, since the pointer leaves the divider. */
const DRAG_CLASSES = ['cursor-col-resize', 'select-none'];

/** The widest the chat can be while the preview stays usable. */
export function maxChatWidth(rowWidth: number, sidePanelWidth: number): number {
  return clampChatWidth(rowWidth - sidePanelWidth - PREVIEW_MIN_WIDTH, SESSION_CHAT_MAX_WIDTH);
}

function clampChatWidth(width: number, limit: number): number {
  return Math.max(SESSION_CHAT_MIN_WIDTH, Math.min(width, limit));
}

/** The width of the chat next to the preview, which the user sets by dragging the divider. */
export function useChatWidth(isPreviewOpen: boolean) {
  const row = useRef<HTMLDivElement>(null);
  const endDrag = useRef<(() => void) | null>(null);
  const [chatWidth, setChatWidth] = useState(SESSION_CHAT_MIN_WIDTH);
  const [isDragging, setIsDragging] = useState(false);

  useLayoutEffect(() => {
    row.current?.style.setProperty(CHAT_WIDTH_VARIABLE, `${chatWidth}px`);
  }, [chatWidth]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the divider goes with the preview.
  useEffect(() => () => endDrag.current?.(), [isPreviewOpen]);

  function findLimit(): number {
    const sidePanel = document.getElementById(SESSION_SIDE_PANEL_ID);
    return maxChatWidth(row.current?.clientWidth ?? 0, sidePanel?.clientWidth ?? 0);
  }

  function startDrag({ button, pointerId, clientX, currentTarget }: PointerEvent<HTMLElement>) {
    const element = row.current;
    if (button !== 0 || !element) return;
    endDrag.current?.();
    const limit = findLimit();
    document.body.classList.add(...DRAG_CLASSES);
    const listening = new AbortController();
    const { signal } = listening;
    let width = chatWidth;
    const end = () => {
      endDrag.current = null;
      listening.abort();
      document.body.classList.remove(...DRAG_CLASSES);
      setIsDragging(false);
      setChatWidth(width);
    };
    const follow = (event: globalThis.PointerEvent) => {
      if (event.pointerId !== pointerId) return;
      // The button was released outside the window.
      if (event.buttons === 0) return end();
      width = clampChatWidth(chatWidth + readingShift(event.clientX - clientX), limit);
      // React re-renders once at the end. Browsers tell of movements once in each frame.
      element.style.setProperty(CHAT_WIDTH_VARIABLE, `${width}px`);
    };

    currentTarget.setPointerCapture(pointerId);
    // The divider also loses it when the button is released.
    currentTarget.addEventListener('lostpointercapture', end, { signal });
    currentTarget.addEventListener('pointermove', follow, { signal });
    window.addEventListener('blur', end, { signal });
    document.addEventListener('visibilitychange', end, { signal });
    endDrag.current = end;
    setIsDragging(true);
  }

  return {
    row,
    chatWidth,
    isDragging,
    startDrag,
    changeBy: (step: number) => setChatWidth(clampChatWidth(chatWidth + step, findLimit())),
  };
}
