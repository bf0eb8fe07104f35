import type { RefObject } from 'react';

/** Has the colour of the terminal in it, in every theme. */
export function TerminalArea({ area }: { area?: RefObject<HTMLDivElement | null> }) {
  return (
    // The margin must not belong to the measured element.
    <div className="flex min-h-0 flex-1 bg-[#18181b] p-2">
      <div ref={area} className="min-h-0 min-w-0 flex-1 overflow-hidden" />
    </div>
  );
}
