import type { CSSProperties } from 'react';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import '../messages.css';

interface Props {
  text: string;
  disabled?: boolean;
  /** How many seconds the light takes to pass once. */
  speed?: number;
  className?: string;
}

/** Marks text about something in progress. */
export function ShinyText({ text, disabled = false, speed = 3, className }: Props) {
  return (
    <span
      className={joinClassNames('shiny-text', disabled && 'disabled', className)}
      style={{ '--shine-duration': `${speed}s` } as CSSProperties}
    >
      {text}
    </span>
  );
}
