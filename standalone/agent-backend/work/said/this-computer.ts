import { networkInterfaces } from 'node:os';
import { isLoopbackHost } from '#api/loopback.ts';

/** Whether a server on this computer answers there. Agents may have written its pages. */
export function isOnThisComputer(address: string): boolean {
  const { hostname, host } = new URL(address);
  if (isLoopbackHost(host) || /^(127\.|0\.0\.0\.0$)/.test(hostname)) return true;
  return addressesOfThisComputer().includes(hostname);
}

/** Whether this is the address of a web page from a server on this computer. */
export function isOwnPage(address: string): boolean {
  return /^https?:/.test(address) && isOnThisComputer(address);
}

/** In its networks, as they stand in web addresses. */
export function addressesOfThisComputer(): string[] {
  const all = Object.values(networkInterfaces()).flatMap((one = []) => one);
  return all.map(({ address, family }) => (family === 'IPv6' ? `[${address}]` : address));
}
