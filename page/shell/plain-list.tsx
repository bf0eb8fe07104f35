/*
 * Renders a titled page with either a text for the empty case or a card of names.
 */
import { Card } from '#page/kit/components/card.tsx';

interface Props {
  title: string;
  emptyText: string;
  items: { id: string; name: string }[];
  onOpen?: (id: string) => void;
}

/**
 * With `onOpen`, each name is a button that passes its id on; without it the names are plain text
 * that can't be focused. The ids also serve as React keys, so they must be unique within the list.
 * An empty `items` shows `emptyText` and no card, so a caller that is still loading has to choose
 * that text accordingly.
 */
export function PlainList({ title, emptyText, items, onOpen }: Props) {
  return (
    <main className="h-full flex-1 overflow-y-auto p-8">
      <div className="mx-auto flex max-w-[640px] flex-col gap-4">
        <h1 className="font-semibold text-ds-text-page tracking-tight">{title}</h1>
        {items.length === 0 && <p className="text-ds-ink-muted-default">{emptyText}</p>}
        {items.length > 0 && (
          <Card>
            <ul className="divide-y divide-ds-hairline-subtle-default">
              {items.map(({ id, name }) => (
                <li key={id}>
                  {onOpen ? (
                    <button
                      type="button"
                      dir="auto"
                      className="w-full cursor-pointer px-4 py-3 text-start hover:bg-ds-neutral-subtle-hover"
                      onClick={() => onOpen(id)}
                    >
                      {name}
                    </button>
                  ) : (
                    <span className="block px-4 py-3">{name}</span>
                  )}
                </li>
              ))}
            </ul>
          </Card>
        )}
      </div>
    </main>
  );
}
