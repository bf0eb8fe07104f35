/** They reverse the order in which a text is shown. */
const DIRECTION_MARKS = /[\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]/g;
// biome-ignore lint/suspicious/noControlCharactersInRegex: these are what it looks for.
const CONTROL_CHARACTERS = /[\u0000-\u001f\u007f-\u009f\u2028\u2029]/g;

/** Shows direction marks by their codes, since they could hide what a text says. */
export function showDirectionMarks(text: string): string {
  return text.replace(DIRECTION_MARKS, codeOf);
}

/** Does the same with line breaks and other control characters, so that nothing fakes a line. */
export function showOnOneLine(text: string): string {
  return showDirectionMarks(text).replace(CONTROL_CHARACTERS, codeOf);
}

function codeOf(character: string): string {
  return `\\u${character.charCodeAt(0).toString(16).padStart(4, '0')}`;
}
