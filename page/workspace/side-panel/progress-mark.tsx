import { Check, Circle, X } from 'lucide-react';
import type { SubtaskStatus } from '#page/run-engine/chat/index.ts';

const FILLED_CLASS = 'flex size-3.5 items-center justify-center rounded-full';

export function ProgressMark({ status }: { status: SubtaskStatus | undefined }) {
  if (status === 'completed') {
    return (
      <span
        className={`${FILLED_CLASS} bg-ds-bg-success-default-default text-ds-success-on-default`}
      >
        <Check aria-hidden size={9} strokeWidth={4} />
      </span>
    );
  }
  if (status === 'failed') {
    return (
      <span className={`${FILLED_CLASS} bg-ds-bg-error-default-default text-ds-error-on-default`}>
        <X aria-hidden size={9} strokeWidth={4} />
      </span>
    );
  }
  return <Circle aria-hidden size={14} className="text-ds-hairline-strong-default" />;
}
