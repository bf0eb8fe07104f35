import './changed-lines.css';

const KINDS = { '+': 'ins', '-': 'del' } as const;

/** A change to a file, tinted as in the review: lines with a sign or a blank in front, and remarks between them. */
export function ChangedLines({ text }: { text: string }) {
  const lines = text.split('\n').map((line, index) => {
    const Kind = KINDS[line[0] as keyof typeof KINDS] ?? 'span';
    const isRemark = !/^[ +-]/.test(line);
    return (
      // biome-ignore lint/suspicious/noArrayIndexKey: the lines stay as they are.
      <Kind key={index} className={isRemark ? 'text-ds-ink-muted-default' : undefined}>
        {(isRemark ? line : line.slice(1)) || '\n'}
      </Kind>
    );
  });
  return <div className="changed-lines">{lines}</div>;
}
