import type { ReactNode } from 'react';
import { Notice } from '#page/kit/components/notice.tsx';

interface FailureNoticeProps {
  text: string;
  children?: ReactNode;
}

/** Stays in view, because the button that failed may be far below in the dialog. */
export function FailureNotice({ text, children }: FailureNoticeProps) {
  return (
    <div className="sticky top-0 z-1 rounded-card shadow-floating">
      <Notice tone="error">
        <p>{text}</p>
        {children}
      </Notice>
    </div>
  );
}
