import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';

/** About as much as a screen shows. */
const PART_HEIGHT = 1120;

interface Props<Item> {
  items: readonly Item[];
  /** What an item says, for use while it is out of sight. */
  textOf(item: Item): string;
  children(part: Item[]): ReactNode;
  /** About as high as most rows are, in pixels. */
  rowHeight?: number;
  /** How many items of the whole list come before these. What is shown stays in its place when they are added. */
  skippedCount?: number;
  /** New items come first. The others keep what the user is doing in them. */
  isNewestFirst?: boolean;
}

/**
 * Renders only the visible part of a list with thousands of rows. The rest is plain text that the
 * browser doesn't lay out, but which can still be searched and read aloud.
 */
export function LongList<Item>(props: Props<Item>) {
  const {
    items,
    textOf,
    children,
    rowHeight = 28,
    skippedCount = 0,
    isNewestFirst = false,
  } = props;
  const rowsInPart = Math.ceil(PART_HEIGHT / rowHeight);
  // Short lists are rendered completely, for screen readers and the Tab key.
  const isShort = items.length + skippedCount <= rowsInPart;
  // The first part has room for what comes before.
  const missing = isNewestFirst
    ? rowsInPart - 1 - ((items.length - 1) % rowsInPart)
    : skippedCount % rowsInPart;
  const count = Math.ceil((missing + items.length) / rowsInPart);
  // Also around short lists, so that nothing in them is lost when they get long.
  return Array.from({ length: count }, (_, index) => {
    const start = index * rowsInPart - missing;
    const part = items.slice(Math.max(0, start), start + rowsInPart);
    return (
      <Part
        // What is in a part stays there.
        key={isNewestFirst ? count - index : start + skippedCount}
        isWhole={isShort}
        // Users open the list at its start, or follow it at its end. The first part may be short.
        isSeenFirst={start < rowsInPart || index === count - 1}
        height={part.length * rowHeight}
        draw={() => children(part)}
        outline={() => part.map(textOf).join('\n')}
      />
    );
  });
}

interface PartProps {
  /** There is no other part. */
  isWhole: boolean;
  isSeenFirst: boolean;
  height: number;
  draw(): ReactNode;
  outline(): string;
}

function Part({ isWhole, isSeenFirst, height, draw, outline }: PartProps) {
  const element = useRef<HTMLDivElement>(null);
  const [isNear, setIsNear] = useState(
    () => isSeenFirst || !CSS.supports('content-visibility', 'auto'),
  );
  // Without other parts, the browser doesn't tell. This one may have been far down before a search.
  if (isWhole && !isNear) setIsNear(true);
  // Its text is shorter than its rows: without them, everything around it would move.
  const wasDrawn = useRef(false);
  if (isNear) wasDrawn.current = true;
  // Before the browser lays it out, and tells for the first time whether it is near.
  useLayoutEffect(() => {
    const part = element.current;
    const follow = (event: Event) => {
      const { skipped } = event as ContentVisibilityAutoStateChangeEvent;
      // Keep whatever the user has expanded or is using.
      setIsNear(!skipped || part?.querySelector('[aria-expanded=true], :focus') !== null);
    };
    part?.addEventListener('contentvisibilityautostatechange', follow);
    return () => part?.removeEventListener('contentvisibilityautostatechange', follow);
  }, []);
  return (
    <div
      ref={element}
      className={isWhole ? undefined : '[content-visibility:auto]'}
      style={{
        containIntrinsicBlockSize: `auto ${height}px`,
        minBlockSize: wasDrawn.current ? undefined : height,
      }}
    >
      {isNear ? draw() : <p className="whitespace-pre-line">{outline()}</p>}
    </div>
  );
}
