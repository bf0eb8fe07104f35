import { FORMS } from '#disk/spelled-as-there.ts';
import type { ToolInput } from './definitions.ts';
import { explainMissing } from './missing-passage.ts';

/** Returns the text with the change that the agent wants, and in how many places that is. */
export function edited(
  before: string | null,
  { path, old_text, new_text, replace_all }: ToolInput<'edit_file'>,
): { text: string; places: number } {
  if (before === null) throw new Error(`There is no file ${path}.`);
  // Models write plain line breaks, whatever the file uses.
  const asThere = (part: string) =>
    before.includes('\r\n') ? part.replace(/\r?\n/g, '\r\n') : part.replaceAll('\r\n', '\n');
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
  return { text: parts.join(replacement), places };
}
