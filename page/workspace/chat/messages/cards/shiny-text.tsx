import type { CSSProperties } from 'react';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import '../messages.css';

interface Props {
  text: string;
  disabled?: boolean;
  /** Seconds in which the light passes once. */
  speed?: number;
  className?: string;
}

/** For whatever is at work. */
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
