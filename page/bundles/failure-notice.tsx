import { type ReactNode, useEffect, useRef } from 'react';
import { Notice } from '#page/kit/components/notice.tsx';

interface FailureNoticeProps {
  text: string;
  children?: ReactNode;
}

/** Scrolls itself into view, because the button that failed may be far below in the dialog. */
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
