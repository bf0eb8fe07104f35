import type { Said } from '../../../secrets/said-secrets.ts';
import { splitAtWords } from './whole-words.ts';

const SITE =
  /https?:\/\/(?<host>[^\s/?#]+)|(?<![\p{L}\d@./-])(?<name>(?:[\p{L}\d-]+\.)+\p{L}{2,})(?![\p{L}\d@])/giu;
/** In a message, these are far more often files than sites. */
const FILE_NAME =
  /\.(?:txt|md|pdf|rtf|docx?|xlsx?|pptx?|od[st]|csv|json|xml|ya?ml|html?|css|[jt]sx?|py|sh|sql|log|zip|png|jpe?g|gif|svg|webp|mp[34]|mov|wav|ics|eml)$/i;
const END_OF_SENTENCE = /[.!?](?=\s)|[。！？\n]/g;

/** A message of the user, read once for the sites that it names. */
export class SaidMessage {
  readonly text: string;
  private readonly lowerCase: string;
  readonly sites: string[];
  /** Where each of the sites stands. */
  private readonly starts: number[];
  private readonly sentenceEnds: number[];
  /** Those of the question that the message answers. */
  private readonly asked: string[];

  constructor({ text, question = '' }: Said) {
    this.text = text;
    this.lowerCase = text.toLowerCase();
    const sites = sitesIn(this.lowerCase);
    this.sites = sites.map(({ name }) => name);
    this.starts = sites.map(({ start }) => start);
    this.sentenceEnds = [...this.lowerCase.matchAll(END_OF_SENTENCE)].map(({ index }) => index);
    this.asked = sitesIn(question.toLowerCase()).map(({ name }) => name);
  }

  /**
   * Returns, for each time that the message has these words, the sites that it names in the same sentence, or
   * else the last one before. What the words themselves name doesn't count.
   */
  sitesFor(words: string): string[][] {
    const wanted = words.toLowerCase();
    let end = 0;
    return splitAtWords(this.lowerCase, wanted)
      .slice(0, -1)
      .map((before) => {
        const start = end + before.length;
        end = start + wanted.length;
        const around = this.sitesAround(start, end).filter((site) => !wanted.includes(site));
        return around.length > 0 ? around : this.asked;
      });
  }

  private sitesAround(start: number, end: number): string[] {
    const { sites, starts, sentenceEnds } = this;
    const from = sentenceEnds[countBelow(sentenceEnds, start) - 1] ?? 0;
    const to = sentenceEnds[countBelow(sentenceEnds, end)] ?? this.lowerCase.length;
    const first = countBelow(starts, from);
    const inSentence = sites.slice(first, countBelow(starts, to));
    return inSentence.length > 0 ? inSentence : sites.slice(Math.max(first - 1, 0), first);
  }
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
    if (host) return { name: host.replace(/[^\p{L}\d\]]+$/u, ''), start };
    return FILE_NAME.test(name) ? [] : { name, start };
  });
}
