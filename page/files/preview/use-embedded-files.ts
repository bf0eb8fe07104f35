import { useCallback, useEffect, useRef, useState } from 'react';
import { useHost } from '#page/foundation/host.tsx';
import { previewFileAt } from '#page/foundation/tabs/preview-tabs.ts';
import { keepLooking, versionOf } from './file-changes.ts';
import { toServedFile } from './served-file.ts';

/** Notices when a file changes that the document at this path embeds. */
export function useEmbeddedFiles(documentPath: string) {
  const { desktopIpc } = useHost();
  const [changes, setChanges] = useState(0);
  /** By path or address. */
  const versions = useRef(new Map<string, string | undefined>());

  const findVersion = useCallback(
    async (path: string) => versionOf(await toServedFile(previewFileAt(path)), desktopIpc),
    [desktopIpc],
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: another document embeds other files.
  useEffect(() => {
    const stopLooking = keepLooking(async () => {
      // One after another: a page may have hundreds, and the agents need the backend, too.
      for (const [path, known] of versions.current) {
        const version = await findVersion(path);
        if (!version || version === known) continue;
        versions.current.clear();
        return setChanges((count) => count + 1);
      }
    });
    return () => {
      stopLooking();
      versions.current.clear();
    };
  }, [documentPath, findVersion]);

  return {
    /** How often any of them have changed. They are to be read again then. */
    changes,
    /** To be called before an embedded file is read. */
    follow: useCallback(
      async (path: string) => {
        versions.current.set(path, await findVersion(path));
      },
      [findVersion],
    ),
  };
}
