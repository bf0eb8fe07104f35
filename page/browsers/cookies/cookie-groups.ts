import type { CookieDomain } from '#api/backend.ts';

export interface CookieGroup {
  mainDomain: string;
  subdomains: CookieDomain[];
  totalCookies: number;
}

/** By the last two parts of their names, sorted by these. */
export function groupCookies(domains: CookieDomain[]): CookieGroup[] {
  const groups = new Map<string, CookieDomain[]>();
  for (const entry of domains) {
    const mainDomain = mainDomainOf(entry.domain);
    groups.set(mainDomain, [...(groups.get(mainDomain) ?? []), entry]);
  }
  return [...groups]
    .map(([mainDomain, subdomains]) => ({
      mainDomain,
      subdomains,
      totalCookies: countCookies(subdomains),
    }))
    .sort((one, other) => one.mainDomain.localeCompare(other.mainDomain));
}

export function countCookies(domains: CookieDomain[]): number {
  return domains.reduce((sum, { cookie_count }) => sum + cookie_count, 0);
}

function mainDomainOf(domain: string): string {
  const labels = domain.replace(/^\./, '').split('.');
  // The numbers of an address belong together.
  return /^[\d.]+$/.test(domain) ? domain : labels.slice(-2).join('.');
}
