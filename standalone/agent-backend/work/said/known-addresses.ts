/** These stand around addresses in a text, and aren't part of any. */
const BETWEEN = /[\s<>"“”„«»「」`|\\]+|[,;](?=https?:)/i;
/** Whatever stands before it. */
const WITH_SCHEME = /https?:\/\/.+/i;
/** Also matches the names of many files. */
const WITHOUT_SCHEME =
  /(?<![\p{L}\p{M}\d@._%/?#&-])(?:[^\s/?#@]{1,64}@)?(?:localhost|(?:[\p{L}\p{M}\d_-]+\.)+[\p{L}\p{M}\d-]+|[\p{L}\d-]+(?=:\d)|\[[\da-f:.]+\])(?::\d+)?(?:[/?#].*|$)/iu;
/** A sign that isn't part of the address before it, such as a full stop or the end of a link in Markdown. */
const SIGN_BEHIND = /[^\p{L}\p{M}\d/]$/u;
const MOST_SIGNS_BEHIND = 5;
/** Anything longer is data. */
const LONGEST = 5000;
/** Links of search engines lead through one or two others. */
const DEEPEST = 3;

/**
 * Web addresses that somebody has named. With each of them, those above it are known, and those that its
 * parameters contain.
 */
export class KnownAddresses {
  private readonly keys = new Set<string>();

  /** Adds all addresses in a text, or only those that are accepted. */
  addFrom(text: string, accepts: (address: URL) => boolean = () => true): void {
    for (const address of addressesIn(text)) this.add(address, accepts);
  }

  has(address: URL): boolean {
    return this.keys.has(keysOf(address)[0]);
  }

  private add(address: URL, accepts: (address: URL) => boolean, depth = 0): void {
    const keys = keysOf(address);
    if (!accepts(address) || this.keys.has(keys[0])) return;
    for (const key of keys) this.keys.add(key);
    if (depth === DEEPEST) return;
    const [, inPath = ''] = /.(https?:\/\/?.+)/i.exec(address.pathname) ?? [];
    for (const value of [...address.searchParams.values(), inPath]) {
      const inner = parse(value);
      if (inner) this.add(inner, accepts, depth + 1);
    }
  }
}

/** Returns what could be web addresses, each also without the signs behind it. */
export function addressesIn(text: string): URL[] {
  // Some programs write slashes like this.
  const words = text.replaceAll('\\/', '/').split(BETWEEN);
  return words.flatMap((word) => {
    if (word.length > LONGEST) return [];
    const found: URL[] = [];
    let written = word;
    for (let signs = 0; /[.:]./.test(written) && signs <= MOST_SIGNS_BEHIND; signs++) {
      const address = parse(written);
      if (address) found.push(address);
      if (!SIGN_BEHIND.test(written)) break;
      written = written.slice(0, -1);
    }
    return found;
  });
}

function parse(written: string): URL | null {
  const [whole] = WITH_SCHEME.exec(written) ?? [];
  const [bare] = whole ? [] : (WITHOUT_SCHEME.exec(written) ?? []);
  const address = whole ?? `https://${bare}`;
  return (whole || bare) && URL.canParse(address) ? new URL(address) : null;
}

/**
 * Returns what tells the address from all others, and then the same for those above it. People leave out the
 * scheme, "www" and the last slash.
 */
function keysOf(address: URL): [string, ...string[]] {
  const { username, password, hostname, port, pathname, search, hash } = address;
  const user = username || password ? `${username}:${password}@` : '';
  const name = hostname.replace(/^www\./, '');
  const end = port && `:${port}`;
  const path = pathname.replace(/\/$/, '');
  const folders = [...path.matchAll(/\//g)].map(({ index }) => path.slice(0, index));
  const isNumber = /^[\d.]+$|^\[/.test(name);
  const domains = isNumber
    ? []
    : [...name.matchAll(/\.(?=.*\.)/g)].map(({ index }) => name.slice(index + 1));
  return [
    `${user}${name}${end}${path}${search}${hash}`,
    `${user}${name}${end}${path}${search}`,
    `${user}${name}${end}${path}`,
    ...[path, ...folders].map((folder) => name + end + folder),
    ...domains.map((domain) => domain + end),
  ];
}
