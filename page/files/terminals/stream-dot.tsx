/*
 * Draws the dot for a stream's status, which pulses while the stream is running unless the user
 * prefers reduced motion, and which screen readers skip.
 */
import { joinClassNames } from '#page/kit/components/class-names.ts';
import type { AgentTerminalStream } from './agent-streams.ts';

export function StreamDot({ status }: Pick<AgentTerminalStream, 'status'>) {
  return (
    <span
      aria-hidden
      className={joinClassNames(
        'size-2 shrink-0 rounded-full',
        status === 'running'
          ? 'bg-ds-bg-information-default-default motion-safe:animate-pulse'
          : 'bg-ds-ink-muted-default/50',
      )}
    />
  );
}
