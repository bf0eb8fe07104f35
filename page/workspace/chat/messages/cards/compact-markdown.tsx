import { MarkDown } from '#page/kit/markdown/index.ts';

interface Props {
  content: string;
  className?: string;
}

/** Markdown in small print, for what agents say in passing. */
export function CompactMarkdown(props: Props) {
  return <MarkDown {...props} enableTypewriter={false} profile="compact" />;
}
