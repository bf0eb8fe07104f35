import { useEffect, useState } from 'react';
import type { Host } from '#page/foundation/host.tsx';
import { useHost } from '#page/foundation/host.tsx';
import { readLocalSides, SidesError, type SidesProblem } from './read-sides.ts';
import { isReviewImagePath, type ReviewFile, type ReviewSides } from './review-file.ts';

export interface LoadedSides {
  sides: ReviewSides | null;
  problem: SidesProblem | 'preview_too_large' | null;
  /** Any other reason why there are no texts. */
  error: string | null;
}

const LOADING: LoadedSides = { sides: null, problem: null, error: null };

/** The file's texts. Pictures have none. */
export function useSides(file: ReviewFile): LoadedSides {
  const host = useHost();
  const [loaded, setLoaded] = useState(LOADING);
  useEffect(() => {
    let isCurrent = true;
    setLoaded(LOADING);
    loadSides(file, host).then(
      (sides) => isCurrent && setLoaded({ ...LOADING, sides }),
      (error) => {
        if (!isCurrent) return;
        if (error instanceof SidesError) setLoaded({ ...LOADING, problem: error.problem });
        else setLoaded({ ...LOADING, error: error instanceof Error ? error.message : `${error}` });
      },
    );
    return () => {
      isCurrent = false;
    };
  }, [file, host]);
  return file.previewTooLarge ? { ...LOADING, problem: 'preview_too_large' } : loaded;
}

async function loadSides(file: ReviewFile, { desktopApi }: Host): Promise<ReviewSides | null> {
  if (file.tooLarge) throw new SidesError('too_large');
  if (isReviewImagePath(file.path)) return null;
  if (file.binary) {
    // A drawing that isn't text can still be shown as a picture.
    if (/\.svg$/i.test(file.path)) return null;
    throw new SidesError('binary');
  }
  if (file.loadContent) return file.loadContent();
  if (!desktopApi) return null;
  if (file.status === 'deleted' && !file.bakPath) throw new SidesError('no_before_content');
  return readLocalSides(desktopApi, file);
}
