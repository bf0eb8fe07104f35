const END_OF_REQUEST = /\/(chat\/completions|responses|messages)\/*$/;

/** Many people copy the address of a request from a service's documentation. Returns the service's own. */
export function withoutRequestPath(address: string): string {
  return address.trim().replace(END_OF_REQUEST, '');
}
