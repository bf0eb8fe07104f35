import { type Said, secretsIn } from '../../../secrets/secrets-in-messages.ts';
import { formsOf, type SecretForms, searchFor } from './encoded-secrets.ts';
import { KnownAddresses } from './known-addresses.ts';
import { SaidMessage, withSpaces } from './site-meant-by-user.ts';
import { hasWords } from './whole-words.ts';

/** What the user has said in a session. Each message is read once, when it comes. */
export class UserWords {
  readonly messages: SaidMessage[] = [];
  /** How many of them were said before this task. */
  earlierCount = 0;
  private readonly addresses = new KnownAddresses();
  private readonly secrets = new Map<string, SecretForms>();

  constructor(messages: readonly string[]) {
    for (const text of messages) this.add({ text });
  }

  add(said: Said): void {
    this.messages.push(new SaidMessage(said));
    this.addresses.addFrom(withSpaces(said.text));
    for (const secret of secretsIn(said)) this.secrets.set(secret, formsOf(secret));
  }

  has(words: string): boolean {
    // People in a hurry write names without capitals. Any other change of case could be a code.
    const asName = (text: string) =>
      text.replace(/(?<![\p{L}\p{M}\d_'’])\p{L}/gu, (letter) => letter.toUpperCase());
    const text = this.messages.map((message) => message.text).join('\n');
    if (hasWords(text, words)) return true;
    return asName(words) === words && hasWords(asName(text), words);
  }

  hasAddress(address: URL): boolean {
    return this.addresses.has(address);
  }

  /** Whether the user has named the site of the page. */
  hasSite(page: string): boolean {
    return this.messages.some(({ sites }) => sites.some((site) => belongsTo(page, site)));
  }

  /**
   * Returns the site for which the user has said these words if the page belongs to another one. Null if the
   * words were said for this page, or for none in particular.
   */
  siteMeantInstead(words: string, page: string | null, how?: { isSecret: boolean }): string | null {
    const wanted = words.trim();
    if (!wanted) return null;
    let meant: string | null = null;
    for (const message of this.messages) {
      for (const { sites, areUnclear } of message.sitesFor(wanted, how)) {
        const [site] = sites;
        const isForPage = page && !areUnclear && sites.some((one) => belongsTo(page, one));
        if (!site || isForPage) return null;
        meant = areUnclear ? sites.join(', ') : site;
      }
    }
    return meant;
  }

  /**
   * Like `siteMeantInstead`, but for a secret, also if it is only a part of the text or written in another way.
   * `page` is null for somebody who is no site.
   */
  siteOfSecretIn(text: string, page: string | null): string | null {
    return this.siteOfSecrets(this.secretsIn(text), page);
  }

  /** Like `siteOfSecretIn`, for some of `secretsIn`. */
  siteOfSecrets(secrets: string[], page: string | null): string | null {
    const sites = secrets.map((secret) => this.siteMeantInstead(secret, page, { isSecret: true }));
    return sites.find((site) => site !== null) ?? null;
  }

  /** Returns what is in the text of the passwords, keys and the like that the user has said. */
  secretsIn(text: string): string[] {
    const isThere = searchFor(text);
    return [...this.secrets].filter(([, forms]) => isThere(forms)).map(([secret]) => secret);
  }
}

function belongsTo(page: string, site: string): boolean {
  const { host, hostname } = new URL(page);
  const [one, other] = [site.includes(':') ? host : hostname, inAddress(site)].map(
    (name) => `.${name.replace(/^www\./, '').replace(/^127\.0\.0\.1(?=$|:)/, 'localhost')}`,
  ) as [string, string];
  return one.endsWith(other) || other.endsWith(one);
}

/** Returns the name of a site as it stands in addresses, which have only English letters. */
function inAddress(site: string): string {
  const address = `http://${site}`;
  return /[^\0-\x7f]/.test(site) && URL.canParse(address) ? new URL(address).host : site;
}
