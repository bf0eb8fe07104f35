/** Up to these sizes, a review shows what has changed in a file. */
export const REVIEW_TEXT_LIMIT_BYTES = 2_000_000;
export const REVIEW_IMAGE_LIMIT_BYTES = 20_000_000;

/** SVG isn't included, because it is text. */
export function isReviewImagePath(path: string): boolean {
  return /\.(avif|bmp|gif|ico|jpeg|jpg|png|webp)$/i.test(path);
}
