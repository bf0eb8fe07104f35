/*
 * Frames one file: a header, and below it the state of the selection or the file's content. The
 * header is left out only when there is neither a file nor a file tree to toggle.
 */
import { FileIcon, Folder, LoaderCircle } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { FileContent } from './file-content.tsx';
import { PaneNotice } from './pane-notice.tsx';
import { PanelHeader } from './panel-header.tsx';
import type { FileViewerPanelProps } from './panel-props.ts';

/** Shows one file. The caller loads it with `loadFilePreview`. */
export function FileViewerPanel(panel: FileViewerPanelProps) {
  return (
    <section className="flex min-h-0 min-w-0 flex-1 flex-col overflow-hidden bg-ds-neutral-subtle-default">
      {(panel.selectedFile || panel.onToggleFileTree) && <PanelHeader {...panel} />}
      <Body {...panel} />
    </section>
  );
}

function Body(panel: FileViewerPanelProps) {
  const { t } = useTranslation();
  const { selectedFile: file, loading, emptyState, openInActions = [] } = panel;
  // The checks run from the least known to the most: no file, still loading, a folder, then
  // content. `FileContent` thus never gets a folder or a file that is being loaded.
  if (!file) {
    return (
      emptyState ?? (
        <PaneNotice icon={FileIcon}>{t('chat.select-a-file-to-view-its-contents')}</PaneNotice>
      )
    );
  }
  if (loading) {
    return (
      <PaneNotice icon={LoaderCircle} isSpinning role="status">
        {t('chat.loading')}
      </PaneNotice>
    );
  }
  if (file.isFolder || file.type === 'folder') {
    return (
      <PaneNotice icon={Folder} title={file.name}>
        {t(
          openInActions.length > 0
            ? 'folder.folder-selected-open-in-description'
            : 'folder.folder-selected-preview-description',
        )}
      </PaneNotice>
    );
  }
  // The key gives each path a fresh viewer, so no state carries over from the file before.
  return <FileContent key={file.path} {...panel} file={file} />;
}
