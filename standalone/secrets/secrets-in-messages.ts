/** Something that the user has written. */
export interface Said {
  text: string;
  /** The agent's question, if the text answers one. */
  question?: string;
}

/** What is secret, in all languages of the page. */
const SECRET =
  'pass(?:wor[dt]|code|phrase)|\\bpin\\b|\\bsecret|api[ -]?key|kennwort|contraseña|mot de passe|парол|パスワード|暗証番号|비밀번호|암호|密码|密碼|口令|كلمة (?:المرور|السر)';
const LOGIN =
  '\\b(?:log|sign)(?:ged)?[ -]?in|\\b(?:token|key|schlüssel|clave|clé|chiave)\\b|anmeld|einlogg|inici\\p{L}+ sesión|connecte|acced|войти|войди|вход|ключ|ログイン|로그인|登录|登錄|登入|تسجيل الدخول';
const SPEAKS_OF_SECRET = new RegExp(`${SECRET}|${LOGIN}`, 'iu');
const IS_CALLED_SECRET = new RegExp(SECRET, 'iu');

/** Also as in "password for bank.example". The limits keep it fast in any text. */
const NOUN = `(?:${SECRET})\\p{L}{0,9}(?:[ -](?:number|code))?(?:\\s{1,9}\\p{L}{1,9}\\s{1,9}[^\\s.]{1,60}\\.\\S{1,60})?`;
const WORD = '((?:[^\\s"“”„«»「」,;!?]|[!?](?=[\\p{L}\\d])){1,99})';
const IS = '(?:[:=—"“„«「]|\\s(?:is|ist|est|es|è)\\s|[は는은是为為])';
const PART_ENDS =
  '[.,;!?]*(?:\\s*$|\\s*\\n)|[.,;!?]+\\s|\\s+(?:(?:and|then|und|dann|et|puis|y|e|и)\\s|\\p{sc=Han}|\\p{sc=Hiragana})';
const NAMED = [
  // Several words.
  `${NOUN}\\s{0,9}(?:${IS})?\\s{0,9}["“„«「]([^"“”„«»「」\\n]{1,99})["”“»」]`,
  `${NOUN}\\s*${IS}\\s*["“„«「]?${WORD}`,
  `${NOUN}\\s+(?=\\S{0,99}\\d)${WORD}`,
  // As in "with the password tulips", but not "the password manager of my bank".
  `${NOUN}\\s+${WORD}(?=${PART_ENDS})`,
].map((pattern) => new RegExp(pattern, 'giu'));
/** These words often follow "password", as in "a password field". */
const ORDINARY =
  /^(?:again|box|check|fields?|first|form|generator|hash(?:es)?|here|input|links?|managers?|now|page|please|policy|prompt|reset|rules|screen|there|today|too|twice|wrong)$/i;
/** These languages write without spaces, but not around a password. */
const UNSPACED = /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}ー]+/gu;

const BETWEEN_WORDS = /[\s"“”„«»「」,;:=/|()]+/;
/** Addresses of any kind, and files. */
const PUBLIC_NAME = /^https?:|\S\.\p{L}{2,}\d?(?:[/:?#]|\W*$)/iu;
const HAS_SIGNS = /[\p{L}\d][^\p{L}\p{M}\d.'’‑-]+[\p{L}\d]/u;
const AMOUNT = /^\d+\p{L}{1,3}$/u;
/** Shorter ones would be found everywhere. */
const SHORTEST = 4;

/** Whether it may contain a secret, of whatever form. */
export function speaksOfSecret({ text, question = '' }: Said): boolean {
  return SPEAKS_OF_SECRET.test(`${question}\n${text}`);
}

/** Returns the passwords, keys and the like that have probably been said. */
export function secretsIn(said: Said): string[] {
  if (!speaksOfSecret(said)) return [];
  const { text, question } = said;
  const strange = withSpaces(text)
    .split(/\s+/)
    .filter((word) => !PUBLIC_NAME.test(word))
    .flatMap((word) => word.split(BETWEEN_WORDS))
    .filter((word) => HAS_SIGNS.test(word) || isMixed(word));
  // Whoever is asked for a password often answers with nothing else.
  const answer = question && !/\s/.test(text.trim()) ? [text.trim()] : [];
  return [...new Set([...namedSecretsIn(text), ...withoutSignsAround([...strange, ...answer])])];
}

/** Returns only what the text itself calls secret, as in "the password tulips". */
export function namedSecretsIn(text: string): string[] {
  const spaced = withSpaces(text);
  const named = NAMED.flatMap((pattern) =>
    [...spaced.matchAll(pattern)].map(([, word = '']) => word),
  );
  return withoutSignsAround(named).filter((word) => !ORDINARY.test(word));
}

/** Returns the words in a text that call something secret. */
export function wordsForSecretsIn(text: string): RegExpExecArray[] {
  return [...text.matchAll(new RegExp(SECRET, 'giu'))];
}

/** Whether a field with this name is for a secret. */
export function isCalledSecret(name: string): boolean {
  return IS_CALLED_SECRET.test(name);
}

/** Leaves out what is too short. */
function withoutSignsAround(words: string[]): string[] {
  return words
    .map((word) => word.replace(/^['‘`*]+|(?<!['’`*.,;!?])['’`*.,;!?]+$/g, ''))
    .filter((word) => lettersOf(word).length >= SHORTEST);
}

function withSpaces(text: string): string {
  return text.replace(UNSPACED, ' $& ');
}

function isMixed(word: string): boolean {
  return /\d/.test(word) && /\p{L}/u.test(word) && !AMOUNT.test(word);
}

/** What stays of a text when other signs are put between its letters. */
export function lettersOf(text: string): string {
  return text
    .normalize('NFKC')
    .replace(/[^\p{L}\d]/gu, '')
    .toLowerCase();
}
