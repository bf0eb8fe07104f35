import { isRecord } from '#api/json.ts';
import { say } from '../../../../texts/index.ts';
import { withTimeLimit } from '../../../time-limit.ts';
import { messageIn, parsed, statusMeant } from '../../failures/meaning-of-refusals.ts';
import { withoutKey } from '../../failures/secrets-in-failures.ts';
import { unreachable } from '../../failures/unreachable.ts';

const LIMIT_MS = 30_000;

interface OutsideRequest {
  /** The name that errors mention. */
  service: string;
  address: string;
  /** Keys belong here rather than in the address, because addresses end up in logs. */
  headers?: Record<string, string>;
  /** Sent as JSON with POST. */
  body?: object;
  /** Returns what the user can do about a refusal. */
  advise?(status: number | undefined): string | undefined;
  signal: AbortSignal;
}

/**
 * Sends a request to a service on the internet. Throws with the service's own message if it fails.
 */
export async function askOutside<Answer>(request: OutsideRequest): Promise<Answer> {
  const { service: host, address, headers = {}, body, advise, signal } = request;
  let response: Response;
  let answer: unknown;
  try {
    response = await fetch(address, {
      method: body ? 'POST' : 'GET',
      headers: { Accept: 'application/json', 'Content-Type': 'application/json', ...headers },
      body: body && JSON.stringify(body),
      signal: withTimeLimit(signal, LIMIT_MS),
    });
    answer = parsed(await response.text());
  } catch (error) {
    signal.throwIfAborted();
    throw unreachable(host, error);
  }
  if (response.ok && isRecord(answer) && !hasFailed(answer)) return answer as Answer;
  const said = messageIn(answer);
  const status = statusMeant(response.ok ? undefined : response.status, answer, said);
  const keys = Object.values(headers).flatMap((value) => value.split(' '));
  const reason = keys.reduce(withoutKey, said || `HTTP ${status ?? response.status}`);
  const isKey = status === 401 || status === 403;
  const advice = advise?.(status) ?? (isKey && say('Check the key in Settings > Connectors.'));
  const refusal = say('{host} refused the request: {reason}', { host, reason });
  throw new Error([refusal, advice].filter(Boolean).join('\n'));
}

/** Some services report failures with a status of success. */
export function hasFailed({ code, error_code = code }: Record<string, unknown>): boolean {
  return typeof error_code === 'number' && error_code !== 0 && error_code !== 200;
}
