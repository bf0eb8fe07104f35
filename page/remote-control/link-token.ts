/** The secret of a link: in the fragment, which browsers send to nobody, or else in the query. */
export function parseRemoteControlLinkToken(url: string): string {
  const [address = '', fragment = ''] = url.split('#');
  const query = address.slice(address.indexOf('?') + 1);
  return tokenIn(fragment) || (address.includes('?') && tokenIn(query)) || '';
}

function tokenIn(parameters: string): string | null {
  return new URLSearchParams(parameters).get('t');
}
