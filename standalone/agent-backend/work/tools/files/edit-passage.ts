import { FORMS } from '#disk/spelled-as-there.ts';
import type { ToolInput } from '../definitions.ts';
import { withLineEndsOf } from './encoding-and-line-ends.ts';
import { explainMissing } from './missing-passage.ts';

/** A part of a text that a change leaves as it is. */
export interface KeptPart {
  /** Where it was in the old text. */
  start: number;
  end: number;
  /** How much further it is in the new one. */
  moved: number;
}

interface Edited {
  text: string;
  /** In how many places it has changed. */
  places: number;
  kept: KeptPart[];
}

/** Returns the text with the change that the agent wants. */
export function edited(
  before: string | null,
  { path, old_text, new_text, replace_all }: ToolInput<'edit_file'>,
): Edited {
  if (before === null) throw new Error(`There is no file ${path}.`);
  const asThere = (part: string) => withLineEndsOf(before, part);
  // They also write letters such as "ü" as one character, where texts from a Mac may have two.
  const spell =
    [asThere, ...FORMS.map((form) => (part: string) => asThere(part).normalize(form))].find((one) =>
      before.includes(one(old_text)),
    ) ?? asThere;
  const [passage, replacement] = [spell(old_text), spell(new_text)];
  if (passage === replacement) throw new Error('old_text and new_text are the same.');
  const parts = before.split(passage);
  const places = parts.length - 1;
  if (places === 0) throw new Error(explainMissing(passage, before, path));
  if (places > 1 && !replace_all) {
    throw new Error(
      `old_text is in ${path} ${places} times. Add the lines around it, or set replace_all.`,
    );
  }
  let start = 0;
  const kept = parts.map((part, index) => {
    const end = start + part.length;
    const one = { start, end, moved: index * (replacement.length - passage.length) };
    start = end + passage.length;
    return one;
  });
  return { text: parts.join(replacement), places, kept };
}
