import { useEffect, useState } from 'react';
import { isReviewImagePath } from '#api/reviewed-files.ts';
import { type Host, useHost } from '#page/foundation/host.tsx';
import { reasonOf } from '#page/foundation/requests/service-response.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { readLocalSides, SidesError, type SidesProblem } from './read-sides.ts';
import type { ReviewFile, ReviewSides } from './review-file.ts';

export interface LoadedSides {
  /** Undefined while they are loaded; null for what has no text. */
  sides: ReviewSides | null | undefined;
  problem: SidesProblem | 'preview_too_large' | null;
  /** Any other reason why there are no texts. */
  error: string | null;
}

const LOADING: LoadedSides = { sides: undefined, problem: null, error: null };

/** The file's texts, which stay on the screen while the file is read again. Pictures have none. */
export function useSides(file: ReviewFile): LoadedSides {
  const host = useHost();
  const [loaded, setLoaded] = useState({ ...LOADING, fileId: file.id });
  useEffect(() => {
    let isCurrent = true;
    const show = (found: Partial<LoadedSides>) => {
      if (!isCurrent) return;
      const next = { ...LOADING, ...found, fileId: file.id };
      setLoaded((last) =>
        last.fileId === file.id && areSame(last.sides, next.sides)
          ? { ...next, sides: last.sides }
          : next,
      );
    };
    loadSides(file, host).then(
      (sides) => show({ sides }),
      (error) => {
        if (error instanceof SidesError) show({ problem: error.problem });
        else show({ error: reasonOf(error, translate('layout.review-file-read-failed')) });
      },
    );
    return () => {
      isCurrent = false;
    };
  }, [file, host]);
  if (file.previewTooLarge) return { ...LOADING, problem: 'preview_too_large' };
  return loaded.fileId === file.id ? loaded : LOADING;
}

/** Then the editor keeps the user's place in them. */
function areSame(one: LoadedSides['sides'], other: LoadedSides['sides']): boolean {
  if (!one || !other) return one === other;
  return one.original === other.original && one.modified === other.modified;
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
