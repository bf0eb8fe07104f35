/**
 * They stand around what is struck out or hidden, until a reader writes it in its own way. No document has these
 * characters.
 */
const STRUCK = ['\uFDD0', '\uFDD1'] as const;
const HIDDEN = ['\uFDD2', '\uFDD3'] as const;
type Marks = typeof STRUCK | typeof HIDDEN;

export const strike = (text: string) => surround(text, STRUCK);
export const hide = (text: string) => surround(text, HIDDEN);

function surround(text: string, [first, last]: Marks): string {
  return text.replace(/\S(.*\S)?/s, `${first}$&${last}`);
}

/** Puts `begin` and `end` around what is struck out in a text. */
export function markStruck(text: string, begin: string, end: string): string {
  return replaceMarks(text, STRUCK, begin, end);
}

export function markHidden(text: string, begin: string, end: string): string {
  return replaceMarks(text, HIDDEN, begin, end);
}

function replaceMarks(text: string, [first, last]: Marks, begin: string, end: string): string {
  // What has one look can be several texts.
  const joined = text.replace(new RegExp(`${last}( *)${first}`, 'g'), '$1');
  return joined.replaceAll(first, begin).replaceAll(last, end);
}

export const RAISED_DIGITS = '⁰¹²³⁴⁵⁶⁷⁸⁹';

/** Sets the number at the beginning of a raised text apart from what stands before it, as in "10⁻⁶". */
export function raise(text: string): string {
  return text.replace(/^([-−–+]?)(\d+)/, (_, sign: string, digits: string) => {
    const raisedSign = sign === '+' ? '⁺' : sign && '⁻';
    return raisedSign + Array.from(digits, (digit) => RAISED_DIGITS.charAt(Number(digit))).join('');
  });
}
