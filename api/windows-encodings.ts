const BY_SCRIPT: Record<string, string> = {
  Cyrl: 'windows-1251',
  Grek: 'windows-1253',
  Hebr: 'windows-1255',
  Arab: 'windows-1256',
  Thai: 'windows-874',
  Jpan: 'shift_jis',
  Kore: 'euc-kr',
  Hans: 'gb18030',
  Hant: 'big5',
};
/** Those of the languages with Latin letters that windows-1252 lacks. */
const BY_LANGUAGE: Record<string, string> = {
  ...Object.fromEntries(
    ['cs', 'sk', 'pl', 'hu', 'sl', 'hr', 'bs', 'sr', 'ro', 'sq'].map((one) => [
      one,
      'windows-1250',
    ]),
  ),
  tr: 'windows-1254',
  az: 'windows-1254',
  et: 'windows-1257',
  lv: 'windows-1257',
  lt: 'windows-1257',
  vi: 'windows-1258',
};

/** Returns the encoding that programs on Windows use where people speak this language, or else the system's. */
export function windowsEncoding(locale = systemLocale()): string {
  const { language, script = '' } = new Intl.Locale(locale).maximize();
  return BY_SCRIPT[script] ?? BY_LANGUAGE[language] ?? 'windows-1252';
}

/** Elsewhere, a browser may only tell the language of its own texts. */
function systemLocale(): string {
  const told = typeof navigator === 'object' && navigator.language;
  return told || Intl.DateTimeFormat().resolvedOptions().locale;
}

/**
 * Letters, Hebrew, Arabic and Thai vowel marks, Thai digits and signs, and what only a text has that was read in
 * the wrong encoding.
 */
const WORD = /[\p{L}\u05B0-\u05C2\u064B-\u0652\u0E31-\u0E3A\u0E47-\u0E5B\p{Co}\uFFFD\x80-\x9F]+/gu;
const LATIN = /\p{scx=Latin}/gu;
const WRONG = /[\p{Co}\uFFFD\x80-\x9F]/gu;

/**
 * Whether a text was read in its own encoding. Otherwise, foreign letters stand in Latin words: the German
 * "Größe" reads "GrцЯe" in the encoding of Russian systems.
 */
export function makesSense(text: string): boolean {
  let doubtful = 0;
  let sound = 0;
  for (const [word] of text.matchAll(WORD)) {
    const [latin = 0, wrong = 0] = [LATIN, WRONG].map((kind) => word.match(kind)?.length ?? 0);
    const foreign = [...word].length - latin - wrong;
    // A single letter can also be a sign, such as that of a currency.
    if (foreign > Math.max(latin, 1)) sound += foreign;
    else doubtful += foreign;
    doubtful += wrong;
  }
  return doubtful === 0 || sound > doubtful;
}
