import { type ReactNode, useEffect, useRef, useState } from 'react';

const ROWS_IN_PART = 40;
const ROW_HEIGHT = 28;

interface Props<Item> {
  items: Item[];
  /** What the item says, for as long as nobody is near it. */
  textOf(item: Item): string;
  children(part: Item[]): ReactNode;
}

/**
 * Thousands of rows, of which only those near the screen are drawn. The others are plain text, which can
 * be searched for and read aloud, and which the browser skips.
 */
export function LongList<Item>({ items, textOf, children }: Props<Item>) {
  const count = Math.ceil(items.length / ROWS_IN_PART);
  return Array.from({ length: count }, (_, index) => {
    const part = items.slice(index * ROWS_IN_PART, (index + 1) * ROWS_IN_PART);
    return (
      <Part
        // biome-ignore lint/suspicious/noArrayIndexKey: what is in a part stays there.
        key={index}
        // Whoever opens the list looks at its beginning, and whoever follows it at its end.
        isSeenFirst={index === 0 || index === count - 1}
        rowCount={part.length}
        draw={() => children(part)}
        outline={() => part.map(textOf).join('\n')}
      />
    );
  });
}

interface PartProps {
  isSeenFirst: boolean;
  rowCount: number;
  draw(): ReactNode;
  outline(): string;
}

function Part({ isSeenFirst, rowCount, draw, outline }: PartProps) {
  const element = useRef<HTMLDivElement>(null);
  const [isNear, setIsNear] = useState(
    () => isSeenFirst || !CSS.supports('content-visibility', 'auto'),
  );
  useEffect(() => {
    const part = element.current;
    const follow = (event: Event) => {
      const { skipped } = event as ContentVisibilityAutoStateChangeEvent;
      // What the user has unfolded stays so.
      setIsNear(!skipped || part?.querySelector('[aria-expanded=true]') !== null);
    };
    part?.addEventListener('contentvisibilityautostatechange', follow);
    return () => part?.removeEventListener('contentvisibilityautostatechange', follow);
  }, []);
  return (
    <div
      ref={element}
      className="[content-visibility:auto]"
      style={{ containIntrinsicBlockSize: `auto ${rowCount * ROW_HEIGHT}px` }}
    >
      {isNear ? draw() : <p className="whitespace-pre-line">{outline()}</p>}
    </div>
  );
}
