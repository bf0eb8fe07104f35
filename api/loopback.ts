/**
 * Whether a host, with or without its port, can only be this computer. Any site can make a name of its
 * own lead here; a service that answers such a name answers that site.
 */
export function isLoopbackHost(host: string): boolean {
  return /^(([a-z0-9-]+\.)*localhost|127\.0\.0\.1|\[::1\])(:\d+)?$/i.test(host);
}
