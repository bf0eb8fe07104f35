import querystring from 'node:querystring';
import { say } from '../../../texts/index.ts';
import { addressesWithin } from '../said/addresses-in-call.ts';
import type { OutsideWords } from '../said/outside-words.ts';
import { isOwnPage } from '../said/this-computer.ts';
import { type Approval, inOne, partsOf } from '../tools/tool.ts';
import { saysThatItActs } from './button-words.ts';

/** Returns null if the agents have the address from outside, and it only leads somewhere. */
export function approvalToOpen(address: string, outsideWords: OutsideWords): Approval | null {
  if (outsideWords.user.hasAddress(new URL(address))) return null;
  const toTell = outsideWords.hasAddress(address)
    ? []
    : approvalsToTellByAddress(address, outsideWords);
  if (!saysThatItActs(address)) return inOne(toTell);
  const key = `open ${address}`;
  return {
    kind: 'tell',
    ...aboutPage(address),
    question: say('Open an address on {place} that may change something there?', {
      place: placeOf(address),
    }),
    details: address,
    key,
    also: toTell.flatMap((one) => (one.target === address ? saidWith(key, one) : one)),
  };
}

/** Many sites lead on to whatever address stands in theirs, so its site would be told, too. */
function approvalsToTellByAddress(address: string, outsideWords: OutsideWords): Approval[] {
  const others = addressesWithin(address).filter(
    (one) => placeOf(one) !== placeOf(address) && !outsideWords.hasAddress(one),
  );
  return [address, ...others].flatMap((one) => approvalToTellByAddress(one, outsideWords) ?? []);
}

function approvalToTellByAddress(address: string, outsideWords: OutsideWords): Approval | null {
  // The address can have codes of codes.
  const written = querystring.unescape(querystring.unescape(address));
  const site = outsideWords.user.siteOfSecretIn(written, address);
  if (!site) return isOwnPage(address) ? null : approvalToVisit(address);
  const place = placeOf(address);
  return {
    kind: 'misdirect',
    ...aboutPage(address),
    question: say('Open an address on {place} that contains what you said for {site}?', {
      place,
      site,
    }),
    details: address,
    key: `open ${address}`,
  };
}

/**
 * The page would tell its own words to the sites of the addresses, of which there is at least one. The answer holds for
 * the task: the page is loaded again after it.
 */
export function approvalToLoad(
  page: string,
  addresses: string[],
  outsideWords: OutsideWords,
): Approval {
  const parts = addresses.flatMap((address) =>
    partsOf(approvalToOpen(address, outsideWords) ?? approvalToVisit(address)),
  );
  const sites = [...new Set(parts.map(({ target }) => placeOf(target)))].join(', ');
  const question = say('Let the page on {place} load something from {sites}?', {
    place: placeOf(page),
    sites,
  });
  const [first, ...others] = parts.map((part) => ({
    ...part,
    question: part.isAboutOther ? question : part.question,
    // A yes for later tasks would also let agents open pages there.
    lasting: undefined,
    isAboutOther: true,
  }));
  return { ...(first as Approval), also: others };
}

/** The question with this key already says that the site is told something. */
export function saidWith(key: string, toTell: Approval | null): Approval[] {
  if (!toTell) return [];
  const isSaid = /^(tell|visit) /.test(toTell.key);
  return [isSaid ? { ...toTell, coveredBy: key } : toTell];
}

/** Asks only once about each site. Whoever lets agents fill in fields there lets them open its pages, too. */
function approvalToVisit(address: string): Approval {
  const place = placeOf(address);
  return {
    ...approvalToTell(address, address),
    question: say('Open {place}?', { place }),
    key: `visit ${place}`,
    coveredBy: `tell ${place}`,
  };
}

/** Asks only once about each site. */
export function approvalToTell(page: string, words: string): Approval {
  const place = placeOf(page);
  return {
    kind: 'tell',
    ...aboutPage(page),
    question: say('Open pages on {place} and fill in fields there?', { place }),
    details: words,
    key: `tell ${place}`,
    lasting: {},
    isAboutOther: true,
  };
}

export function aboutPage(page: string): Pick<Approval, 'title' | 'target'> {
  return { title: say('Use a web page'), target: page };
}

export function placeOf(page: string): string {
  return new URL(page).host || page;
}
