import { memo, useContext, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { joinClassNames } from '../components/class-names.ts';
import { handleClicks } from './clicks.ts';
import type { MarkdownProfile } from './code-block.ts';
import { decorate } from './decorations.ts';
import { ImageLightbox } from './image-lightbox.tsx';
import './markdown.css';
import { linkNamedFiles } from './named-files.ts';
import { allowOutsideMedia } from './outside-media.ts';
import { OutsideMediaNotice } from './outside-media-notice.tsx';
import {
  createMarkdownView,
  type MarkdownView,
  type MarkdownViewOptions,
} from './render-markdown.ts';
import { MarkdownContext } from './surroundings.ts';
import { useTextInPieces } from './text-in-pieces.ts';
import { useTypewriter } from './typewriter.ts';

/** A growing text gets its colours and copy buttons after a pause of this length. */
const REST_MS = 200;

export interface MarkDownProps {
  content: string;
  /** Milliseconds per typed character. */
  speed?: number;
  enableTypewriter?: boolean;
  /** Called each time the whole content has been typed. */
  onTyping?: () => void;
  /** Called each time the whole content has been rendered. Its images come as they are seen. */
  onMarkdownRenderComplete?: () => void;
  /** The folder from which relative images and links start; without one, that of the surroundings. */
  contentBasePath?: string;
  /** Grows when files of images have changed. */
  imageChanges?: number;
  profile?: MarkdownProfile;
  className?: string;
}

export const MarkDown = memo(function MarkDown({
  content,
  speed = 10,
  enableTypewriter = true,
  onTyping,
  onMarkdownRenderComplete,
  contentBasePath,
  imageChanges = 0,
  profile = 'conversation',
  className,
}: MarkDownProps) {
  const typed = useTypewriter(content, { speed, isEnabled: enableTypewriter, onTyped: onTyping });
  const arrived = useTextInPieces(typed, profile !== 'document');
  const isWhole = arrived.length === content.length;
  const { t } = useTranslation();
  const { folder, openFile, listFiles, openAddress, readImage } = useContext(MarkdownContext);
  const canOpenFiles = openFile !== undefined;
  const container = useRef<HTMLDivElement>(null);
  const view = useRef<MarkdownView>(null);
  const [shownImage, setShownImage] = useState<string | null>(null);
  /** The addresses of what waits for the user, one a line. As a text, it is the same after each drawing. */
  const [heldBack, setHeldBack] = useState('');
  const [timesAllowed, setTimesAllowed] = useState(0);

  // A change of any of these redraws the whole text.
  // biome-ignore lint/correctness/useExhaustiveDependencies: so does what the user lets load.
  const options = useMemo<MarkdownViewOptions>(
    () => ({
      profile,
      labels: {
        code: t('markdown.code'),
        copy: t('markdown.copy-code'),
        expand: t('markdown.show-more-code'),
      },
      canOpenFiles,
      basePath: contentBasePath ?? folder,
      readImage,
    }),
    [profile, t, canOpenFiles, contentBasePath, folder, readImage, timesAllowed],
  );
  useLayoutEffect(() => {
    if (!container.current) return;
    view.current = createMarkdownView(container.current, options);
    return () => view.current?.remove();
  }, [options]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new view has nothing drawn yet.
  useLayoutEffect(() => {
    view.current?.show(arrived);
    setHeldBack([...new Set(view.current?.heldBack())].join('\n'));
  }, [arrived, options]);

  useEffect(() => {
    if (imageChanges > 0) view.current?.refreshImages();
  }, [imageChanges]);

  const onComplete = useRef(onMarkdownRenderComplete);
  useLayoutEffect(() => {
    onComplete.current = onMarkdownRenderComplete;
  });
  const lastContent = useRef('');
  // biome-ignore lint/correctness/useExhaustiveDependencies: each drawing of the whole content counts.
  useEffect(() => {
    if (!isWhole || !content) return;
    const superseded = new AbortController();
    onComplete.current?.();
    const finish = async (text: HTMLElement, { signal }: AbortController) => {
      await decorate(text, t('markdown.copy-text'), signal);
      const isLinked = profile === 'conversation' && canOpenFiles && folder && listFiles;
      if (isLinked && !signal.aborted) await linkNamedFiles(text, folder, listFiles, signal);
    };
    const rest = setTimeout(
      () => container.current && void finish(container.current, superseded),
      // A text that is there from the start is complete.
      lastContent.current ? REST_MS : 0,
    );
    lastContent.current = content;
    return () => {
      superseded.abort();
      clearTimeout(rest);
    };
  }, [isWhole, content, options, listFiles]);

  useEffect(() => {
    if (!container.current) return;
    return handleClicks(container.current, {
      translate: t,
      openFile,
      openAddress,
      showImage: setShownImage,
    });
  }, [t, openFile, openAddress]);

  const addresses = heldBack.split('\n');
  const loadNotice = heldBack && (
    <OutsideMediaNotice
      addresses={addresses}
      onLoad={() => {
        allowOutsideMedia(addresses);
        setTimesAllowed((times) => times + 1);
      }}
    />
  );
  return (
    <>
      {/* The end of a document may be far away. */}
      {profile === 'document' && loadNotice}
      <div
        ref={container}
        // Makes screen readers wait until the text is complete instead of reading each letter.
        aria-busy={!isWhole}
        className={joinClassNames('markdown-body', `markdown-profile-${profile}`, className)}
      />
      {profile !== 'document' && loadNotice}
      <ImageLightbox source={shownImage} onClose={() => setShownImage(null)} />
    </>
  );
});
MarkDown.displayName = 'MarkDown';
