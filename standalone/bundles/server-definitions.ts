import { decodeText } from '#api/decode-text.ts';
import { isRecord } from '#api/json.ts';
import { isBundleReference } from '#api/workspace-bundles.ts';

/** A value in a definition of MCP servers. */
interface Value {
  /** For example "mcpServers.oven.args[1]". */
  place: string;
  /** The value's key, or the option before it. */
  name: string;
  text: string;
}

export interface FoundSecret {
  place: string;
  /** A name for the placeholder that should be there. */
  slot: string;
}

/** Words at the end of a name whose value is probably secret. */
const SECRET_WORDS = [
  '(^|_)(API|AUTH|ACCESS|SECRET)?_?(TOKEN|SECRETS?|CREDENTIALS?|AUTHORIZATION|COOKIE|(?<!PUBLIC_)KEY)',
  '(^|_)(DB)?(PASS|PWD|PW)',
  '(^|_)(PAT|JWT|API_?KEYS)',
  // Also without a gap before it, as in "PGPASSWORD".
  '(PASSWORD|PASSWD|PASSPHRASE)',
];
const SECRET_NAME = new RegExp(`(${SECRET_WORDS.join('|')})(_?\\d+|_(PROD|STAGING|TEST|DEV))?$`);
/** Settings such as "--api-key=…", "X-Key: …" and "?token=…". */
const SETTING = /(?<![\w-])([\w-]+)\s*[=:]\s*(?=([^\s&]{1,99}))/g;
/** A long mixture of letters and digits, which neither belongs to a path nor names a version. */
const RANDOM = /(?<![^\s=_-])(?=[a-z]*\d)(?=\d*[a-z])[a-z\d]{20,}(?![^\s=._+-])/i;
const PRIVATE_KEY = 'PRIVATE KEY-----';
/** The key itself follows, unlike in a program that only looks for keys. */
const WHOLE_PRIVATE_KEY =
  /^\s*-----BEGIN [A-Z ]*PRIVATE KEY-----|PRIVATE KEY-----(\s|\\[rn])+[\w+/]/;
const PASSWORD_IN_ADDRESS = /:\/\/[^\s/?#:@]*:[^\s/?#@]+@/;

/** Returns the references to files of the bundle. */
export function filesNamedIn(definition: Uint8Array): string[] {
  const texts = (readValues(definition) ?? []).map(({ text }) => text);
  return texts.filter(isBundleReference);
}

/** Returns the values that look secret, or null if the file can't be read as a definition. */
export function secretsIn(definition: Uint8Array): FoundSecret[] | null {
  const values = readValues(definition);
  if (!values) return null;
  return values.flatMap(({ place, name, text }) => {
    const open = text.replace(/\$\{[^}]*\}/g, '');
    // A name doesn't make the text around a placeholder secret, such as "Bearer ".
    const settings = open === text ? [[name, text], ...settingsIn(text)] : [];
    const secret = settings.find(([key = '', value = '']) => isSecret(key, value));
    const looksSecret =
      RANDOM.test(open) || PASSWORD_IN_ADDRESS.test(open) || open.includes(PRIVATE_KEY);
    if (!secret && !looksSecret) return [];
    return [{ place, slot: toVariable(secret?.[0] ?? name) || 'API_KEY' }];
  });
}

function settingsIn(text: string): string[][] {
  return [...text.matchAll(SETTING)].map(([, name = '', value = '']) => [name, value]);
}

function isSecret(name: string, value: string): boolean {
  // Another option may follow, such as "--verbose".
  const isPlain = /^(|--?[a-z][\w-]*|true|false|\d{1,5})$/i.test(value) || isBundleReference(value);
  // The name of passwords is also that of the folder in which a program runs.
  const isFolder = /^(OLD)?PWD$/.test(name) && /[\\/$]/.test(value);
  return !isPlain && !isFolder && isSecretName(name);
}

/** Whether a setting or variable of this name probably has a secret value. */
export function isSecretName(name: string): boolean {
  return SECRET_NAME.test(toVariable(name));
}

export function containsPrivateKey(file: Uint8Array): boolean {
  const bytes = Buffer.from(file.buffer, file.byteOffset, file.byteLength);
  return bytes.includes(PRIVATE_KEY) && WHOLE_PRIVATE_KEY.test(bytes.toString('latin1'));
}

/** Writes "--apiKey" and "Api-Key" as "API_KEY". */
function toVariable(name: string): string {
  const words = name.replace(/([a-z\d])([A-Z])/g, '$1_$2').split(/[^A-Za-z\d]+/);
  return words.filter(Boolean).join('_').toUpperCase();
}

function readValues(definition: Uint8Array): Value[] | null {
  try {
    const json: unknown = JSON.parse(decodeText(definition));
    return isRecord(json) ? valuesIn(json) : null;
  } catch {
    return null;
  }
}

function valuesIn(given: unknown, place = '', name = ''): Value[] {
  if (typeof given === 'string' || typeof given === 'number') {
    return [{ place, name, text: String(given) }];
  }
  if (Array.isArray(given)) {
    return given.flatMap((one, index) => {
      const option = String(given[index - 1] ?? '');
      return valuesIn(one, `${place}[${index}]`, option.startsWith('-') ? option : '');
    });
  }
  return Object.entries(isRecord(given) ? given : {}).flatMap(([key, one]) =>
    valuesIn(one, place ? `${place}.${key}` : key, key),
  );
}
