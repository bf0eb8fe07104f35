import type { RunList } from '#api/backend.ts';
import { localGet } from '#page/foundation/requests/local-backend.ts';
import { UNFINISHED_RUN_STATUSES } from './event-types.ts';

export const MAX_LISTED_RUNS = 100;
/** A session opens with this many of its tasks, and with the events of as many runs. */
export const TASKS_AT_ONCE = 20;

interface SharedRequest {
  answer: Promise<RunList>;
  controller: AbortController;
  waiting: number;
}

/** By session. */
const requests = new Map<string, SharedRequest>();

/** Simultaneous callers share one request, which is aborted once nobody waits for it. */
export async function fetchProjectRuns(projectId: string, signal?: AbortSignal): Promise<RunList> {
  signal?.throwIfAborted();
  const request = requests.get(projectId) ?? startRequest(projectId);
  requests.set(projectId, request);
  request.waiting += 1;
  try {
    return await unlessAborted(request.answer, signal);
  } finally {
    request.waiting -= 1;
    if (request.waiting === 0) {
      if (requests.get(projectId) === request) requests.delete(projectId);
      request.controller.abort();
    }
  }
}

/**
 * Returns at most one run, because callers only want to know whether there is any. Without a session,
 * asks for those of all.
 */
export function fetchUnfinishedRuns(
  projectId: string | undefined,
  signal?: AbortSignal,
): Promise<RunList> {
  const query = { project_id: projectId, status: [...UNFINISHED_RUN_STATUSES], limit: 1 };
  return localGet('/runs', query, undefined, { signal });
}

function startRequest(projectId: string): SharedRequest {
  const controller = new AbortController();
  const query = { project_id: projectId, limit: MAX_LISTED_RUNS };
  const answer = localGet('/runs', query, undefined, {
    signal: controller.signal,
  });
  return { answer, controller, waiting: 0 };
}

/** Aborts only the waiting, not the request itself. */
function unlessAborted<Value>(value: Promise<Value>, signal?: AbortSignal): Promise<Value> {
  if (!signal) return value;
  return new Promise((resolve, reject) => {
    const abort = () => reject(signal.reason);
    signal.addEventListener('abort', abort, { once: true });
    value.then(resolve, reject).finally(() => signal.removeEventListener('abort', abort));
  });
}
