/** Comparing texts with more differences would keep all runs waiting. */
const MOST_EDITS = 2000;

/**
 * Changes `text` as `old` has become `now`. Returns null if it has other lines in these places, or if there are very
 * many differences.
 */
export async function applyDifference(
  [old, now]: [Buffer, Buffer],
  text: Buffer,
): Promise<Buffer | null> {
  const { applyPatch, structuredPatch } = await import('diff');
  // Keeps every byte, whatever the texts' encoding is.
  const [before, after, other] = [old, now, text].map((bytes) => bytes.toString('latin1'));
  const options = { context: 1, maxEditLength: MOST_EDITS };
  const patch = structuredPatch('', '', before ?? '', after ?? '', '', '', options);
  const changed = patch && applyPatch(other ?? '', patch);
  return typeof changed === 'string' ? Buffer.from(changed, 'latin1') : null;
}
