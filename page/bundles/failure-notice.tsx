import { type ReactNode, useEffect, useRef } from 'react';
import { Notice } from '#page/kit/components/notice.tsx';

interface FailureNoticeProps {
  text: string;
  children?: ReactNode;
}

/** Stands at the top of a long dialog, and comes into view: the button that failed may be far below. */
export function FailureNotice({ text, children }: FailureNoticeProps) {
  const element = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (text) element.current?.scrollIntoView({ block: 'center' });
  }, [text]);
  return (
    <div ref={element}>
      <Notice tone="error">
        <p>{text}</p>
        {children}
      </Notice>
    </div>
  );
}
