/*
 * Shows pictures, sound and video with the browser's own elements, loading each from the address
 * in `file.content`. The three viewers share `useFailure`: its `onError` goes on the media
 * element, and its `notice` stays false until that handler runs. From then on `notice ||` yields
 * the notice, so the media element is no longer drawn.
 */
import { FileImage } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { LoadedFile } from '../preview/loaded-file.ts';
import { PaneNotice } from './pane-notice.tsx';
import { UnshowableNotice } from './unshowable-notice.tsx';

interface Props {
  file: LoadedFile;
}

/**
 * `min-h-0` lets this box shrink below the size of its content, so a tall picture is scaled down
 * to the pane instead of stretching it.
 */
const CENTRED_CLASS = 'flex min-h-0 flex-1 flex-col items-center justify-center gap-4 p-6';

/** Says so when the browser can't show a file, which it only finds out by trying. */
function useFailure(kind: string) {
  const [hasFailed, setHasFailed] = useState(false);
  return {
    notice: hasFailed && <UnshowableNotice />,
    onError(event: unknown) {
      console.warn(`${kind} load error:`, event);
      setHasFailed(true);
    },
  };
}

export function ImagePreview({ file }: Props) {
  // The hook comes before the early return below, because React needs the same hooks in the same
  // order at every render.
  const { notice, onError } = useFailure('Image');
  if (!file.content) return <PaneNotice icon={FileImage}>{file.name}</PaneNotice>;
  return (
    notice || (
      <div className={CENTRED_CLASS}>
        <img
          src={file.content}
          alt={file.name}
          onError={onError}
          className="max-h-full min-h-0 max-w-full object-contain"
        />
      </div>
    )
  );
}

/**
 * The text inside the element is for browsers that don't know `<audio>`. A file that fails to load
 * goes through `onError` instead.
 */
export function AudioPreview({ file }: Props) {
  const { t } = useTranslation();
  const { notice, onError } = useFailure('Audio');
  return (
    notice || (
      <div className={CENTRED_CLASS}>
        <p className="wrap-anywhere font-semibold text-ds-ink-default-default text-ds-text-base">
          {file.name}
        </p>
        {/* biome-ignore lint/a11y/useMediaCaption: the user's own file has none. */}
        <audio controls src={file.content} onError={onError} className="w-full max-w-xl">
          {t('folder.audio-playback-unsupported')}
        </audio>
      </div>
    )
  );
}

export function VideoPreview({ file }: Props) {
  const { t } = useTranslation();
  const { notice, onError } = useFailure('Video');
  return (
    notice || (
      <div className={CENTRED_CLASS}>
        {/* biome-ignore lint/a11y/useMediaCaption: the user's own file has none. */}
        <video
          controls
          src={file.content}
          onError={onError}
          className="max-h-full min-h-0 max-w-full object-contain"
        >
          {t('folder.video-playback-unsupported')}
        </video>
      </div>
    )
  );
}
