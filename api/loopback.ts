/**
 * Whether a host, with or without its port, can only be this computer. Any site can make one of its
 * own names point here, and a service that answers requests for such a name answers that site.
 */
export function isLoopbackHost(host: string): boolean {
  return /^(([a-z0-9-]+\.)*localhost|127\.0\.0\.1|\[::1\])(:\d+)?$/i.test(host);
}
