import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { joinClassNames } from './class-names.ts';
import { ScrollBox } from './scroll-box.tsx';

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

/** Each line alone, but many empty ones together. */
const LINES = new RegExp(`(?:${BLANK}*\\n){4,}|[^\\n]*\\n|[^\\n]+$`, 'gu');
/** In characters. Otherwise a line that begins far to the right would leave no room for its rest. */
const DEEPEST = 20;

/**
 * The same for texts whose indents mean something. What doesn't fit on a line goes on further in than the line begins,
 * so that no part of it can look like a line of its own.
 */
export function VerbatimLines({ text }: { text: string }) {
  return text.match(LINES)?.map((line, index) => {
    const indent = line.search(/[\S\n]|$/);
    const hanging = `${Math.min(indent, DEEPEST) + 2}ch`;
    return (
      <span
        // biome-ignore lint/suspicious/noArrayIndexKey: the lines stay as they are.
        key={index}
        className="block"
        style={{ paddingLeft: hanging, textIndent: `-${hanging}` }}
      >
        <VerbatimText text={line.replace(/\n$/, '')} />
        {'\n'}
      </span>
    );
  });
}

interface VerbatimBoxProps {
  dir: 'ltr' | 'auto';
  /** Its height, its background and the size of its text. */
  className: string;
  children: ReactNode;
}

export function VerbatimBox({ className, ...box }: VerbatimBoxProps) {
  const look = 'wrap-anywhere whitespace-pre-wrap rounded-field font-mono';
  return <ScrollBox className={joinClassNames(look, className)} {...box} />;
}
