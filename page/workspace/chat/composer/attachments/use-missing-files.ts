import { useQuery } from '@tanstack/react-query';
import { useEffect } from 'react';
import type { ChatAttachment } from '#page/run-engine/chat/index.ts';
import { findMissing } from '#page/run-engine/control/index.ts';

/** Returns the attached files that were deleted or moved meanwhile. */
export function useMissingFiles(files: ChatAttachment[]): ChatAttachment[] {
  const hasFiles = files.length > 0;
  const { data: missing = [], refetch } = useQuery({
    queryKey: ['missing-files', files.map(({ filePath }) => filePath)],
    queryFn: () => findMissing(files),
    enabled: hasFiles,
  });
  useEffect(() => {
    if (!hasFiles) return;
    // The user may come back from the file manager.
    const lookAgain = () => void refetch();
    window.addEventListener('focus', lookAgain);
    return () => window.removeEventListener('focus', lookAgain);
  }, [hasFiles, refetch]);
  return files.filter(({ filePath }) => missing.includes(filePath));
}
