import { use } from 'react';
import { useTextInPieces } from '#page/kit/markdown/index.ts';
import { ArrivingHistory } from '../list/arriving-history.ts';

/** A long text grows piece by piece, but one that a session opens with is complete at once. */
export function useArrivingText(text: string): string {
  const isOpening = use(ArrivingHistory).current !== null;
  return useTextInPieces(text, isOpening);
}
