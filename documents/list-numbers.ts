/** After the last one, they begin anew as doubled letters: "z", "aa", "bb". */
const LETTERS: Record<string, string> = {
  lowerLetter: 'abcdefghijklmnopqrstuvwxyz',
  upperLetter: 'ABCDEFGHIJKLMNOPQRSTUVWXYZ',
  russianLower: 'абвгдежзиклмнопрстуфхцчшщыэюя',
  russianUpper: 'АБВГДЕЖЗИКЛМНОПРСТУФХЦЧШЩЫЭЮЯ',
  hebrew2: 'אבגדהוזחטיכלמנסעפצקרשת',
  arabicAlpha: 'أبتثجحخدذرزسشصضطظعغفقكلمنهوي',
  arabicAbjad: 'أبجدهوزحطيكلمنسعفصقرشتثخذضظغ',
  ganada: '가나다라마바사아자차카타파하',
  aiueo:
    'アイウエオカキクケコサシスセソタチツテトナニヌネノハヒフヘホマミムメモヤユヨラリルレロワヲン',
  iroha:
    'イロハニホヘトチリヌルヲワカヨタレソツネナラムウヰノオクヤマケフコエテアサキユメミシヱヒモセスン',
  ideographTraditional: '甲乙丙丁戊己庚辛壬癸',
  decimalEnclosedCircle: '①②③④⑤⑥⑦⑧⑨⑩⑪⑫⑬⑭⑮⑯⑰⑱⑲⑳',
};
const ROMAN = Object.entries({
  M: 1000,
  CM: 900,
  D: 500,
  CD: 400,
  C: 100,
  XC: 90,
  L: 50,
  XL: 40,
  X: 10,
  IX: 9,
  V: 5,
  IV: 4,
  I: 1,
});
const HAN_DIGITS = '〇一二三四五六七八九';
/** Higher numbers are written with digits. */
const HIGHEST_IN_WORDS = 999;

/**
 * Writes the number of a paragraph in one of the formats that Word documents name. `pattern` belongs to the
 * format "custom", and begins with the first number: "001, 002, …".
 */
export function writeListNumber(value: number, format: string, pattern = ''): string {
  const letters = LETTERS[format.replace(/(FullWidth|Chinese)$/, '')];
  if (letters && value > 0) {
    const letter = letters.charAt((value - 1) % letters.length);
    return letter.repeat(Math.ceil(value / letters.length));
  }
  if (format === 'upperRoman') return writeRoman(value);
  if (format === 'lowerRoman') return writeRoman(value).toLowerCase();
  if (format === 'decimalZero') return String(value).padStart(2, '0');
  if (format === 'custom') return String(value).padStart(pattern.indexOf(','), '0');
  if (/^(chinese|taiwanese)Counting/.test(format)) return writeChinese(value);
  // Japanese leaves out the one before tens and hundreds, and the zero between them.
  if (format === 'japaneseCounting') return writeChinese(value).replace(/一(?=[十百])|零/g, '');
  if (/^(ideograph|taiwanese|japanese)Digital/.test(format)) return withHanDigits(value);
  return String(value);
}

function writeRoman(value: number): string {
  let rest = value;
  let text = '';
  for (const [sign, worth] of ROMAN) {
    text += sign.repeat(Math.floor(rest / worth));
    rest %= worth;
  }
  return text;
}

function writeChinese(value: number): string {
  if (value < 1 || value > HIGHEST_IN_WORDS) return withHanDigits(value);
  const [hundreds = 0, tens = 0, ones = 0] = Array.from(String(value).padStart(3, '0'), Number);
  const digit = (number: number) => (number > 0 ? HAN_DIGITS.charAt(number) : '');
  return [
    hundreds > 0 && `${digit(hundreds)}百`,
    hundreds > 0 && tens === 0 && ones > 0 && '零',
    // Eleven is "ten one", but 111 has "one ten one".
    tens > 0 && `${tens === 1 && hundreds === 0 ? '' : digit(tens)}十`,
    digit(ones),
  ]
    .filter(Boolean)
    .join('');
}

const withHanDigits = (value: number) =>
  String(value).replace(/\d/g, (digit) => HAN_DIGITS.charAt(Number(digit)));
