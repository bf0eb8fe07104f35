import { Trash2 } from 'lucide-react';
import { type ReactNode, useRef } from 'react';
import { TooltipButton } from '#page/kit/components/icon-button.tsx';
import { useListFocus } from '#page/kit/use-list-focus.ts';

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
  const { setFocusedId } = useListFocus(list, entries, ({ id }) => id);
  return (
    <ul ref={list} className="flex flex-col gap-ds-8">
      {entries.map((entry) => (
        <li
          key={entry.id}
          data-item={entry.id}
          onFocus={() => setFocusedId(entry.id)}
          className="flex items-center gap-ds-12 rounded-field bg-ds-neutral-subtle-default px-ds-12 py-ds-8"
        >
          {entry.leading}
          <div className="min-w-0 flex-1">
            <div dir="auto" className="truncate text-ds-text-base">
              {entry.name}
            </div>
            <div className="text-ds-ink-muted-default text-ds-text-meta">{entry.detail}</div>
          </div>
          <TooltipButton
            label={entry.removeLabel}
            isBusy={entry.isBeingRemoved}
            onClick={entry.onRemove}
          >
            <Trash2 aria-hidden />
          </TooltipButton>
        </li>
      ))}
    </ul>
  );
}
