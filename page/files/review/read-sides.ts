import { REVIEW_TEXT_LIMIT_BYTES } from '#api/reviewed-files.ts';
import type { DesktopApi } from '#bridge/contract.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { getReviewFileSides, type ReviewFile, type ReviewSides } from './review-file.ts';

/** Why a file's texts can't be compared. */
export type SidesProblem = 'binary' | 'too_large' | 'no_before_content' | 'copy_gone';

export class SidesError extends Error {
  constructor(readonly problem: SidesProblem) {
    super(problem);
  }
}

/** As much as Git looks at. */
const BINARY_TEST_BYTES = 8000;

/** Returns null for what isn't text. */
function decodeTextContent(bytes: Uint8Array): string | null {
  if (bytes.subarray(0, BINARY_TEST_BYTES).includes(0)) return null;
  // A byte order mark is a part of the file, and may be what has changed.
  return new TextDecoder('utf-8', { ignoreBOM: true }).decode(bytes);
}

/** Reads the local files that contain both sides. */
export async function readLocalSides(
  { readFile }: Pick<DesktopApi, 'readFile'>,
  file: ReviewFile,
): Promise<ReviewSides> {
  const read = async (path: string | null) => {
    if (!path) return '';
    const answer = await readFile(path);
    if (!answer.success) {
      throw new Error(answer.error || translate('layout.review-file-read-failed'));
    }
    if (answer.size > REVIEW_TEXT_LIMIT_BYTES) throw new SidesError('too_large');
    const text = decodeTextContent(answer.data);
    if (text === null) throw new SidesError('binary');
    return text;
  };
  const sides = getReviewFileSides(file);
  const [original, modified] = await Promise.all([read(sides.original), read(sides.modified)]);
  return { original, modified };
}
