import querystring from 'node:querystring';

/** Whoever reads an address skips such characters, wherever they are. */
const SKIPPED = '\\p{Cc}*';
const SCHEME = `${[...'http'].join(SKIPPED)}${SKIPPED}s?${SKIPPED}:`;
const AT_START = new RegExp(`^[\\s\\p{Cc}]*${SCHEME}`, 'iu');
const IN_TEXT = new RegExp(`${SCHEME}(?:[/\\\\]${SKIPPED})*[^\\s"]+`, 'giu');
/** As in `pageUrl` and `url_to_read`, but not in `security`. */
const IS_ADDRESS = /(?:[Uu][Rr][IiLl]|[Ll]ink|LINK|[Ww]ebsite|[Ww]ebhook)s?(?![a-z])/;
/** Nothing else looks like this. */
const WITH_PARAMETERS = /^\s*(?:[\w-]+\.)+[a-z]{2,}(?::\d+)?\/[^\s?]*\?[^\s=]+=\S*\s*$/i;
/** Arguments with these names may begin with an address and go on with other words. */
const IS_PROSE =
  /(?:text|message|content|body|comment|description|notes?|title|subject|summary|markdown|prompt|query|caption|reply)$/i;
const BETWEEN_ADDRESSES = new RegExp(`(?<![\\s,;|])[\\s,;|]+(?=${SCHEME})`, 'iu');

/**
 * Returns the web addresses in the arguments of a call, as whoever gets them reads them. Arguments that
 * are called an address, such as `pageUrl`, need no `https:` to be one.
 */
export function addressesSentIn(input: unknown, name = ''): string[] {
  if (Array.isArray(input)) return input.flatMap((one) => addressesSentIn(one, name));
  if (typeof input === 'object' && input !== null) {
    return Object.entries(input).flatMap(([key, value]) => [
      ...addressesSentIn(key),
      ...addressesSentIn(value, key),
    ]);
  }
  if (typeof input !== 'string') return [];
  const isCalledAddress = IS_ADDRESS.test(name) || WITH_PARAMETERS.test(input);
  const isOnlyAddress =
    AT_START.test(input) && !(IS_PROSE.test(name) && input.trim().includes(' '));
  const whole =
    isCalledAddress || isOnlyAddress ? input.split(BETWEEN_ADDRESSES).flatMap(readAddress) : [];
  return whole.length > 0 ? whole : (input.match(IN_TEXT) ?? []).flatMap(readAddress);
}

/** Returns the addresses in the parameters and the path of another, and those in them. */
export function addressesWithin(address: string, found = new Set<string>()): string[] {
  const { pathname, search, searchParams, hash } = new URL(address);
  const [inPath = ''] = /https?(?::|%3a).*/i.exec(pathname) ?? [];
  const values = [...searchParams.values(), querystring.unescape(hash.slice(1))];
  if (inPath) values.push(querystring.unescape(inPath) + search);
  for (const value of values) {
    for (const one of addressesSentIn(value.replace(/^\s*[\\/]{2,}/, 'https://'))) {
      if (found.has(one)) continue;
      found.add(one);
      addressesWithin(one, found);
    }
  }
  return [...found];
}

/** Returns nothing for names, paths and addresses of other kinds, such as those of files. */
function readAddress(written: string): string[] {
  const plain = written
    .replace(/\p{Cc}/gu, '')
    .replaceAll('\\', '/')
    .trim();
  const [, scheme, slashes, rest = ''] = /^((?:https?|ftp|wss?):)?(\/*)(.*)$/is.exec(plain) ?? [];
  const isOther = slashes === '/' || /^[\w-]*$|^\.|^mailto:|^[a-z][a-z\d+.-]*:\/\//i.test(rest);
  if (!scheme && isOther) return [];
  const address = `${scheme ?? 'https:'}//${rest}`;
  return URL.canParse(address) ? [address] : [];
}
