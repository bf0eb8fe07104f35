/*
 * Draws a 14-pixel mark for a subtask's status: a coloured disc with a tick or a cross for the two
 * final states, and an empty circle for the rest.
 */
import { Check, Circle, X } from 'lucide-react';
import type { SubtaskStatus } from '#page/run-engine/chat/index.ts';

const ENDS = {
  completed: [Check, 'bg-ds-bg-success-default-default text-ds-success-on-default'],
  failed: [X, 'bg-ds-bg-error-default-default text-ds-error-on-default'],
} as const;

export function ProgressMark({ status }: { status: SubtaskStatus | undefined }) {
  // Takes undefined and each status without an entry in ENDS, and so narrows the type for the
  // lookup below.
  if (status !== 'completed' && status !== 'failed') {
    return <Circle aria-hidden size={14} className="text-ds-hairline-strong-default" />;
  }
  const [Glyph, colors] = ENDS[status];
  return (
    <span className={`flex size-3.5 items-center justify-center rounded-full ${colors}`}>
      <Glyph aria-hidden size={9} strokeWidth={4} />
    </span>
  );
}
