import { SESSION_BUSY } from '#api/backend.ts';
import { isRecord } from '#api/json.ts';
import { RequestError } from '#page/foundation/requests/service-response.ts';
import { translate } from '#page/foundation/texts/translation.ts';

/** A service refused to start a run or a playback. */
export class AdmissionError extends RequestError {
  readonly code?: string;
  /** The service's explanation for the user, if any. */
  readonly userMessage?: string;

  constructor(response: Response, body: unknown) {
    const { status } = response;
    const detail = isRecord(body) ? (body.detail ?? body.message ?? body.text) : undefined;
    const reason = typeof detail === 'string' ? detail : detail && JSON.stringify(detail);
    const key = isEventStream(response) ? 'chat.run-stream-refused' : 'chat.run-admission-refused';
    const message = translate(key, { detail: reason || `HTTP ${status}` });
    super(message, { status, response: { data: body, status } });
    const told = isRecord(detail) ? detail : { message: detail };
    if (typeof told.code === 'string') this.code = told.code;
    if (typeof told.message === 'string') this.userMessage = told.message;
  }

  /** Whether the run can start once the user has provided more information. */
  get needsInput(): boolean {
    return this.code?.startsWith('continuation_') ?? false;
  }
}

/** Another page has begun a task in the session first, so this one has to wait. */
export function isForBusySession(error: unknown): boolean {
  return error instanceof AdmissionError && error.code === SESSION_BUSY;
}

export async function requireEventStream(response: Response): Promise<void> {
  if (response.ok && isEventStream(response)) return;
  throw new AdmissionError(response, await response.json().catch(() => undefined));
}

function isEventStream({ headers }: Response): boolean {
  return headers.get('content-type')?.startsWith('text/event-stream') ?? false;
}
