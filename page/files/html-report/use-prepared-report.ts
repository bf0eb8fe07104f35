import { useEffect, useState } from 'react';
import { useHost } from '#page/foundation/host.tsx';
import { keepLooking, versionOf } from '../preview/file-changes.ts';
import type { LoadedFile } from '../preview/loaded-file.ts';
import { prepareReport } from './prepare-report.ts';

interface PreparedReport {
  of: LoadedFile;
  html: string;
  /** The versions of the files that it embeds, by their places. */
  embedded: Map<string, string | undefined>;
  /** How often these have changed. The document may still be the same. */
  changes: number;
}

/** The report as its frame shows it, prepared anew whenever a file that it embeds has changed. */
export function usePreparedReport(
  file: LoadedFile,
  { hasConsent, isShown }: { hasConsent: boolean; isShown: boolean },
): PreparedReport | null {
  const { desktopApi, desktopIpc } = useHost();
  const [prepared, setPrepared] = useState<PreparedReport | null>(null);
  const [changes, setChanges] = useState(0);

  useEffect(() => {
    if (!isShown) return;
    let isCurrent = true;
    const embedded: PreparedReport['embedded'] = new Map();
    const beforeReading = async (path: string) => {
      embedded.set(path, await versionOf({ path }, desktopIpc));
    };
    void prepareReport(file, { desktopApi, hasConsent, beforeReading })
      .catch((error) => {
        console.error('Failed to prepare an HTML preview:', error);
        return file.content ?? '';
      })
      .then((html) => isCurrent && setPrepared({ of: file, html, embedded, changes }));
    return () => {
      isCurrent = false;
    };
  }, [file, isShown, hasConsent, desktopApi, desktopIpc, changes]);

  useEffect(() => {
    if (prepared?.changes !== changes) return;
    return keepLooking(async () => {
      // One after another: a page may have hundreds, and the agents need the backend, too.
      for (const [path, known] of prepared.embedded) {
        const version = await versionOf({ path }, desktopIpc);
        if (version && version !== known) return setChanges(changes + 1);
      }
    });
  }, [prepared, changes, desktopIpc]);

  return prepared;
}
