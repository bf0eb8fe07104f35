import { type Said, saidSecretsIn } from '../../../secrets/said-secrets.ts';
import { splitAtWords } from './whole-words.ts';

const ADDRESS =
  /https?:\/\/(?<host>[^\s/?#]+)|(?<![\p{L}\d@./-])(?<name>(?:[\p{L}\d-]+\.)+\p{L}{2,})(?![\p{L}\d@])/giu;
/** In a message, these are far more often files than sites. */
const FILE_NAME =
  /\.(?:txt|md|pdf|rtf|docx?|xlsx?|pptx?|od[st]|csv|json|xml|ya?ml|html?|css|[jt]sx?|py|sh|sql|log|zip|png|jpe?g|gif|svg|webp|mp[34]|mov|wav|ics|eml)$/i;
const END_OF_SENTENCE = /[.!?](?=\s)|[。！？\n]/;
/** Takes the words' place, so that nothing in them counts as a site or as the end of a sentence. */
const WORDS = '#\0';

/**
 * Returns the site for which the user has said these words if the page belongs to another one. Null if the
 * words were said for this page, or for none in particular.
 */
export function siteMeantInstead(said: Said[], words: string, page: string): string | null {
  if (!words) return null;
  let meant: string | null = null;
  for (const { text, question = '' } of said) {
    for (const around of sitesAround(text, words)) {
      const sites = around.length > 0 ? around : sitesIn(question);
      const [site] = sites;
      if (!site || sites.some((one) => belongsTo(page, one))) return null;
      meant = site;
    }
  }
  return meant;
}

/** The same for a secret, also if it is only a part of the text or written in another way. */
export function siteOfSecretIn(text: string, said: Said[], page: string): string | null {
  const sites = saidSecretsIn(text, said).map((secret) => siteMeantInstead(said, secret, page));
  return sites.find((site) => site !== null) ?? null;
}

/** Returns the sites that each sentence with the words names, or else the last one before it. */
function sitesAround(message: string, words: string): string[][] {
  const parts = splitAtWords(message.toLowerCase(), words.toLowerCase());
  if (parts.length === 1) return [];
  let last: string[] = [];
  return parts
    .join(WORDS)
    .split(END_OF_SENTENCE)
    .flatMap((sentence) => {
      const named = sitesIn(sentence);
      const around = named.length > 0 ? named : last;
      last = around.slice(-1);
      return sentence.includes(WORDS) ? [around] : [];
    });
}

function sitesIn(text: string): string[] {
  return [...text.matchAll(ADDRESS)].flatMap(({ groups: { host, name = '' } = {} }) => {
    if (host) return host.replace(/[^\p{L}\d\]]+$/u, '').toLowerCase();
    return FILE_NAME.test(name) ? [] : name.toLowerCase();
  });
}

function belongsTo(page: string, site: string): boolean {
  const { host, hostname } = new URL(page);
  const [one, other] = [site.includes(':') ? host : hostname, site].map(
    (name) => `.${name.replace(/^www\./, '')}`,
  ) as [string, string];
  return one.endsWith(other) || other.endsWith(one);
}
