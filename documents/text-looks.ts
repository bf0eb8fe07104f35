/** They stand around what is struck out, until a reader writes it in its own way. No document has these characters. */
const BEGIN = '\uFDD0';
const END = '\uFDD1';

export function strike(text: string): string {
  return text.replace(/\S(.*\S)?/s, `${BEGIN}$&${END}`);
}

/** Puts these marks around what is struck out in a text. */
export function markStruck(text: string, begin: string, end: string): string {
  // What is struck out as one can be several texts.
  const joined = text.replace(new RegExp(`${END}( *)${BEGIN}`, 'g'), '$1');
  return joined.replaceAll(BEGIN, begin).replaceAll(END, end);
}

export const RAISED_DIGITS = '⁰¹²³⁴⁵⁶⁷⁸⁹';

/** Sets the number at the beginning of a raised text apart from what stands before it, as in "10⁻⁶". */
export function raise(text: string): string {
  return text.replace(/^([-−–+]?)(\d+)/, (_, sign: string, digits: string) => {
    const raisedSign = sign === '+' ? '⁺' : sign && '⁻';
    return raisedSign + Array.from(digits, (digit) => RAISED_DIGITS.charAt(Number(digit))).join('');
  });
}
