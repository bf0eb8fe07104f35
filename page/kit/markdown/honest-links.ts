/** An address with its beginning, which can stand anywhere in a text. */
const WHOLE_ADDRESS = /(?:https?:|www\.)\S+/giu;
/** The name of a site, alone or with a path. Without these endings, most such texts are files or code. */
const SITE =
  /^(?:[\p{L}\p{M}\d-]+\.)+(?:com|org|net|edu|gov|info|biz|app|dev|bank|shop|store|online|site|example|(?!(?:cc|cs|db|go|gz|is|js|md|pl|py|rb|rs|sh|so|ts)(?!\p{L}))\p{L}{2})(?:[:/?#]\S*)?$/iu;

/** Returns what a link says. Where that is an address of another site than it leads to, it says the real one. */
export function honestText(text: string, target: string): string {
  if (!URL.canParse(target)) return text;
  const { href } = new URL(target);
  // Nobody sees these, but they would part an address.
  const seen = text.replace(/\p{Cf}/gu, '').trim();
  const asHonest = (address: string) => (isSameSite(address, href) ? address : href);
  const honest = SITE.test(seen) ? asHonest(seen) : seen.replace(WHOLE_ADDRESS, asHonest);
  return honest === seen ? text : honest;
}

function isSameSite(shown: string, target: string): boolean {
  const address = /^https?:/i.test(shown) ? shown : `https://${shown}`;
  if (!URL.canParse(address)) return false;
  const [one, other] = [address, target].map(
    (all) => `.${new URL(all).hostname.replace(/^www\./, '')}`,
  ) as [string, string];
  return one.endsWith(other) || other.endsWith(one);
}
