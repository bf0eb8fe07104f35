/*
 * Shows one file of the session in the viewer, with its place as breadcrumbs and a way to open it
 * outside. The tab's file goes through `showFile`, and what the viewer displays is the
 * `selectedFile` that comes back, not the prop. Breadcrumbs and buttons therefore follow the file
 * that is really shown. If there is none, an empty state leads back to the file list.
 */
import { FileText } from 'lucide-react';
import { useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { pathInFolder } from '#page/foundation/file-names.ts';
import { type Host, useHost } from '#page/foundation/host.tsx';
import { holdPreviewRoot } from '#page/foundation/preview-roots.ts';
import type { FileTab, PreviewFile } from '#page/foundation/tabs/preview-tabs.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { Button } from '#page/kit/components/button.tsx';
import { toast } from '#page/kit/components/toaster.tsx';
import { openServedFile } from '../folder/download-file.ts';
import { fileTreePath } from '../folder/file-identity.ts';
import { isRemoteFile } from '../preview/load-preview.ts';
import { useFilePreview } from '../preview/use-file-preview.ts';
import { useSessionFolder } from '../session-folder.ts';
import { FileViewerPanel } from '../viewers/file-viewer-panel.tsx';
import { PaneNotice } from '../viewers/pane-notice.tsx';

interface Props {
  file: FileTab['file'];
  onJumpToFiles: (file?: PreviewFile | null) => void;
}

export default function FilePreviewTab({ file, onJumpToFiles }: Props) {
  const { t } = useTranslation();
  const host = useHost();
  const { showFile, selectedFile, ...preview } = useFilePreview();
  const folder = useSessionFolder();
  // What `holdPreviewRoot` returns is the effect's cleanup, run when the folder changes or the tab
  // is left. Without a folder nothing is held.
  useEffect(() => (folder ? holdPreviewRoot(folder) : undefined), [folder]);
  useEffect(() => {
    // An undefined folder is still being found out, so the file waits. Null goes ahead, as there
    // is none to wait for. Files that can't be viewed are passed as null, which also replaces a
    // file shown before.
    if (folder !== undefined) void showFile(isViewable(file) ? file : null);
  }, [file, folder, showFile]);
  // Opening and downloading share this handler. Without a file it is undefined.
  const open = selectedFile ? () => void openOutside(host, selectedFile) : undefined;
  return (
    <FileViewerPanel
      {...preview}
      selectedFile={selectedFile}
      breadcrumbSegments={[
        t('layout.files-tab'),
        ...(selectedFile ? placeOf(selectedFile, folder) : []),
      ]}
      onBreadcrumbSegmentClick={() => onJumpToFiles(selectedFile)}
      onOpenExternalFile={open}
      onDownloadFile={open}
      emptyState={
        <PaneNotice icon={FileText}>
          <p>{t('chat.no-file-selected')}</p>
          <Button variant="secondary" size="sm" onClick={() => onJumpToFiles(null)}>
            {t('layout.jump-to-files')}
          </Button>
        </PaneNotice>
      }
    />
  );
}

/** The file's folders and its name. Files that a task reports have only their whole path. */
function placeOf(file: PreviewFile, folder: string | null | undefined): string[] {
  const relativePath = file.relativePath || pathInFolder(folder, file.path);
  return fileTreePath({ ...file, relativePath }).split('/');
}

/**
 * A folder may be marked by its flag or by its type, so both are checked.
 */
function isViewable(file: PreviewFile | null): boolean {
  return file !== null && !file.isFolder && file.type !== 'folder' && file.type !== 'zip';
}

/** Opens the file in the computer's own application for it. */
async function openOutside({ desktopIpc }: Host, file: PreviewFile): Promise<void> {
  if (isRemoteFile(file)) {
    openServedFile(file);
    return;
  }
  // Without `desktopIpc` the whole chain is skipped and the answer is undefined, just as after a
  // failed call. Both then end in the general message below, while an answer with its own error
  // shows that one.
  const answer = await desktopIpc?.invoke('open-local-file', file.path).catch((error) => {
    console.error('Failed to open file:', error);
    return undefined;
  });
  if (!answer?.success) toast.error(answer?.error || translate('chat.failed-to-open-folder'));
}
