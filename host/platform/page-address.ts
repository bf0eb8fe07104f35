/**
 * The page's stores hang on its origin, so it is the same at every start, whatever ports are free.
 * Nothing listens there: the window answers its requests from disk.
 */
export const PAGE_ORIGIN = 'https://quelix.app.internal';

export function isPageAddress(address: string): boolean {
  return address === PAGE_ORIGIN || address.startsWith(`${PAGE_ORIGIN}/`);
}
