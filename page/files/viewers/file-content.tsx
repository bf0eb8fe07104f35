/*
 * Picks the viewer for a loaded file in three stages: by the kind of its preview, then by its file
 * type, then by the broader kind of media. What none of them claims is shown as source code. The
 * order matters, as a blocked or CSV preview is settled before the type is looked at.
 */
import { FileArchive } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { useAppearance } from '#page/foundation/appearance/account-appearance.ts';
import { LazySourceCodeViewer } from '#page/kit/markdown/index.ts';
import { fileKind, getFileType } from '../file-kinds.ts';
import { HtmlRenderer } from '../html-report/html-renderer.tsx';
import type { LoadedFile } from '../preview/loaded-file.ts';
import { BlockedPreviewNotice } from './blocked-preview-notice.tsx';
import { CsvPreviewTable } from './csv-preview-table.tsx';
import { MarkdownPreview } from './markdown-preview.tsx';
import { AudioPreview, ImagePreview, VideoPreview } from './media.tsx';
import { OfficeDocumentView } from './office-document-view.tsx';
import { PaneNotice } from './pane-notice.tsx';
import type { FileViewerPanelProps } from './panel-props.ts';
import { PdfPreview } from './pdf-preview.tsx';
import { TruncatedPreviewBanner } from './truncated-preview-banner.tsx';

interface Props extends FileViewerPanelProps {
  file: LoadedFile;
}

/** Chooses the viewer for a file. */
export function FileContent(props: Props) {
  const { t } = useTranslation();
  const { file, isShowSourceCode } = props;
  const { preview } = file;
  // Where no handler opens the file externally, the button reveals it instead; with neither, the
  // notice has no such button.
  if (preview?.kind === 'blocked') {
    return (
      <BlockedPreviewNotice
        file={file}
        preview={preview}
        onOpen={props.onOpenExternalFile ?? props.onRevealFile}
        onDownload={props.onDownloadFile}
      />
    );
  }
  if (preview?.kind === 'csv') return <CsvPreviewTable preview={preview} />;

  const type = getFileType(file);
  // Only part of the text was loaded, which changes the choice for Markdown and HTML below.
  const isPart = preview?.kind === 'truncated-text';
  // A `break` leaves for the source view by way of the media check. Markdown cut short stays
  // rendered even when the source is asked for, whereas HTML cut short goes to the source, as does
  // HTML with the source asked for.
  switch (type) {
    case 'md':
    case 'markdown':
      if (isShowSourceCode && !isPart) break;
      return <MarkdownPreview file={file} />;
    case 'html':
    case 'htm':
      if (isShowSourceCode || isPart) break;
      return <HtmlRenderer file={file} />;
    case 'pdf':
      return <PdfPreview file={file} />;
    case 'doc':
    case 'docx':
    case 'pptx':
    case 'xlsx':
      return <OfficeDocumentView file={file} />;
    case 'zip':
      return (
        <PaneNotice icon={FileArchive}>{t('folder.zip-file-is-not-supported-yet')}</PaneNotice>
      );
  }
  switch (fileKind(file)) {
    case 'audio':
      return <AudioPreview file={file} />;
    case 'video':
      return <VideoPreview file={file} />;
    case 'image':
      return <ImagePreview file={file} />;
  }
  return <SourcePreview file={file} />;
}

/**
 * The fallback for text of any type, with a banner that is given the preview to tell of missing
 * text. Absent content is shown as an empty source, and a file without a name passes its path to
 * the viewer.
 */
function SourcePreview({ file }: { file: LoadedFile }) {
  const { t } = useTranslation();
  const appearance = useAppearance((state) => state.appearance);
  return (
    <div className="flex min-h-0 flex-1 flex-col">
      <TruncatedPreviewBanner preview={file.preview} />
      <div className="min-h-0 flex-1">
        <LazySourceCodeViewer
          value={file.content ?? ''}
          path={file.name || file.path}
          appearance={appearance}
          ariaLabel={t('folder.source-for-file', { name: file.name })}
        />
      </div>
    </div>
  );
}
