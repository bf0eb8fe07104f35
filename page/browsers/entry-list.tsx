import { Trash2 } from 'lucide-react';
import { type ReactNode, useEffect, useRef } from 'react';
import { TooltipButton } from '#page/kit/components/icon-button.tsx';

/** A question about the removed entry has faded out by then. */
const FADING_MS = 300;

interface Entry {
  id: string;
  leading?: ReactNode;
  name: string;
  detail: string;
  removeLabel: string;
  isBeingRemoved: boolean;
  onRemove: () => void;
}

export function EntryList({ entries }: { entries: Entry[] }) {
  const list = useRef<HTMLUListElement>(null);
  /** The place of the entry that the user was at. */
  const place = useRef(0);

  // The focus goes with a removed entry. Whoever works by keyboard finds it at the next one.
  // biome-ignore lint/correctness/useExhaustiveDependencies: whenever the number changes.
  useEffect(() => {
    const timer = setTimeout(() => {
      const buttons = list.current?.querySelectorAll('button') ?? [];
      if (document.activeElement !== document.body) return;
      if (place.current > 0) buttons[Math.min(place.current, buttons.length) - 1]?.focus();
    }, FADING_MS);
    return () => clearTimeout(timer);
  }, [entries.length]);

  return (
    <ul ref={list} className="flex flex-col gap-ds-8">
      {entries.map((entry, index) => (
        <li
          key={entry.id}
          className="flex items-center gap-ds-12 rounded-field bg-ds-neutral-subtle-default px-ds-12 py-ds-8"
        >
          {entry.leading}
          <div className="min-w-0 flex-1">
            <div className="truncate text-ds-text-base">
              <bdi>{entry.name}</bdi>
            </div>
            <div className="text-ds-ink-muted-default text-ds-text-meta">{entry.detail}</div>
          </div>
          <TooltipButton
            label={entry.removeLabel}
            disabled={entry.isBeingRemoved}
            onFocus={() => {
              place.current = index + 1;
            }}
            onClick={entry.onRemove}
          >
            <Trash2 aria-hidden />
          </TooltipButton>
        </li>
      ))}
    </ul>
  );
}
