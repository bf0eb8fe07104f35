import { useCallback, useEffect, useRef, useState } from 'react';
import { PreviewLimits } from '#bridge/preview-limits.ts';
import { useHost } from '#page/foundation/host.tsx';
import { previewRootsDeclared } from '#page/foundation/preview-roots.ts';
import { reasonOf } from '#page/foundation/requests/service-response.ts';
import type { PreviewFile } from '#page/foundation/tabs/preview-tabs.ts';
import { getFileType } from '../file-kinds.ts';
import { resolveArtifactDownload } from './artifact-download.ts';
import { keepLooking, versionOf } from './file-changes.ts';
import { loadFilePreview } from './load-preview.ts';
import type { LoadedFile } from './loaded-file.ts';
import { toServedFile } from './served-file.ts';

interface ReadFile {
  file: PreviewFile;
  /** Where it was read. */
  source: PreviewFile;
  /** What it was before, so that no change made meanwhile is missed. */
  version?: string;
}

/**
 * Loads one file at a time; a newer choice ends the loading of the last one. A file is loaded again when
 * somebody has changed or deleted it.
 */
export function useFilePreview() {
  const { desktopIpc } = useHost();
  const [selectedFile, setSelectedFile] = useState<LoadedFile | null>(null);
  const [loading, setLoading] = useState(false);
  const [isShowSourceCode, setIsShowSourceCode] = useState(false);
  const inProgress = useRef<AbortController>(null);
  const shownPath = useRef<string>(undefined);
  const lastRead = useRef<ReadFile>(null);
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
      if (!isLoaded) {
        lastRead.current = null;
        return;
      }
      const read: ReadFile = { file, source: file };
      const loaded = await toServedFile(file)
        .then(resolveArtifactDownload)
        .then(async (source) => {
          await previewRootsDeclared();
          read.source = source;
          read.version = await versionOf(source, desktopIpc);
          return loadFilePreview(source, { desktopIpc, signal: load.signal });
        })
        .catch((error) => {
          if (!load.signal.aborted) console.error('Failed to load file preview:', error);
          return unreadable(file, error);
        });
      if (load.signal.aborted) return;
      inProgress.current = null;
      lastRead.current = read;
      setSelectedFile(loaded);
      setLoading(false);
    },
    [desktopIpc],
  );

  useEffect(() => {
    const read = lastRead.current;
    if (loading || !selectedFile || !read) return;
    let isShown = true;
    const stopLooking = keepLooking(async () => {
      const version = await versionOf(read.source, desktopIpc);
      // A file that is loading is checked again as soon as it is there.
      if (!isShown || inProgress.current || !version || version === read.version) return;
      void showFile({ ...read.file, size: undefined });
    });
    return () => {
      isShown = false;
      stopLooking();
    };
  }, [selectedFile, loading, desktopIpc, showFile]);

  const onToggleSourceCode = useCallback(() => setIsShowSourceCode((isShown) => !isShown), []);
  return { selectedFile, loading, isShowSourceCode, onToggleSourceCode, showFile };
}

/** Perhaps it is gone. An empty viewer would look like an empty file. */
function unreadable(file: PreviewFile, error: unknown): LoadedFile {
  const limit = PreviewLimits.defaultBytes;
  const preview = { kind: 'blocked', reason: 'metadata-unavailable', size: null, limit } as const;
  return { ...file, preview, failure: reasonOf(error, '') };
}
