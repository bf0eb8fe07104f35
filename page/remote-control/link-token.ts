/** Returns a link's secret, from its fragment, which browsers never send, or else from its query. */
export function parseRemoteControlLinkToken(url: string): string {
  const [address = '', fragment = ''] = url.split('#');
  const query = address.slice(address.indexOf('?') + 1);
  return tokenIn(fragment) || (address.includes('?') && tokenIn(query)) || '';
}

function tokenIn(parameters: string): string | null {
  return new URLSearchParams(parameters).get('t');
}
