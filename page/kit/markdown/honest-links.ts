/** An address with its beginning, which can stand anywhere in a text. */
const WHOLE_ADDRESS = /(?:https?:|www\.)\S+/giu;
/** The name of a site, alone or with a path. Without these endings, most such texts are files or code. */
const SITE =
  /^(?:[\p{L}\p{M}\d-]+\.)+(?:com|org|net|edu|gov|info|biz|app|dev|bank|shop|store|online|site|example|(?!(?:cc|cs|db|ex|go|gz|hs|is|js|kt|md|mk|ml|mm|pl|pm|py|rb|rs|sh|so|tf|ts|vb)(?!\p{L}))\p{L}{2})(?:[:/?#]\S*)?$/iu;

/** Returns what a link says. Where that is an address of another site than it leads to, it says the real one. */
export function honestText(text: string, target: string): string {
  if (!URL.canParse(target)) return text;
  const real = new URL(target);
  // A name for signing in can look like a site, as in "https://bank.example@evil.example".
  real.username = '';
  real.password = '';
  const { href } = real;
  // Nobody sees these, but they would part an address.
  const seen = text.replace(/\p{Cf}/gu, '').trim();
  const asHonest = (address: string) => (isSameSite(address, href) ? address : href);
  const honest = SITE.test(seen) ? asHonest(seen) : seen.replace(WHOLE_ADDRESS, asHonest);
  return honest === seen ? text : honest;
}

function isSameSite(shown: string, target: string): boolean {
  const address = /^https?:/i.test(shown) ? shown : `https://${shown}`;
  if (!URL.canParse(address) || new URL(address).username) return false;
  const [one, other] = [address, target].map(
    (all) => `.${new URL(all).hostname.replace(/^www\./, '')}`,
  ) as [string, string];
  return one.endsWith(other) || other.endsWith(one);
}
