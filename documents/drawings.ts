/** What agents read in place of something that has no text. */
export const DRAWINGS = {
  picture: '(A picture)',
  chart: '(A chart)',
  diagram: '(A SmartArt graphic)',
};
