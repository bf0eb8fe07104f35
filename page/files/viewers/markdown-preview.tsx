/*
 * Renders a Markdown file with its images and links resolved from where the file lies. The
 * surrounding context is passed on with its folder removed and its image reader replaced. Every
 * function and object handed down is memoised, as their identity decides what is drawn again.
 */
import { use, useMemo } from 'react';
import { joinPath } from '#page/foundation/file-names.ts';
import { DocumentWidthContainer, MarkDown } from '#page/kit/markdown/index.ts';
import { MarkdownContext } from '#page/kit/markdown/surroundings.ts';
import { withHeaderAsCode } from '../markdown-header.ts';
import { isRemoteFile } from '../preview/load-preview.ts';
import type { LoadedFile } from '../preview/loaded-file.ts';
import { remoteAssetReader } from '../preview/remote-assets.ts';
import { useEmbeddedFiles } from '../preview/use-embedded-files.ts';
import { TruncatedPreviewBanner } from './truncated-preview-banner.tsx';

export function MarkdownPreview({ file }: { file: LoadedFile }) {
  const surroundings = use(MarkdownContext);
  const { folder, readImage } = surroundings;
  const { changes, follow } = useEmbeddedFiles(file.path);
  const { path } = file;
  const isRemote = isRemoteFile(file);
  const readAsset = useMemo(
    () => (isRemote ? remoteAssetReader({ path }, follow) : undefined),
    [isRemote, path, follow],
  );
  // Another function would draw the whole text anew, and with it end what the user has selected.
  const readOwnImage = useMemo(() => {
    // A remote file without a known session folder reads its images through its own reader. In
    // other cases the surrounding reader is used, if there is one, after `follow` has finished for
    // that image.
    if (readAsset && !folder) return (image: string) => readAsset(encodePath(image));
    if (!readImage) return undefined;
    return async (image: string) => {
      await follow(image);
      return readImage(image);
    };
  }, [folder, readImage, readAsset, follow]);
  const context = useMemo(
    // A file from elsewhere has nothing to do with the session's folder.
    () => ({ ...surroundings, folder: undefined, readImage: readOwnImage }),
    [surroundings, readOwnImage],
  );
  const place = readAsset ? placeOfServed(file, folder) : !isRemoteFile(file) && file.path;
  return (
    <div className="min-h-0 flex-1 overflow-y-auto p-6">
      <DocumentWidthContainer>
        <TruncatedPreviewBanner preview={file.preview} />
        <MarkdownContext value={context}>
          <MarkDown
            content={withHeaderAsCode(file.content ?? '')}
            enableTypewriter={false}
            profile="document"
            contentBasePath={place ? folderOf(place) : undefined}
            imageChanges={changes}
          />
        </MarkdownContext>
      </DocumentWidthContainer>
    </div>
  );
}

/** Where the session's folder isn't known, paths start from it. */
function placeOfServed({ relativePath = '' }: LoadedFile, folder: string | undefined): string {
  // Without a folder, `docs/a.md` becomes `/docs/a.md`, and `folderOf` then makes `/docs` of it.
  return folder ? joinPath(folder, relativePath) : `/${relativePath}`;
}

function folderOf(path: string): string {
  // `C:\a\b.md` gives `C:/a`. The minimum of 1 keeps the root: `/b.md` gives `/`, not an empty
  // text.
  const plain = path.replaceAll('\\', '/');
  return plain.slice(0, Math.max(plain.lastIndexOf('/'), 1));
}

/**
 * Encodes each segment by itself so that the slashes survive: `a b/c#.png` becomes
 * `a%20b/c%23.png`.
 */
function encodePath(path: string): string {
  return path.split('/').map(encodeURIComponent).join('/');
}
