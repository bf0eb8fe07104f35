import type { CSSProperties, ReactNode } from 'react';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import '../messages.css';

interface Props {
  text: ReactNode;
  /** How many seconds the light takes to pass once. */
  speed?: number;
  className?: string;
}

/** Marks text about something in progress. */
export function ShinyText({ text, speed = 3, className }: Props) {
  return (
    <span
      className={joinClassNames('shiny-text', className)}
      style={{ '--shine-duration': `${speed}s` } as CSSProperties}
    >
      {text}
    </span>
  );
}
