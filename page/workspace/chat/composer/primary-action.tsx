import { ArrowUp, Pause, Play } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { Button } from '#page/kit/components/button.tsx';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { getEnterKeyLabel } from '#page/kit/components/shortcut-keys.ts';
import { ShortcutTooltipContent } from '#page/kit/components/shortcut-tooltip-content.tsx';
import { TooltipSimple } from '#page/kit/components/tooltip.tsx';
import { detectPlatform } from '#page/kit/platform.ts';

export type TaskControlState = 'idle' | 'running' | 'paused';
type ComposerPrimaryAction = 'send' | 'pause' | 'resume' | 'idle';

const LABELS = {
  send: 'chat.send-now',
  idle: 'chat.send-now',
  pause: 'chat.pause',
  resume: 'layout.continue',
} as const;

interface Props {
  hasContent: boolean;
  taskControlState: TaskControlState;
  isBusy: boolean;
  /** Undefined while the composer accepts nothing. */
  onSend: (() => void) | undefined;
  onPause: (() => void) | undefined;
  onResume: (() => void) | undefined;
}

/** The composer's round button. It sends rather than pauses once there is something to send. */
export function PrimaryActionButton({
  hasContent,
  taskControlState,
  isBusy,
  onSend,
  onPause,
  onResume,
}: Props) {
  const { t } = useTranslation();
  const action = hasContent ? 'send' : ACTION_OF_STATE[taskControlState];
  const act = { send: onSend, pause: onPause, resume: onResume, idle: undefined }[action];
  const label = t(LABELS[action]);
  const shortcutLabel = action === 'send' ? getEnterKeyLabel(detectPlatform()) : undefined;
  return (
    <TooltipSimple
      variant="instant"
      compact
      content={<ShortcutTooltipContent label={label} shortcutLabel={shortcutLabel} />}
    >
      <Button
        size="sm"
        buttonContent="icon-only"
        buttonRadius="full"
        tone={action === 'send' || action === 'resume' ? 'success' : 'default'}
        data-composer-primary-action={action}
        aria-label={label}
        aria-busy={isBusy || undefined}
        // Not truly disabled while busy, or it would lose the keyboard that pressed it.
        aria-disabled={isBusy || undefined}
        disabled={!act}
        onClick={isBusy ? undefined : act}
      >
        <Glyphs action={action} />
      </Button>
    </TooltipSimple>
  );
}

const ACTION_OF_STATE: Record<TaskControlState, ComposerPrimaryAction> = {
  idle: 'idle',
  running: 'pause',
  paused: 'resume',
};

const GLYPHS = [
  { Glyph: ArrowUp, shownFor: ['send', 'idle'] },
  { Glyph: Pause, shownFor: ['pause'] },
  { Glyph: Play, shownFor: ['resume'] },
];

/** The icons are stacked, so that one can turn into another. */
function Glyphs({ action }: { action: ComposerPrimaryAction }) {
  return (
    <span aria-hidden className="relative size-icon-md">
      {GLYPHS.map(({ Glyph, shownFor }, index) => (
        <Glyph
          // biome-ignore lint/suspicious/noArrayIndexKey: the list is fixed.
          key={index}
          className={joinClassNames(
            'absolute inset-0 size-icon-md transition-[rotate,opacity] duration-160 ease-[cubic-bezier(0.77,0,0.175,1)] motion-reduce:transition-none',
            !shownFor.includes(action) && '-rotate-90 opacity-0',
            action === 'idle' && 'rotate-90 rtl:-rotate-90',
          )}
        />
      ))}
    </span>
  );
}
