import { ChevronDown } from 'lucide-react';
import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { joinClassNames } from './class-names.ts';

/** Leaves no mark on its line. */
const BLANK = '(?:(?!\\n)[\\s\\p{Default_Ignorable_Code_Point}\\u2800])';
/** The source of an expression for the rest of a line that seems empty. */
export const EMPTY_REST = `${BLANK}*(?![^\\n])`;
/** Code has shorter ones. */
const GAP = new RegExp(`(?<![^\\n])${EMPTY_REST}(?:\\n${EMPTY_REST}){3,}|${BLANK}{40,}`, 'gu');

/**
 * What the user approves, letter for letter. Only long gaps are folded, which could push the rest out
 * of sight.
 */
export function VerbatimText({ text }: { text: string }) {
  const { t } = useTranslation();
  const pieces: ReactNode[] = [];
  let end = 0;
  for (const { 0: gap, index } of text.matchAll(GAP)) {
    const lines = gap.split('\n').length;
    pieces.push(
      text.slice(end, index),
      <span key={index} className="text-ds-ink-muted-default">
        {lines > 1 ? '⋯ ' : ' ⋯ '}
        <bdi>
          {lines > 1
            ? t('chat.control-empty-lines', { count: lines })
            : t('chat.control-spaces', { count: gap.length })}
        </bdi>
        {lines > 1 ? ' ⋯' : ' ⋯ '}
      </span>,
    );
    end = index + gap.length;
  }
  return [...pieces, text.slice(end)];
}

interface VerbatimBoxProps {
  dir: 'ltr' | 'auto';
  /** Its height, its background and the size of its text. */
  className: string;
  children: ReactNode;
}

/** Shows at its lower edge whether the text goes on below. */
export function VerbatimBox({ dir, className, children }: VerbatimBoxProps) {
  const box = useRef<HTMLPreElement>(null);
  const [goesOn, setGoesOn] = useState(false);
  const look = () => {
    const { scrollHeight = 0, scrollTop = 0, clientHeight = 0 } = box.current ?? {};
    setGoesOn(scrollHeight - scrollTop - clientHeight > 1);
  };
  useLayoutEffect(look);
  // biome-ignore lint/correctness/useExhaustiveDependencies: it only reads the element.
  useEffect(() => {
    const sizes = new ResizeObserver(look);
    if (box.current) sizes.observe(box.current);
    return () => sizes.disconnect();
  }, []);
  return (
    <div className="relative min-w-0">
      <pre
        ref={box}
        dir={dir}
        onScroll={look}
        className={joinClassNames(
          'wrap-anywhere overflow-y-auto whitespace-pre-wrap rounded-field font-mono',
          className,
          goesOn && '[mask-image:linear-gradient(#000_calc(100%-40px),transparent)]',
        )}
      >
        {children}
      </pre>
      {goesOn && (
        <ChevronDown
          aria-hidden
          className="pointer-events-none absolute inset-x-0 bottom-0 mx-auto size-4"
        />
      )}
    </div>
  );
}
