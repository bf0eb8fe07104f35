import { useId, useRef, useState } from 'react';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { useNewestInView } from '../../../use-newest-in-view.ts';
import { ExpandButton } from '../cards/expand-button.tsx';

/** The notes that agents took while thinking. While collapsed, it follows the newest one. */
export function ThinkingNotesCard({ notes }: { notes: string[] }) {
  const listId = useId();
  const [isExpanded, setIsExpanded] = useState(false);
  const list = useRef<HTMLUListElement>(null);
  // Once it is collapsed again, the newest one is out of view.
  useNewestInView(list, isExpanded || notes.length);

  return (
    <section className="relative rounded-card border border-ds-hairline-subtle-default p-3 pe-10">
      <ul
        ref={list}
        id={listId}
        className={joinClassNames(
          'flex flex-col gap-1.5 text-ds-ink-muted-default text-ds-text-base',
          !isExpanded && 'max-h-[200px] overflow-y-auto',
          !isExpanded && notes.length > 6 && 'mask-t-from-40%',
        )}
      >
        {notes.map((note, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: notes are only ever added.
          <li key={index} className="flex gap-2">
            <span
              aria-hidden
              className="mt-2 size-1 shrink-0 rounded-full bg-ds-ink-subtle-default"
            />
            <span dir="auto" className="wrap-anywhere min-w-0 whitespace-pre-wrap">
              {note}
            </span>
          </li>
        ))}
      </ul>
      <ExpandButton
        isExpanded={isExpanded}
        onToggle={() => setIsExpanded(!isExpanded)}
        controls={listId}
        className="absolute end-2 top-2"
      />
    </section>
  );
}
