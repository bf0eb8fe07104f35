import { literalPattern } from '#api/literal-pattern.ts';
import { type Said, saidSecretsIn } from './said-secrets.ts';

const ADDRESS =
  /https?:\/\/(?<host>[^\s/?#]+)|(?<![\p{L}\d@./-])(?<name>(?:[\p{L}\d-]+\.)+\p{L}{2,})(?![\p{L}\d@])/giu;
/** In a message, these are far more often files than sites. */
const FILE_NAME =
  /\.(?:txt|md|pdf|rtf|docx?|xlsx?|pptx?|od[st]|csv|json|xml|ya?ml|html?|css|[jt]sx?|py|sh|sql|log|zip|png|jpe?g|gif|svg|webp|mp[34]|mov|wav|ics|eml)$/i;
const END_OF_SENTENCE = /[.!?](?=\s)|[。！？\n]/g;

/**
 * Returns the site for which the user has said these words if the page belongs to another one. Null if the
 * words were said for this page, or for none in particular.
 */
export function siteMeantInstead(said: Said[], words: string, page: string): string | null {
  if (!words) return null;
  const pattern = new RegExp(`(?<!\\w)${literalPattern(words)}(?!\\w)`, 'gi');
  let meant: string | null = null;
  for (const { text, question = '' } of said) {
    for (const { index } of text.matchAll(pattern)) {
      const around = sitesAround(text, index, index + words.length);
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

/** Returns the sites that the sentence names, or else the last one before it. */
function sitesAround(message: string, start: number, end: number): string[] {
  const before = message.slice(0, start);
  const after = message.slice(end);
  const sentenceStart = [...before.matchAll(END_OF_SENTENCE)].at(-1)?.index ?? 0;
  const [restOfSentence = ''] = after.split(END_OF_SENTENCE, 1);
  const named = [...sitesIn(before.slice(sentenceStart)), ...sitesIn(restOfSentence)];
  return named.length > 0 ? named : sitesIn(before).slice(-1);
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
