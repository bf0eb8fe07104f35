/** Requests of the page that the host answers in the server's place. */
export interface PageRequests {
  /** The loopback address that streams the file of a `localfile:` address; null refuses it. */
  findLocalFile(address: string): Promise<string | null>;
  /** Whether the host makes this request itself, because the server allows it to no page. */
  relays(address: string): boolean;
}
