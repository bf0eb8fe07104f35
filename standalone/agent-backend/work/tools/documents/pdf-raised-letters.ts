import { raise } from '#documents/text-looks.ts';
import { gapBetween, type Piece, WORD_GAP } from './pdf-reading-order.ts';

/** How high raised and lowered letters are, and how far from the line, in heights of its letters. */
const HIGHEST = 0.8;
const FARTHEST = 0.7;
/** Lowered letters are nearer to the line. */
const RAISED = 0.2;

/** Puts small letters that stand higher or lower than the text before them, as in "m²", on its line. */
export function settleRaised(pieces: Piece[]): Piece[] {
  let line: Piece | undefined;
  let last: Piece | undefined;
  return pieces.map((piece) => {
    if (!piece.text.trim()) return piece;
    const isBeside = last && Math.abs(gapBetween([last], [piece])) < piece.height * WORD_GAP;
    last = piece;
    const distance = line ? (line.y - piece.y) / line.height : 0;
    const isSmall = line && piece.height < line.height * HIGHEST && Math.abs(distance) < FARTHEST;
    if (!line || !isBeside || !isSmall || distance === 0) {
      line = piece;
      return piece;
    }
    return { ...piece, y: line.y, text: distance > RAISED ? raise(piece.text) : piece.text };
  });
}
