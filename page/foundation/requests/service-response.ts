import type { Bytes } from '#api/requests.ts';
import { readJson } from './read-json.ts';
import { isLostConnection } from './repeat-lost-request.ts';
import { untilPageEnds } from './until-page-ends.ts';

interface Failure {
  status: number;
  /** The parsed body, or the response itself. */
  response: unknown;
}

/** A request that a service refused, or that failed. */
export class RequestError extends Error {
  override readonly name = 'RequestError';
  readonly status: number;
  readonly response: Failure['response'];

  constructor(message: string, { status, response }: Failure) {
    super(message);
    this.status = status;
    this.response = response;
  }
}

/** The service doesn't know it, or no longer does. */
export function isNotFound(error: unknown): boolean {
  return (error as { status?: unknown } | null)?.status === 404;
}

/** The user has deleted it, perhaps in another browser. */
export function isDeleted(error: unknown): boolean {
  return (error as { status?: unknown } | null)?.status === 410;
}

/** The request was about an earlier version of the record. */
export function isConflict(error: unknown): boolean {
  return (error as { status?: unknown } | null)?.status === 409;
}

/** For a deletion that another tab may have done already. */
export function ignoreGone(error: unknown): void {
  if (!isNotFound(error)) throw error;
}

const REFUSALS = [1, 300];
const FAILURE = 13;

/** Returns the body of a service's answer, or throws with the reason for its failure. */
export async function parseServiceResponse(answer: Promise<Response>): Promise<unknown> {
  try {
    return await readResponse(await answer);
  } catch (error) {
    if (isLostConnection(error)) await untilPageEnds();
    if ((error as Error).name !== 'AbortError') console.error('[fetch error]:', error);
    throw error;
  }
}

/** Reads the whole of an answer that isn't JSON. */
export async function bytesOf(answer: Bytes): Promise<Uint8Array<ArrayBuffer>> {
  // An empty answer may have no body at all.
  const stream = answer as unknown as StreamedBody | null;
  stream?.reader.releaseLock();
  return new Uint8Array(await new Response(stream?.body).arrayBuffer());
}

interface StreamedBody {
  isStream: true;
  body: ReadableStream<Uint8Array>;
  reader: ReadableStreamDefaultReader<Uint8Array>;
}

async function readResponse(response: Response): Promise<unknown> {
  const { status, ok } = response;
  if (status === 204) return { code: 0, text: '' };
  if (status === 304) return { code: 0, not_modified: true };
  if (!response.headers.get('content-type')?.includes('json')) {
    if (!ok) throw await failure(response);
    const { body } = response;
    return body && ({ isStream: true, body, reader: body.getReader() } satisfies StreamedBody);
  }

  // Some services promise JSON and send nothing.
  const body = readJson((await response.text()) || 'null') as Record<string, unknown> | null;
  if (body === null) {
    if (!ok)
      throw new RequestError(statusText(status), { status, response: { data: body, status } });
    return null;
  }
  // Callers must check the shape of an answer before they store it: this may be a refusal.
  if (isRefusal(body)) return body;
  const details = { status, response: { data: body, status } };
  if (body.code === FAILURE) throw new RequestError(String(body.text), details);
  if (!ok) throw new RequestError(reasonIn(body) ?? statusText(status), details);
  return body;
}

/** The error for a response whose body may not be JSON. */
export async function failure(response: Response): Promise<RequestError> {
  const text = (await response.text()).trim();
  const { status } = response;
  let reason: string | undefined;
  try {
    reason = reasonIn(JSON.parse(text));
  } catch {
    reason = text;
  }
  return new RequestError(reason || statusText(status), { status, response });
}

function reasonIn(body: Record<string, unknown>): string | undefined {
  const detail = Array.isArray(body.detail) ? body.detail[0] : body.detail;
  if (typeof detail === 'string' && detail) return detail;
  if (detail && typeof detail === 'object') {
    const { message, code } = detail as Record<string, unknown>;
    return String(message || code || JSON.stringify(detail));
  }
  return typeof body.message === 'string' && body.message ? body.message : undefined;
}

function isRefusal(answer: unknown): boolean {
  return REFUSALS.includes((answer as { code?: number } | null)?.code ?? 0);
}

/** Returns the answer, unless the service has refused with what looks like an ordinary one. */
export function requireAccepted<Answer>(answer: Answer, otherwise?: string): Answer {
  const { code, text } = Object(answer) as { code?: unknown; text?: unknown };
  if (typeof code !== 'number' || code === 0) return answer;
  throw new Error(typeof text === 'string' && text ? text : otherwise);
}

/** Returns why a request failed, for the user: the service's reason, but never the browser's own message. */
export function reasonOf(error: unknown, otherwise: string): string {
  const isOfBrowser = error instanceof TypeError || error instanceof DOMException;
  const isWordless = error instanceof RequestError && error.message === statusText(error.status);
  return (error instanceof Error && !isOfBrowser && !isWordless && error.message) || otherwise;
}

/** For a service that gives no reason. */
function statusText(status: number): string {
  return `HTTP ${status}`;
}

/** Reads a list that a service sends either bare or as `items`; empty for anything else. */
export function listOf<Item>(answer: unknown): Item[] {
  return findList<Item>(answer) ?? [];
}

/** Whether the answer is a list at all, and not for example a refusal. */
export function isList(answer: unknown): boolean {
  return findList(answer) !== undefined;
}

function findList<Item>(answer: unknown): Item[] | undefined {
  const items = Array.isArray(answer) ? answer : (answer as { items?: unknown } | null)?.items;
  return Array.isArray(items) ? items : undefined;
}
