/*
 * Puts the text unchanged into a box of limited height, with the writing direction taken from the
 * text itself.
 */
import { VerbatimBox, VerbatimText } from '#page/kit/components/verbatim-text.tsx';

/** What is approved, letter for letter. */
export function VerbatimDetails({ text }: { text: string }) {
  return (
    <VerbatimBox dir="auto" className="max-h-32 bg-ds-neutral-muted-default p-2 text-ds-code-base">
      <VerbatimText text={text} />
    </VerbatimBox>
  );
}
