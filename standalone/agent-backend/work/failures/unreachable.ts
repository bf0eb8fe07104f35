import { say } from '../../../texts/index.ts';

/** Other reasons for a failed connection are codes that tell the user nothing. */
const SAYS_MORE = /certificate|SSL|TLS|proxy/i;

/** Explains why a request got no answer. `host` is the service that the user knows. */
export function unreachable(host: string, error: unknown): Error {
  if (error instanceof Error && error.name === 'TimeoutError') {
    return new Error(say('{host} does not answer.', { host }));
  }
  const reason = tellingReason(error);
  return new Error(
    reason
      ? say("{host} can't be reached ({reason}).", { host, reason })
      : say("{host} can't be reached.", { host }),
  );
}

/** Explains that a request came to somebody else. `page` is the title or the address of what answered. */
export function answeredInPlaceOf(host: string, page: string): string {
  return say(
    '"{page}" answered in place of {host}. The address may be wrong, or a proxy may block it.',
    { host, page },
  );
}

/** Returns null if the reason wouldn't help the user. */
export function tellingReason(error: unknown): string | null {
  if (!(error instanceof Error)) return null;
  // Node adds advice for programmers.
  const [message = ''] = error.message.split('; if the root CA');
  if (message.startsWith('Proxy response (407)')) {
    return say('the proxy refuses the user name or password');
  }
  return tellingReason(error.cause) ?? (SAYS_MORE.test(message) ? message : null);
}
