import { untilAnswered } from './repeat-lost-request.ts';
import { isNotFound, parseServiceResponse } from './service-response.ts';
import type { HeaderMap } from './typed-call.ts';

export interface ServiceRequest {
  method: string;
  headers: HeaderMap;
  body?: string | FormData;
  signal?: AbortSignal;
  keepalive?: boolean;
}

/** What was last sent to each address. */
const newest = new Map<string, ServiceRequest>();

/**
 * Returns the answer to a request. It is sent again when the connection is lost, if that does no harm
 * according to the service's table.
 */
export async function askService(
  repetition: Record<string, boolean>,
  path: string,
  request: ServiceRequest,
  send: () => Promise<Response>,
): Promise<unknown> {
  const { method, signal } = request;
  const name = `${method} ${path.replace(/\?.*/, '')}`;
  if (!isRepeatable(repetition, name)) return parseServiceResponse(send());

  newest.set(name, request);
  // Repeated after a newer change of the same thing, this one would undo it.
  const isOvertaken = () => /^(PUT|PATCH) /.test(name) && newest.get(name) !== request;
  try {
    return await untilAnswered(
      (isRepeated) =>
        parseServiceResponse(send()).catch((error) => {
          if (isRepeated && method === 'DELETE' && isNotFound(error)) return { success: true };
          throw error;
        }),
      () => !signal?.aborted && !isOvertaken(),
    );
  } finally {
    if (newest.get(name) === request) newest.delete(name);
  }
}

function isRepeatable(repetition: Record<string, boolean>, name: string): boolean {
  if (name.startsWith('GET ')) return false;
  const listed = Object.keys(repetition).find((one) =>
    new RegExp(`^${one.replace(/\{\w+\}/g, '[^/]+')}$`).test(name),
  );
  return repetition[name] ?? repetition[listed ?? ''] ?? !name.startsWith('POST ');
}
