import { useCallback, useEffect, useRef, useState } from 'react';
import type { DesktopIpc } from '#bridge/contract.ts';
import { PreviewLimits } from '#bridge/preview-limits.ts';
import { useHost } from '#page/foundation/host.tsx';
import { previewRootsDeclared } from '#page/foundation/preview-roots.ts';
import { reasonOf } from '#page/foundation/requests/service-response.ts';
import type { PreviewFile } from '#page/foundation/tabs/preview-tabs.ts';
import { getFileType } from '../file-kinds.ts';
import { resolveArtifactDownload } from './artifact-download.ts';
import { isRemoteFile, loadFilePreview } from './load-preview.ts';
import type { LoadedFile } from './loaded-file.ts';
import { toServedFile } from './served-file.ts';

/** Agents may write on and on. A viewer that shows every step would only flicker. */
const LOOK_AGAIN_MS = 1000;

/**
 * Loads one file at a time; a newer choice ends the loading of the last one. A file of this computer is
 * loaded again when somebody has changed or deleted it.
 */
export function useFilePreview() {
  const { desktopIpc } = useHost();
  const [selectedFile, setSelectedFile] = useState<LoadedFile | null>(null);
  const [loading, setLoading] = useState(false);
  const [isShowSourceCode, setIsShowSourceCode] = useState(false);
  const inProgress = useRef<AbortController>(null);
  const shownPath = useRef<string>(undefined);
  useEffect(() => () => inProgress.current?.abort(), []);

  const showFile = useCallback(
    async (file: PreviewFile | null) => {
      inProgress.current?.abort();
      const load = new AbortController();
      const isLoaded = !!file && !file.isFolder && getFileType(file) !== 'zip';
      inProgress.current = isLoaded ? load : null;
      // A file that is shown again, perhaps because it has changed, stays until the new one is there.
      if (!isLoaded || file.path !== shownPath.current) {
        shownPath.current = file?.path;
        setSelectedFile(file);
        setIsShowSourceCode(false);
        setLoading(isLoaded);
      }
      if (!isLoaded) return;
      const loaded = await toServedFile(file)
        .then(resolveArtifactDownload)
        .then(async (found) => {
          await previewRootsDeclared();
          return loadFilePreview(found, { desktopIpc, signal: load.signal });
        })
        .catch(async (error) => {
          if (!load.signal.aborted) console.error('Failed to load file preview:', error);
          return unreadable(file, await modificationTime(file, desktopIpc), error);
        });
      if (load.signal.aborted) return;
      inProgress.current = null;
      setSelectedFile(loaded);
      setLoading(false);
    },
    [desktopIpc],
  );

  useEffect(() => {
    if (loading || !desktopIpc || !selectedFile || isRemoteFile(selectedFile)) return;
    let isShown = true;
    let isLooking = false;
    const showChange = async () => {
      // Its disk may be slow.
      if (isLooking) return;
      isLooking = true;
      const modifiedAt = await modificationTime(selectedFile, desktopIpc);
      isLooking = false;
      // A file that is loading is checked again as soon as it is there.
      if (!isShown || inProgress.current || modifiedAt === selectedFile.modifiedAt) return;
      void showFile(selectedFile);
    };
    const timer = setInterval(showChange, LOOK_AGAIN_MS);
    // In the background, timers may be rare.
    window.addEventListener('focus', showChange);
    return () => {
      isShown = false;
      clearInterval(timer);
      window.removeEventListener('focus', showChange);
    };
  }, [selectedFile, loading, desktopIpc, showFile]);

  const onToggleSourceCode = useCallback(() => setIsShowSourceCode((isShown) => !isShown), []);
  return { selectedFile, loading, isShowSourceCode, onToggleSourceCode, showFile };
}

/** Undefined for a file that is gone, or on another computer. */
async function modificationTime(
  file: PreviewFile,
  desktopIpc: DesktopIpc | undefined,
): Promise<number | undefined> {
  if (isRemoteFile(file)) return undefined;
  const metadata = await desktopIpc
    ?.invoke('get-preview-metadata', file.path)
    .catch(() => undefined);
  return metadata?.modifiedAt;
}

/** Perhaps it is gone. An empty viewer would look like an empty file. */
function unreadable(file: PreviewFile, modifiedAt: number | undefined, error: unknown): LoadedFile {
  const limit = PreviewLimits.defaultBytes;
  const preview = { kind: 'blocked', reason: 'metadata-unavailable', size: null, limit } as const;
  return { ...file, modifiedAt, preview, failure: reasonOf(error, '') };
}
