/** Hosts that mean this machine or the application itself; nothing of theirs is for the browser. */
const INSIDE = /^(localhost|127\.0\.0\.1|.+\.app\.internal)$/;

/** Whether an address that the window was refused opens in the system's browser instead. */
export function opensOutside(address: string): boolean {
  if (!URL.canParse(address)) return false;
  const { protocol, hostname } = new URL(address);
  return (protocol === 'https:' || protocol === 'http:') && !INSIDE.test(hostname);
}
