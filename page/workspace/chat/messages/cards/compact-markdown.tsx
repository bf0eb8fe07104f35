import { MarkDown, type MarkDownProps } from '#page/kit/markdown/index.ts';

export function CompactMarkdown({
  speed = 15,
  ...properties
}: Pick<MarkDownProps, 'content' | 'speed' | 'onTyping' | 'enableTypewriter' | 'className'>) {
  return <MarkDown {...properties} speed={speed} profile="compact" />;
}
