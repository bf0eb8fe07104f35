import { useState } from 'react';
import { keepText, readKeptText } from '#page/foundation/kept-text.ts';
import { useSkills } from '../library/skills-context.ts';

const SKILLS_NOTICE_MINIMIZED_STORAGE_KEY = 'quelix.skills.library-notice-minimized.v1';

/** What couldn't be loaded: in full at first, and only as a number once the user has dismissed it. */
export function useFailureNotice() {
  const { errors, loading, profilesLoading } = useSkills();
  const [isMinimized, setIsMinimized] = useState(wasMinimized);
  // Keeps the count while it is being tried again.
  const [lastCount, setLastCount] = useState(0);
  const isSettled = !loading && !profilesLoading;
  if (isSettled && lastCount !== errors.length) setLastCount(errors.length);

  return {
    text: isMinimized ? '' : errors.join(' '),
    count: isMinimized ? errors.length || lastCount : 0,
    dismiss() {
      setIsMinimized(true);
      keepText(SKILLS_NOTICE_MINIMIZED_STORAGE_KEY, '1');
    },
  };
}

function wasMinimized(): boolean {
  return readKeptText(SKILLS_NOTICE_MINIMIZED_STORAGE_KEY) === '1';
}
