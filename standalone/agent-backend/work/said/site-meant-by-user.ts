import { type Said, wordsForSecretsIn } from '../../../secrets/secrets-in-messages.ts';
import { splitAtWords } from './whole-words.ts';

const SITE =
  /https?:\/\/(?<host>[^\s/?#]+)|(?<![\p{L}\d@./-])(?<name>(?:[\p{L}\d-]+\.)+\p{L}{2,}|localhost|(?:\d{1,3}\.){3}\d{1,3})(?![\p{L}\d@])/giu;
/** In a message, these are far more often files than sites. */
const FILE_NAME =
  /\.(?:txt|md|pdf|rtf|docx?|xlsx?|pptx?|od[st]|csv|json|xml|ya?ml|html?|css|[jt]sx?|py|sh|sql|log|zip|png|jpe?g|gif|svg|webp|mp[34]|mov|wav|ics|eml)$/i;
const END_OF_SENTENCE = /[.!?](?=\s)|[。！？\n]/g;
const COMMA = /[,;،؛，；、]/g;
const CONJUNCTION = /\s(?:and|then|und|dann|et|puis|y|luego|e|poi|и|затем|ثم)\s/g;
/** In characters. A site that follows so closely belongs to a list, as in "at tea.example and pot.example". */
const CLOSE = 12;
const UNSPACED =
  '\\p{sc=Han}\\p{sc=Hiragana}\\p{sc=Katakana}\\p{sc=Hangul}ー，。、；：！？（）「」『』【】《》';
const BESIDE_UNSPACED = new RegExp(
  `(?<=[a-z\\d])(?=[${UNSPACED}])|(?<=[${UNSPACED}])(?=[a-z\\d])`,
  'giu',
);

/** The sites for which the user has said something. None if it could be for any. */
interface MeantSites {
  sites: string[];
  /** Whether only one of them is meant, and nobody knows which. */
  areUnclear?: boolean;
}

/** A message of the user, read once for the sites that it names. */
export class SaidMessage {
  readonly text: string;
  private readonly lowerCase: string;
  readonly sites: string[];
  /** Where each of the sites stands. */
  private readonly starts: number[];
  private readonly sentenceEnds: number[];
  /** Where parts of sentences end, first for the smallest parts. */
  private readonly partEnds: number[][];
  /** The sites of the question that the message answers. */
  private readonly asked: MeantSites;
  /** The sites for which the answered question asks for a secret. */
  private readonly askedForSecret: MeantSites;

  constructor({ text, question = '' }: Said) {
    this.text = text;
    this.lowerCase = withSpaces(text).toLowerCase();
    const sites = sitesIn(this.lowerCase);
    this.sites = sites.map(({ name }) => name);
    this.starts = sites.map(({ start }) => start);
    this.sentenceEnds = this.placesOf(END_OF_SENTENCE);
    const commas = [...this.sentenceEnds, ...this.placesOf(COMMA).filter(this.isBeforeWords)];
    const all = [...commas, ...this.placesOf(CONJUNCTION).filter(this.isBeforeWords)];
    this.partEnds = [all, commas].map((ends) => ends.sort((one, other) => one - other));
    const asking = question ? new SaidMessage({ text: question }) : null;
    this.asked = { sites: asking?.sites ?? [] };
    this.askedForSecret = asking?.sitesOfSecret() ?? { sites: [] };
  }

  /**
   * Returns, for each time that the message has these words, the sites that it names in the same sentence, or
   * else the last one before. What the words themselves name doesn't count. A secret is only for those in the
   * same part of the sentence if there are any.
   */
  sitesFor(words: string, { isSecret = false } = {}): MeantSites[] {
    const wanted = withSpaces(words).toLowerCase();
    let end = 0;
    return splitAtWords(this.lowerCase, wanted)
      .slice(0, -1)
      .map((before) => {
        const start = end + before.length;
        end = start + wanted.length;
        const found = (isSecret && this.sitesBeside(start, end)) || this.sitesAround(start, end);
        const sites = found.filter((site) => !wanted.includes(site));
        if (sites.length > 0) return { sites };
        return isSecret ? this.askedForSecret : this.asked;
      });
  }

  /** Returns those that stand beside a word such as "password". A secret is only for several if they belong together. */
  private sitesOfSecret(): MeantSites {
    const beside = wordsForSecretsIn(this.lowerCase).flatMap(
      ({ 0: word, index }) => this.sitesBeside(index, index + word.length) ?? [],
    );
    const sites = [...new Set(beside.length > 0 ? beside : this.sites)];
    const names = sites.map((site) => `.${site.replace(/^www\./, '')}`);
    const areTogether = names.some((one) => names.every((other) => other.endsWith(one)));
    return { sites, areUnclear: !areTogether };
  }

  private sitesAround(start: number, end: number): string[] {
    const inSentence = this.sitesBetween(this.sentenceEnds, start, end);
    if (inSentence.length > 0) return inSentence;
    const count = countBelow(this.starts, start);
    return this.sites.slice(Math.max(count - 1, 0), count);
  }

  /** Returns those in the smallest part of the sentence that names any. */
  private sitesBeside(start: number, end: number): string[] | undefined {
    const parts = this.partEnds.map((ends) => this.sitesBetween(ends, start, end));
    return parts.find(({ length }) => length > 0);
  }

  private placesOf(sign: RegExp): number[] {
    return [...this.lowerCase.matchAll(sign)].map(({ index }) => index);
  }

  /** False for what only stands between the sites of a list. */
  private readonly isBeforeWords = (place: number): boolean => {
    const next = this.starts[countBelow(this.starts, place)] ?? Number.POSITIVE_INFINITY;
    return next - place > CLOSE;
  };

  private sitesBetween(ends: number[], start: number, end: number): string[] {
    const { sites, starts } = this;
    const from = ends[countBelow(ends, start) - 1] ?? 0;
    const to = ends[countBelow(ends, end)] ?? this.lowerCase.length;
    return sites.slice(countBelow(starts, from), countBelow(starts, to));
  }
}

/** Some languages are written without spaces, also around addresses and passwords. */
export function withSpaces(text: string): string {
  return text.replace(BESIDE_UNSPACED, ' ');
}

/** Returns how many of the positions, which are in order, come before the limit. */
function countBelow(positions: number[], limit: number): number {
  let low = 0;
  let high = positions.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    if ((positions[middle] ?? 0) < limit) low = middle + 1;
    else high = middle;
  }
  return low;
}

function sitesIn(text: string): { name: string; start: number }[] {
  return [...text.matchAll(SITE)].flatMap(({ index: start, groups: { host, name = '' } = {} }) => {
    if (host) return { name: host.replace(/(?<=^|[\p{L}\d\]])[^\p{L}\d\]]+$/u, ''), start };
    return FILE_NAME.test(name) ? [] : { name, start };
  });
}
