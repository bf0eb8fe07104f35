import { EMPTY_REST, VerbatimText } from '#page/kit/components/verbatim-text.tsx';
import './changed-lines.css';

/** Each line alone, but many empty ones together. */
const LINES = new RegExp(
  `(?<![^\\n])(?:([ +-])${EMPTY_REST}(?:\\n\\1${EMPTY_REST}){3,}|[^\\n]*)`,
  'gu',
);
const KINDS = { '+': 'ins', '-': 'del' } as const;

/** A change to a file, tinted as in the review: lines with a sign or a blank in front, and remarks between them. */
export function ChangedLines({ text }: { text: string }) {
  const lines = text.match(LINES)?.map((line, index) => {
    const Kind = KINDS[line[0] as keyof typeof KINDS] ?? 'span';
    const isRemark = !/^[ +-]/.test(line);
    return (
      // biome-ignore lint/suspicious/noArrayIndexKey: the lines stay as they are.
      <Kind key={index} className={isRemark ? 'text-ds-ink-muted-default' : undefined}>
        {isRemark ? line : <VerbatimText text={line.replace(/(?<![^\n])[ +-]/g, '') || '\n'} />}
      </Kind>
    );
  });
  return <div className="changed-lines">{lines}</div>;
}
