import type { Browser, CDPSession } from 'puppeteer-core';

/** A tab as the browser tells about it, or a frame that has a process of its own. */
export interface Watched {
  browser: Browser;
  session: CDPSession;
  /** The id of the tab or frame. A tab shares it with its main frame. */
  id: string;
  /** The page that it shows or is about to show. */
  page: string;
  /** The tab around a frame. */
  tab?: Watched;
  /** The id of the page around it, or of the one that has opened it. They can send each other messages. */
  partner?: string;
  /** Where its own page wanted to go. Its partner, and the user, can send it elsewhere. */
  wanted: Set<string>;
  /** Whether it shows that a page couldn't be loaded. The browser tries again by itself. */
  hasFailed?: boolean;
  /** Limits the connections of its next pages. */
  policyScript?: string;
}

export function withoutFragment(address: string): string {
  return address.replace(/#.*/, '');
}
