const LONGEST_TITLE = 100;
const SIGNS: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', '#39': "'" };

export function isWebPage(text: string): boolean {
  return /^\s*</.test(text) && /<(!doctype html|html|title)\b/i.test(text);
}

export function hasWebPage({ headers }: Response): boolean {
  return (headers.get('content-type') ?? '').includes('text/html');
}

/** Companies' proxies and filters say there who they are. Empty if there is none. */
export function titleOf(page: string): string {
  const [, title = ''] = /<title[^<>]*>([^<]*)/i.exec(page) ?? [];
  return title
    .replace(/&(\w+|#39);/g, (whole, name) => SIGNS[name] ?? whole)
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, LONGEST_TITLE);
}
