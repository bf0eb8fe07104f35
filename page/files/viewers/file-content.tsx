import { FileArchive } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { useAppearance } from '#page/foundation/appearance/appearance.ts';
import {
  DocumentWidthContainer,
  LazySourceCodeViewer,
  MarkDown,
} from '#page/kit/markdown/index.ts';
import { HtmlRenderer } from '../html-report/html-renderer.tsx';
import { fileKind, getFileType } from '../preview/file-kinds.ts';
import { isRemoteFile } from '../preview/load-preview.ts';
import type { LoadedFile } from '../preview/loaded-file.ts';
import { BlockedPreviewNotice } from './blocked-preview-notice.tsx';
import { CsvPreviewTable } from './csv-preview-table.tsx';
import { AudioPreview, ImagePreview, VideoPreview } from './media.tsx';
import { Notice } from './notice.tsx';
import { OfficeDocumentView } from './office-document-view.tsx';
import type { FileViewerPanelProps } from './panel-props.ts';
import { TruncatedPreviewBanner } from './truncated-preview-banner.tsx';

interface Props extends FileViewerPanelProps {
  file: LoadedFile;
}

/** Chooses the viewer for a file. */
export function FileContent(props: Props) {
  const { t } = useTranslation();
  const { file, isShowSourceCode } = props;
  const { preview, content = '' } = file;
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
  const isPart = preview?.kind === 'truncated-text';
  switch (type) {
    case 'md':
    case 'markdown':
      if (isShowSourceCode && !isPart) break;
      return (
        <Scrolling>
          <DocumentWidthContainer>
            <TruncatedPreviewBanner preview={preview} />
            <MarkDown
              content={content}
              enableTypewriter={false}
              profile="document"
              contentBasePath={isRemoteFile(file) ? undefined : folderOf(file.path)}
            />
          </DocumentWidthContainer>
        </Scrolling>
      );
    case 'html':
    case 'htm':
      if (isShowSourceCode || isPart) break;
      return <HtmlRenderer file={file} />;
    case 'pdf':
      return <iframe src={content} title={file.name} className="size-full min-h-0 flex-1" />;
    case 'doc':
    case 'docx':
    case 'pptx':
    case 'xlsx':
      return <OfficeDocumentView file={file} />;
    case 'zip':
      return <Notice icon={FileArchive}>{t('folder.zip-file-is-not-supported-yet')}</Notice>;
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

function Scrolling({ children }: { children: ReactNode }) {
  return (
    <div className="scrollbar-always-visible min-h-0 flex-1 overflow-y-auto p-6">{children}</div>
  );
}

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

function folderOf(path: string): string {
  return path.replaceAll('\\', '/').replace(/\/?[^/]*$/, '');
}
