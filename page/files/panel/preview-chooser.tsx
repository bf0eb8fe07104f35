/*
 * Offers the kinds of preview that a new tab can have, and below them the terminal streams of
 * agents. It opens nothing itself: a click passes the chosen kind or stream to the caller. The
 * kinds come from a fixed list, the streams from a hook, so only the lower part changes while the
 * chooser is open. Both are drawn with the same button.
 */
import { SquareTerminal } from 'lucide-react';
import type { ComponentProps, ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { FOCUS_RING_CLASS, joinClassNames } from '#page/kit/components/class-names.ts';
import { ShortcutTooltipContent } from '#page/kit/components/shortcut-tooltip-content.tsx';
import { TooltipSimple } from '#page/kit/components/tooltip.tsx';
import { useKeptOrder } from '#page/kit/use-kept-order.ts';
import { type AgentTerminalStream, useAgentTerminalStreams } from '../terminals/agent-streams.ts';
import { StreamDot } from '../terminals/stream-dot.tsx';
import { PREVIEW_KINDS } from './preview-kinds.ts';

interface Props {
  /**
   * The type follows from the list of kinds, so a kind added there has to be handled by the
   * callers as well.
   */
  onChoose: (type: (typeof PREVIEW_KINDS)[number]['type']) => void;
  onChooseAgentStream: (stream: AgentTerminalStream) => void;
}

/** Asks what to open in a new tab. */
export function PreviewChooser({ onChoose, onChooseAgentStream }: Props) {
  const { t } = useTranslation();
  // `toReversed` makes a copy, so the list that the hook returned isn't changed.
  const newestFirst = useAgentTerminalStreams({ trackOutput: false }).toReversed();
  const isRunning = ({ status }: AgentTerminalStream) => status === 'running';
  // Running streams come first, and each group keeps the reversed order. With a and c running and
  // b finished, a, b, c is reversed to c, b, a and then grouped as c, a, b. The id tells
  // `useKeptOrder` which stream is which after a change.
  const streams = useKeptOrder(
    [...newestFirst.filter(isRunning), ...newestFirst.filter((stream) => !isRunning(stream))],
    ({ id }) => id,
  );
  // The outer two rows share the free height equally and the first is empty, which centers the
  // kinds in the second. The third row can't grow beyond its share, so a long list of streams
  // overflows and the whole grid scrolls.
  return (
    // What stands in the middle stays there, however many commands the agents begin.
    <div className="grid min-h-0 flex-1 grid-rows-[minmax(0,1fr)_auto_minmax(0,1fr)] justify-center overflow-y-auto p-6 *:w-full *:max-w-[400px]">
      <div className="row-start-2 flex flex-col gap-2">
        <Heading>{t('layout.preview-chooser-title')}</Heading>
        {PREVIEW_KINDS.map(({ type, Icon, shortcutId }) => {
          // The text keys are built from the type. A new kind needs two texts, such as
          // `layout.preview-kind-browser` and the same key with `-desc`.
          const label = t(`layout.preview-kind-${type}`);
          return (
            <TooltipSimple
              key={type}
              side="left"
              enabled={shortcutId !== undefined}
              content={<ShortcutTooltipContent label={label} shortcutId={shortcutId} />}
            >
              <Choice
                icon={<Icon aria-hidden className="size-5" />}
                label={label}
                description={t(`layout.preview-kind-${type}-desc`)}
                onClick={() => onChoose(type)}
              />
            </TooltipSimple>
          );
        })}
      </div>
      <div className="row-start-3 flex flex-col gap-2 pt-6">
        {streams.length > 0 && <Heading>{t('layout.preview-chooser-project-title')}</Heading>}
        {streams.map((stream) => (
          <Choice
            key={stream.id}
            icon={
              <>
                <SquareTerminal aria-hidden className="size-5" />
                {isRunning(stream) && (
                  <span className="absolute -end-0.5 -top-0.5 flex">
                    <StreamDot status="running" />
                  </span>
                )}
              </>
            }
            label={stream.agentName}
            description={stream.taskLabel || t('layout.preview-chooser-stream-desc')}
            onClick={() => onChooseAgentStream(stream)}
          />
        ))}
      </div>
    </div>
  );
}

function Heading({ children }: { children: string }) {
  return (
    <h2 className="mt-4 mb-1 font-semibold text-ds-ink-default-default text-ds-text-body-large first:mt-0">
      {children}
    </h2>
  );
}

/**
 * Takes all attributes of a button, so that a wrapper such as the tooltip can add its own
 * handlers.
 */
interface ChoiceProps extends ComponentProps<'button'> {
  icon: ReactNode;
  label: string;
  description: string;
}

/**
 * The attributes are spread first, so the type and the classes set here win. A `className` passed
 * in has no effect. `type="button"` keeps a click from submitting a form around it.
 */
function Choice({ icon, label, description, ...attributes }: ChoiceProps) {
  return (
    <button
      {...attributes}
      type="button"
      className={joinClassNames(
        'flex w-full cursor-pointer items-center gap-3 rounded-card border border-ds-hairline-subtle-default border-solid bg-ds-neutral-subtle-default p-3 text-start transition-colors hover:bg-ds-neutral-default-default',
        FOCUS_RING_CLASS,
      )}
    >
      <span className="relative shrink-0 text-ds-ink-muted-default">{icon}</span>
      <span className="min-w-0">
        <span className="block truncate font-medium text-ds-ink-default-default text-ds-text-base">
          {label}
        </span>
        <span className="line-clamp-2 text-ds-ink-muted-default text-ds-text-meta">
          {description}
        </span>
      </span>
    </button>
  );
}
