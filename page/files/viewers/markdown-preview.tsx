import { use, useMemo } from 'react';
import { DocumentWidthContainer, MarkDown } from '#page/kit/markdown/index.ts';
import { MarkdownContext } from '#page/kit/markdown/surroundings.ts';
import { isRemoteFile } from '../preview/load-preview.ts';
import type { LoadedFile } from '../preview/loaded-file.ts';
import { remoteAssetReader } from '../preview/remote-assets.ts';
import { TruncatedPreviewBanner } from './truncated-preview-banner.tsx';

export function MarkdownPreview({ file }: { file: LoadedFile }) {
  const surroundings = use(MarkdownContext);
  // The paths of a served file's pictures and links start from the session's folder.
  const readAsset = useMemo(
    () => (isRemoteFile(file) ? remoteAssetReader(file) : undefined),
    [file],
  );
  const context = useMemo(
    () =>
      readAsset
        ? { ...surroundings, readImage: (path: string) => readAsset(encodePath(path)) }
        : surroundings,
    [surroundings, readAsset],
  );
  const place = isRemoteFile(file) ? readAsset && `/${file.relativePath ?? ''}` : file.path;
  return (
    <div className="min-h-0 flex-1 overflow-y-auto p-6">
      <DocumentWidthContainer>
        <TruncatedPreviewBanner preview={file.preview} />
        <MarkdownContext value={context}>
          <MarkDown
            content={file.content ?? ''}
            enableTypewriter={false}
            profile="document"
            contentBasePath={place && folderOf(place)}
          />
        </MarkdownContext>
      </DocumentWidthContainer>
    </div>
  );
}

function folderOf(path: string): string {
  const plain = path.replaceAll('\\', '/');
  return plain.slice(0, Math.max(plain.lastIndexOf('/'), 1));
}

function encodePath(path: string): string {
  return path.split('/').map(encodeURIComponent).join('/');
}
