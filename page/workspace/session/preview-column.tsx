/*
 * Renders the session preview beside the chat, with the divider that sets the chat's width. The
 * width itself belongs to `useChatWidth`: presses on the divider go to `startDrag`, arrow keys to
 * `changeBy`. The column grows and fades in when it appears and does the reverse when it leaves,
 * and a timer tells the preview when the opening is over. From the preview, the user can jump to
 * the same file in the files tab.
 */
import { motion, useIsPresent } from 'motion/react';
import { type KeyboardEvent, useEffect, useState } from 'react';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import type { PreviewFile } from '#page/foundation/tabs/preview-tabs.ts';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { KIT_EASE_OUT, readingShift, useReducedMotionPreference } from '#page/kit/motion.ts';
import { getProjectStore } from '#page/run-engine/projects/index.ts';
import { SessionPreview } from '../screens.ts';
import type { useChatWidth } from './chat-width.ts';

const PREVIEW_OPEN_DURATION_MS = 500;
/**
 * 520 ms, just past the end of the opening. The spring below states the same half second on its
 * own, so change the two together.
 */
const SETTLED_AFTER_MS = PREVIEW_OPEN_DURATION_MS + 20;
const PANEL_SPRING_TRANSITION = { type: 'spring', duration: 0.5, bounce: 0.2 } as const;
const PANEL_FADE_TRANSITION = { duration: 0.2, ease: KIT_EASE_OUT };
const KEY_STEP = 20;

interface Props extends Pick<ReturnType<typeof useChatWidth>, 'startDrag' | 'changeBy'> {
  isDragging: boolean;
  chatWidth: number;
}

export function PreviewColumn({ isDragging, chatWidth, startDrag, changeBy }: Props) {
  const isMotionReduced = useReducedMotionPreference();
  const [isSettled, setIsSettled] = useState(false);
  // While the column leaves, it gets narrower. It may also be called back before it has gone.
  const isPresent = useIsPresent();
  useEffect(() => {
    if (!isPresent) return;
    // The last argument is what the timer passes on, so this calls `setIsSettled(true)`.
    const timer = setTimeout(setIsSettled, SETTLED_AFTER_MS, true);
    // Runs as soon as the column begins to leave, too. One that is called back therefore waits the
    // full time again before it counts as settled.
    return () => {
      clearTimeout(timer);
      setIsSettled(false);
    };
  }, [isPresent]);
  // With reduced motion the column only fades, and neither its width nor its position is animated.
  const away = isMotionReduced
    ? { opacity: 0 }
    : { opacity: 0, flexGrow: 0, x: `${readingShift(3)}%` };

  function handleKey(event: KeyboardEvent<HTMLElement>): void {
    // Other keys have no entry here and keep their usual effect, such as Tab moving the focus.
    const step = { ArrowLeft: -KEY_STEP, ArrowRight: KEY_STEP }[event.key];
    if (!step) return;
    event.preventDefault();
    // Goes through `readingShift` like the pointer's movement in `startDrag`, so that keys and
    // dragging agree on the direction.
    changeBy(readingShift(step));
  }

  return (
    <motion.div
      initial={away}
      animate={{ opacity: 1, flexGrow: 1, x: 0 }}
      exit={away}
      transition={{ ...PANEL_SPRING_TRANSITION, opacity: PANEL_FADE_TRANSITION }}
      className="flex min-w-0 basis-0 overflow-hidden"
    >
      {/* biome-ignore lint/a11y/useSemanticElements: a rule can't be moved. */}
      <div
        role="separator"
        aria-orientation="vertical"
        aria-valuenow={chatWidth}
        tabIndex={0}
        data-state={isDragging ? 'drag' : 'inactive'}
        onPointerDown={startDrag}
        onKeyDown={handleKey}
        className={joinClassNames(
          'relative w-[2px] shrink-0 cursor-col-resize touch-none bg-ds-hairline-subtle-default outline-none',
          // The grab area is wider than the visible line.
          'before:absolute before:inset-y-0 before:-inset-x-1 before:z-10',
          'after:absolute after:inset-y-0 after:-inset-x-px after:bg-ds-accent-default-default after:opacity-0 after:transition-opacity hover:after:opacity-100 focus-visible:after:opacity-100 data-[state=drag]:after:opacity-100',
        )}
      />
      <div className="flex min-w-0 flex-1 flex-col">
        <SessionPreview displaySettled={isSettled && isPresent} onJumpToFiles={jumpToFiles} />
      </div>
    </motion.div>
  );
}

/** Shows a previewed file in the session's file list. */
function jumpToFiles(file?: PreviewFile | null): void {
  const { activeProjectId, getActiveChatStore } = getProjectStore();
  const chat = getActiveChatStore()?.getState();
  // Without a file or an active task nothing is selected, but the files tab still opens.
  if (file && chat?.activeTaskId) {
    const { name, path, type = '', relativePath, isRemote, artifactId } = file;
    const selectedFile = { name, path, type, relativePath, isRemote, artifactId };
    // The selection is stored in the task before the tab changes, so it is already there when the
    // files appear.
    chat.updateTask(chat.activeTaskId, { selectedFile });
  }
  const clearFilesForProjectId = activeProjectId ?? undefined;
  getPageTabStore().setActiveWorkspaceTab('files', { clearFilesForProjectId });
  getPageTabStore().closeSessionPreview();
}
