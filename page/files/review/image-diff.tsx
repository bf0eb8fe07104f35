/*
 * Loads the pictures of both sides of a changed file and shows them next to each other. Where
 * texts are passed in, they are drawings and become data URLs; otherwise the picture comes from
 * the file's own loader or from disk. Each side ends up with an address, an error or neither, and
 * is shown accordingly.
 */
import createSanitizer from 'dompurify';
import { Image, TriangleAlert } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { type Host, useHost } from '#page/foundation/host.tsx';
import { reasonOf } from '#page/foundation/requests/service-response.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { PaneNotice } from '../viewers/pane-notice.tsx';
import { UnshowableNotice } from '../viewers/unshowable-notice.tsx';
import { BeforeAfterPanes, FileNotPresentNotice, PreviewSkeleton } from './panes.tsx';
import { getReviewFileSides, type ReviewFile, type ReviewSides } from './review-file.ts';

/**
 * Both are null when there is no picture on this side.
 */
interface ImageSide {
  url: string | null;
  error: string | null;
}

interface Props {
  file: ReviewFile;
  /** The texts of a drawing. */
  sides: ReviewSides | null;
}

/** A picture before and after. */
export function ImageDiff({ file, sides }: Props) {
  const { t } = useTranslation();
  const host = useHost();
  const [images, setImages] = useState<[ImageSide, ImageSide] | null>(null);
  useEffect(() => {
    let isCurrent = true;
    // Each side turns its own failure into a value. One unreadable picture thus doesn't keep the
    // other from being shown, and `loading` doesn't reject.
    const loading = Promise.all(
      (['before', 'after'] as const).map((side) =>
        loadImage(file, sides, side, host).then(
          (url) => ({ url, error: null }),
          (error): ImageSide => ({
            url: null,
            error: reasonOf(error, translate('layout.review-file-read-failed')),
          }),
        ),
      ),
    ) as Promise<[ImageSide, ImageSide]>;
    void loading.then((loaded) => isCurrent && setImages(loaded));
    return () => {
      isCurrent = false;
      // Waits for the same promise, so that object URLs created after the cleanup are released as
      // well. Data URLs hold nothing to release.
      void loading.then((loaded) => {
        for (const { url } of loaded) if (url?.startsWith('blob:')) URL.revokeObjectURL(url);
      });
    };
  }, [file, sides, host]);

  if (!images) return <PreviewSkeleton />;
  if (images.every(({ url, error }) => !url && !error)) {
    return (
      <PaneNotice icon={Image}>
        <p>{t('layout.review-image-preview-unavailable')}</p>
      </PaneNotice>
    );
  }
  const [before, after] = images;
  return (
    <BeforeAfterPanes before={<ImageDiffSide {...before} />} after={<ImageDiffSide {...after} />} />
  );
}

function ImageDiffSide({ url, error }: ImageSide) {
  const { t } = useTranslation();
  // Remembers the address instead of a mere flag, so another picture on this side gets its own
  // try.
  const [brokenUrl, setBrokenUrl] = useState('');
  if (error) {
    return (
      <PaneNotice icon={TriangleAlert}>
        <p>{t('layout.review-file-load-failed', { message: error })}</p>
      </PaneNotice>
    );
  }
  if (!url) return <FileNotPresentNotice />;
  if (url === brokenUrl) return <UnshowableNotice />;
  return (
    <div className="flex min-h-80 flex-1 items-center justify-center bg-ds-neutral-subtle-default p-4">
      <img
        src={url}
        alt=""
        onError={() => setBrokenUrl(url)}
        className="max-h-full max-w-full object-scale-down"
      />
    </div>
  );
}

async function loadImage(
  file: ReviewFile,
  sides: ReviewSides | null,
  side: 'before' | 'after',
  { desktopApi }: Host,
): Promise<string | null> {
  if (sides) return drawingUrl(side === 'before' ? sides.original : sides.modified);
  // An added file has no earlier picture and a deleted one no later picture, so nothing is read
  // for them.
  if (file.status === (side === 'before' ? 'added' : 'deleted')) return null;
  if (side === 'before' && file.beforeUnavailable) return null;
  if (file.loadPreview) return URL.createObjectURL(await file.loadPreview(side));
  const { original, modified } = getReviewFileSides(file);
  const path = side === 'before' ? original : modified;
  // A missing path, a missing desktop API and an empty answer all end as null.
  return (path && (await desktopApi?.readFileAsDataUrl(path))) || null;
}

function drawingUrl(text: string): string | null {
  if (!text.trim()) return null;
  const drawing = createSanitizer(window).sanitize(text, {
    USE_PROFILES: { svg: true, svgFilters: true },
  });
  // Encoding is needed because a bare "#", common in colours, would end the data and start a
  // fragment.
  return `data:image/svg+xml;charset=utf-8,${encodeURIComponent(drawing)}`;
}
