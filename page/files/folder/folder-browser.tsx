import { use, useCallback, useEffect, useId, useMemo, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { lastPathSegment } from '#page/foundation/file-names.ts';
import { holdPreviewRoot } from '#page/foundation/preview-roots.ts';
import { type PreviewFile, previewFileAt } from '#page/foundation/tabs/preview-tabs.ts';
import { MarkdownContext } from '#page/kit/markdown/surroundings.ts';
import { getProjectStore, useActiveChat } from '#page/run-engine/projects/index.ts';
import { useFilePreview } from '../preview/use-file-preview.ts';
import { useWorkFolder } from '../session-folder.ts';
import { FileViewerPanel } from '../viewers/file-viewer-panel.tsx';
import { fileTreePath, findMatchingFile } from './file-identity.ts';
import { ancestorFolderPaths, withToggled } from './file-tree.ts';
import { FileTreeRail, PlaceholderLines } from './file-tree-rail.tsx';
import { useFileActions } from './use-file-actions.tsx';
import { type FolderPlace, useFolderPlace } from './use-folder-place.ts';
import { useListing } from './use-listing.ts';

/** The files of a Space, or else of the active session, beside a viewer. */
export default function Folder({ spaceId }: { spaceId?: string }) {
  const place = useFolderPlace(spaceId);
  // Another folder starts with fresh state.
  const key = place.space?.rootPath ? place.spaceId : (place.projectId ?? place.taskId);
  return <Browser key={key} place={place} />;
}

function Browser({ place }: { place: FolderPlace }) {
  const { t } = useTranslation();
  const railId = useId();
  const { files, isListing, hasFailed, retry } = useListing(place);
  const folderPath = useWorkFolder(place.space?.rootPath, place.projectId) ?? null;
  // Previews may then read the files in it.
  useEffect(() => (folderPath ? holdPreviewRoot(folderPath) : undefined), [folderPath]);
  const { showFile, selectedFile, ...viewer } = useFilePreview();
  const [isRailOpen, setIsRailOpen] = useState(true);
  const [expandedFolders, setExpandedFolders] = useState<ReadonlySet<string>>(new Set());
  // Folders that stand for sessions exist in the tree only.
  const isGrouped = place.targets.some(({ folderName }) => folderName !== undefined);
  const actions = useFileActions(selectedFile, isGrouped ? null : folderPath);

  const toggleFolder = useCallback((path: string) => {
    setExpandedFolders((expanded) => withToggled(expanded, path));
  }, []);

  const { taskId } = place;
  const select = useCallback(
    (file: PreviewFile) => {
      void showFile(file);
      if (!file.isFolder && taskId) rememberInTask(taskId, file);
    },
    [showFile, taskId],
  );

  // The task remembers which file was open, and the chat asks for files in this way.
  const wanted = useActiveChat((chat) => chat?.tasks[taskId ?? '']?.selectedFile ?? null);
  const followed = useRef<typeof wanted>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: what the user selects is already shown.
  useEffect(() => {
    const file = wanted && wanted !== followed.current && files && findMatchingFile(files, wanted);
    if (!file) return;
    followed.current = wanted;
    if (file.path === selectedFile?.path) return;
    setIsRailOpen(true);
    setExpandedFolders(
      (expanded) => new Set([...expanded, ...ancestorFolderPaths(fileTreePath(file))]),
    );
    void showFile(file);
  }, [files, wanted, showFile]);

  const isGone = !!selectedFile?.failure;
  // The list would go on showing it.
  useEffect(() => {
    if (isGone) retry();
  }, [isGone, retry]);

  const surroundings = use(MarkdownContext);
  const links = useMemo(() => {
    const openFile = (path: string) => {
      const file =
        files?.find((one) => [one.path, `/${one.relativePath}`].includes(path)) ??
        previewFileAt(path);
      select(file);
    };
    return { ...surroundings, openFile };
  }, [surroundings, files, select]);

  const isWaiting = isListing && !hasFailed && !files;
  return (
    <div className="flex min-h-0 min-w-0 flex-1">
      <MarkdownContext value={links}>
        <FileViewerPanel
          {...viewer}
          {...actions}
          selectedFile={selectedFile}
          breadcrumbSegments={
            selectedFile
              ? [
                  rootName(place, folderPath) ??
                    t(isGrouped ? 'folder.file-path-remote-root' : 'chat.agent-folder'),
                  ...fileTreePath(selectedFile).split('/'),
                ]
              : []
          }
          isFileTreeOpen={isRailOpen}
          onToggleFileTree={() => setIsRailOpen(!isRailOpen)}
          fileTreeControlsId={railId}
          emptyState={
            isWaiting ? (
              <div className="p-6">
                <PlaceholderLines count={4} label={t('folder.loading-files')} />
              </div>
            ) : undefined
          }
        />
      </MarkdownContext>
      {isRailOpen && (
        <FileTreeRail
          id={railId}
          files={files}
          isListing={isListing}
          selectedFile={selectedFile}
          expandedFolders={expandedFolders}
          onRetry={hasFailed ? retry : undefined}
          onToggleFolder={toggleFolder}
          onSelectFile={select}
        />
      )}
    </div>
  );
}

/** Folders that the application made have names for itself only. */
function rootName({ space }: FolderPlace, folderPath: string | null): string | undefined {
  return space?.sourceType === 'folder' && folderPath ? lastPathSegment(folderPath) : undefined;
}

function rememberInTask(taskId: string, file: PreviewFile): void {
  const { type = '', ...rest } = file;
  const selectedFile = { ...rest, type, assetRef: undefined };
  getProjectStore().getActiveChatStore()?.getState().updateTask(taskId, { selectedFile });
}
