import { useEffect, useState } from 'react';
import { useHost } from '#page/foundation/host.tsx';
import type { LoadedFile } from '../preview/loaded-file.ts';
import { useEmbeddedFiles } from '../preview/use-embedded-files.ts';
import { prepareReport } from './prepare-report.ts';

interface PreparedReport {
  of: LoadedFile;
  html: string;
  /** How often the files that it embeds have changed. The document may still be the same. */
  changes: number;
}

/** The report as its frame shows it, prepared anew whenever a file that it embeds has changed. */
export function usePreparedReport(
  file: LoadedFile,
  { hasConsent, isShown }: { hasConsent: boolean; isShown: boolean },
): PreparedReport | null {
  const { desktopApi } = useHost();
  const { changes, follow } = useEmbeddedFiles(file.path);
  const [prepared, setPrepared] = useState<PreparedReport | null>(null);
  useEffect(() => {
    if (!isShown) return;
    let isCurrent = true;
    void prepareReport(file, { desktopApi, hasConsent, beforeReading: follow })
      .catch((error) => {
        console.error('Failed to prepare an HTML preview:', error);
        return file.content ?? '';
      })
      .then((html) => isCurrent && setPrepared({ of: file, html, changes }));
    return () => {
      isCurrent = false;
    };
  }, [file, isShown, hasConsent, desktopApi, changes, follow]);
  return prepared;
}
