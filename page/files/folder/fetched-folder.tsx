/*
 * Shows one file of a folder in a viewer, with the folder's tree beside it. Selecting a file, in
 * the tree or through a link in a text, makes a hook fetch its content as a blob and turn that
 * into a preview. The result may then pass through `bodyOf` before it is drawn. Failed reads and
 * failed downloads both end in the same notice with a retry button. Files are compared by identity
 * throughout, so the objects in `files` and `firstFile` should be the same ones from render to
 * render.
 */
import { Download, TriangleAlert } from 'lucide-react';
import { use, useCallback, useEffect, useId, useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { choosePreviewMode } from '#bridge/preview-limits.ts';
import type { PreviewFile } from '#page/foundation/tabs/preview-tabs.ts';
import { Button } from '#page/kit/components/button.tsx';
import { TooltipButton } from '#page/kit/components/icon-button.tsx';
import { MarkdownContext } from '#page/kit/markdown/surroundings.ts';
import { getFileType } from '../file-kinds.ts';
import { loadFilePreview } from '../preview/load-preview.ts';
import type { LoadedFile } from '../preview/loaded-file.ts';
import { toDataUrl } from '../preview/remote-file.ts';
import { FileViewerPanel } from '../viewers/file-viewer-panel.tsx';
import { PaneNotice } from '../viewers/pane-notice.tsx';
import { saveBlob } from './download-file.ts';
import { ancestorFolderPaths, withToggled } from './file-tree.ts';
import { FileTreeRail } from './file-tree-rail.tsx';

export interface FetchedFolderProps {
  name: string;
  /** At least one, each with its `relativePath`. */
  files: PreviewFile[];
  /**
   * Read at the first render only. A later change of this prop doesn't move the selection.
   */
  firstFile: PreviewFile;
  /**
   * Must keep its identity between renders, because a new function makes the shown file be fetched
   * again.
   */
  readFile: (file: PreviewFile) => Promise<Blob>;
  /** What to draw of a document's text. Its source is always shown whole. */
  bodyOf?: (file: PreviewFile, text: string) => string;
  failureText: string;
  retryText: string;
}

/** The files of a folder that the page can only ask for one by one, beside a viewer. */
export default function FetchedFolder({
  name,
  files,
  firstFile,
  readFile,
  bodyOf,
  failureText,
  retryText,
}: FetchedFolderProps) {
  const { t } = useTranslation();
  const railId = useId();
  const [selected, setSelected] = useState(firstFile);
  const { loaded, hasFailed, retry } = useFetchedFile(selected, readFile);
  const [isSource, setIsSource] = useState(false);
  const [isRailOpen, setIsRailOpen] = useState(true);
  const [closedFolders, setClosedFolders] = useState<ReadonlySet<string>>(new Set());
  // Holds the file and not just a flag, so that a failure that arrives late isn't blamed on the
  // file selected by then.
  const [failedDownload, setFailedDownload] = useState<PreviewFile | null>(null);
  const select = useCallback(
    (file: PreviewFile) => {
      // Comes before the comparison, so that choosing the same file again also takes away the
      // notice of a failed download.
      setFailedDownload(null);
      if (file === selected) return;
      setSelected(file);
      setIsSource(false);
    },
    [selected],
  );
  const links = useLinks(files, select, readFile);

  // Falls back to the untouched preview for the source view, for previews without text and while
  // nothing is loaded. The loaded object is copied, so switching to the source still finds the
  // original text.
  const shown = useMemo(() => {
    if (!loaded || isSource || loaded.content === undefined || !bodyOf) return loaded;
    return { ...loaded, content: bodyOf(selected, loaded.content) };
  }, [loaded, isSource, bodyOf, selected]);
  // Folders start open, since only the closed ones are remembered. For `a/b/c.txt` the ancestors
  // are `a` and `a/b`; with `a` closed, `a/b` stays in the set and is open again as soon as `a`
  // is.
  const expandedFolders = useMemo(
    () =>
      new Set(
        files
          .flatMap(({ relativePath = '' }) => ancestorFolderPaths(relativePath))
          .filter((path) => !closedFolders.has(path)),
      ),
    [files, closedFolders],
  );

  async function download(): Promise<void> {
    // Reads the file anew, whatever the preview holds. After the wait, `selected` still means the
    // file that was selected when the download began.
    const blob = await readFile(selected).catch(() => null);
    setFailedDownload(blob ? null : selected);
    if (blob) saveBlob(blob, selected.name);
  }
  // Either failure empties the panel, which then draws its `emptyState`.
  const isUnreadable = hasFailed || failedDownload === selected;

  return (
    <div className="flex min-h-0 min-w-0 flex-1">
      <MarkdownContext value={links}>
        <FileViewerPanel
          selectedFile={isUnreadable ? null : (shown ?? selected)}
          loading={!shown}
          isShowSourceCode={isSource}
          onToggleSourceCode={() => setIsSource(!isSource)}
          breadcrumbSegments={[name, ...(selected.relativePath ?? selected.name).split('/')]}
          onDownloadFile={() => void download()}
          headerActionsExtra={
            <TooltipButton label={t('folder.download')} onClick={() => void download()}>
              <Download aria-hidden />
            </TooltipButton>
          }
          isFileTreeOpen={isRailOpen}
          onToggleFileTree={() => setIsRailOpen(!isRailOpen)}
          fileTreeControlsId={railId}
          emptyState={
            <PaneNotice icon={TriangleAlert} role="alert">
              <p>{failureText}</p>
              <Button
                variant="secondary"
                size="sm"
                onClick={() => {
                  // Retrying reads the preview again. It doesn't repeat the download that failed.
                  setFailedDownload(null);
                  retry();
                }}
              >
                {retryText}
              </Button>
            </PaneNotice>
          }
        />
      </MarkdownContext>
      {isRailOpen && (
        <FileTreeRail
          id={railId}
          files={files}
          isListing={false}
          selectedFile={selected}
          expandedFolders={expandedFolders}
          onToggleFolder={(path) => setClosedFolders((closed) => withToggled(closed, path))}
          onSelectFile={(file) => {
            // The tree reports folders here as well. They open and close through `onToggleFolder`
            // and have nothing to preview.
            if (!file.isFolder) select(file);
          }}
        />
      )}
    </div>
  );
}

/**
 * Reads a file and builds its preview, again for each new file, reader or attempt. Until there is
 * an outcome, `loaded` is null and `hasFailed` false.
 */
function useFetchedFile(file: PreviewFile, readFile: FetchedFolderProps['readFile']) {
  const [attempt, setAttempt] = useState(0);
  // Labelled with its file, so that the outcome of the previous file is already ignored in the
  // first render after a change, before any effect has run.
  const [outcome, setOutcome] = useState<{ of: PreviewFile; loaded: LoadedFile | null }>();

  // biome-ignore lint/correctness/useExhaustiveDependencies: another attempt reads it again.
  useEffect(() => {
    const loading = new AbortController();
    let address: string | undefined;
    const read = async () => {
      const blocked = blockedFile(file);
      if (blocked) return blocked;
      const blob = await readFile(file);
      // `readFile` takes no signal and may finish after the cleanup. An object URL made then would
      // never be revoked.
      loading.signal.throwIfAborted();
      address = URL.createObjectURL(blob);
      const { size } = blob;
      const fetched = { ...file, path: address, isRemote: true, size, supportsRanges: true };
      const loaded = await loadFilePreview(fetched, { signal: loading.signal });
      // The pictures of a text are looked for by its place among the other files.
      const isText = ['md', 'markdown'].includes(getFileType(file));
      // Gives the text a path such as `/docs/a.md`, the form that `useLinks` compares with, in
      // place of the blob's address.
      return isText ? { ...loaded, path: `/${file.relativePath}`, isRemote: false } : loaded;
    };
    // Success and failure are both dropped once the effect was cleaned up, since an abort also
    // rejects and would look like a failed read.
    read().then(
      (loaded) => loading.signal.aborted || setOutcome({ of: file, loaded }),
      () => loading.signal.aborted || setOutcome({ of: file, loaded: null }),
    );
    return () => {
      loading.abort();
      // The address lives as long as this file is shown. Revoking it earlier would break a viewer
      // that still loads from it.
      if (address) URL.revokeObjectURL(address);
    };
  }, [file, readFile, attempt]);

  // Undefined means that the file is still being read, null that reading it failed.
  const current = outcome?.of === file ? outcome.loaded : undefined;
  return {
    loaded: current ?? null,
    hasFailed: current === null,
    retry() {
      // Without this, the old failure would stay on screen until the new attempt ends.
      setOutcome(undefined);
      setAttempt(attempt + 1);
    },
  };
}

/** A file that isn't worth fetching, because nothing could show it. */
function blockedFile(file: PreviewFile): LoadedFile | null {
  const { size = null, mimeType } = file;
  const type = getFileType(file) || mimeType || '';
  const choice = choosePreviewMode(type, { size, supportsRanges: true });
  if (choice.mode === 'blocked') {
    const { reason, limit } = choice;
    return { ...file, preview: { kind: 'blocked', reason, size, limit } };
  }
  // `readFile` returns whole blobs, so a text can't be fetched up to the limit alone. With a limit
  // of 1000, a file of 1500 bytes is blocked, one of 1000 is read, and so is one of unknown size.
  if (choice.mode !== 'bounded-text' || size === null || size <= choice.limit) return null;
  const { limit } = choice;
  return { ...file, preview: { kind: 'blocked', reason: 'too-large', size, limit } };
}

/** What links and pictures in a text lead to: the folder's other files. */
function useLinks(
  files: PreviewFile[],
  select: (file: PreviewFile) => void,
  readFile: FetchedFolderProps['readFile'],
) {
  const surroundings = use(MarkdownContext);
  return useMemo(() => {
    // Paths in texts start with a slash and `relativePath` doesn't, so `/img/a.png` finds
    // `img/a.png`.
    const find = (path: string) => files.find(({ relativePath }) => `/${relativePath}` === path);
    return {
      ...surroundings,
      // A link to something outside the folder does nothing, whereas a picture that isn't found
      // rejects.
      openFile(path: string) {
        const file = find(path);
        if (file) select(file);
      },
      async readImage(path: string) {
        const file = find(path);
        if (!file) throw new Error(`There is no file ${path}`);
        return toDataUrl(await readFile(file));
      },
    };
  }, [surroundings, files, select, readFile]);
}
