const LIMIT_MS = 30_000;

interface OutsideRequest {
  /** The name that the model sees in errors. */
  service: string;
  address: string;
  /** Keys belong here rather than in the address, because addresses end up in logs. */
  headers?: Record<string, string>;
  /** Sent as JSON with POST. */
  body?: object;
  signal: AbortSignal;
}

/**
 * Sends a request to a service on the internet. Throws with the service's own message if it fails.
 */
export async function askOutside<Answer>(request: OutsideRequest): Promise<Answer> {
  const { service, address, headers, body, signal } = request;
  const response = await fetch(address, {
    method: body ? 'POST' : 'GET',
    headers: { Accept: 'application/json', 'Content-Type': 'application/json', ...headers },
    body: body && JSON.stringify(body),
    signal: AbortSignal.any([signal, AbortSignal.timeout(LIMIT_MS)]),
  }).catch((error: Error) => {
    signal.throwIfAborted();
    const reason = error.name === 'TimeoutError' ? "doesn't answer" : "can't be reached";
    throw new Error(`${service} ${reason}.`);
  });
  const answer = await response.json().catch(() => null);
  if (response.ok && answer !== null) return answer as Answer;
  throw new Error(`${service} answered with HTTP ${response.status}${reasonIn(answer)}.`);
}

function reasonIn(answer: unknown): string {
  const { error, message, error_msg, msg } = Object(answer) as Record<string, unknown>;
  const reason = (error as { message?: string } | null)?.message ?? message ?? error_msg ?? msg;
  const text = reason ?? error;
  return typeof text === 'string' && text ? `: ${text.replace(/\.$/, '')}` : '';
}
