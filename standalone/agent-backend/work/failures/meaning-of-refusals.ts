import { isRecord } from '#api/json.ts';
import { isWebPage } from './web-page-instead.ts';

/** Waiting doesn't help: somebody has to pay, or to choose another plan. */
const UNPAID = new RegExp(
  [
    'insufficient[ _](quota|balance|credits?|funds)',
    'credit balance',
    'used all available credits',
    'exceeded_current_quota',
    'billing_(not_active|hard_limit)',
    'AccountOverdue',
    'Arrearage',
    'code 1113\\b',
  ].join('|'),
  'i',
);
const NEVER_FREE = /limit: 0(?!\.?\d)/;
const WRONG_KEY = /(invalid|incorrect) api.?key|api.?key not valid/i;
const CANT_SEE_OR_CALL = /endpoints found that support/i;
const BUSY = /(rate|usage).?limit/i;
const BROKEN = /(server|api|overloaded)_error/i;
const WAIT = /(?:retryDelay": *"|try (?:again )?(?:in|after) )([\d.]+) ?s/i;

/**
 * Services use the same status for different things, and errors within an answer may have none.
 * Returns the status that fits what they say.
 */
export function statusMeant(status: number | undefined, details: unknown, reason: string) {
  const said = `${codesIn(details)} ${reason}`;
  const given = status ?? statusIn(details);
  if (UNPAID.test(said) || (given === 429 && NEVER_FREE.test(said))) return 402;
  if ((!given || given === 400) && WRONG_KEY.test(said)) return 401;
  if (given === 404 && CANT_SEE_OR_CALL.test(said)) return 400;
  if (given) return given;
  if (BUSY.test(said)) return 429;
  return BROKEN.test(said) ? 503 : undefined;
}

/** Services put their message in different places. */
export function messageIn(details: unknown): string {
  if (typeof details === 'string') return isWebPage(details) ? '' : details;
  if (Array.isArray(details)) return messageIn(details[0]);
  if (!isRecord(details)) return '';
  const { error, metadata, message, detail, base_resp, status_msg, error_msg, msg, loc } = details;
  if (Array.isArray(loc)) return `${loc.join('.')}: ${msg}`;
  // What the service behind a gateway has said.
  const raw = isRecord(metadata) ? parsed(metadata.raw) : null;
  return (
    [error, raw, message, detail, base_resp, status_msg, error_msg, msg]
      .map(messageIn)
      .find(Boolean) ?? ''
  );
}

/** The parameter that a refusal is about. Some services name it only here. */
export function parameterIn(details: unknown): string {
  if (!isRecord(details)) return '';
  return typeof details.param === 'string' ? details.param : parameterIn(details.error);
}

/** How long the service wants to be left alone, if it says so. */
export function waitIn(headers: Record<string, string> = {}, body = ''): number | undefined {
  const seconds = Number.parseFloat(headers['retry-after'] ?? WAIT.exec(body)?.[1] ?? '');
  return Number.isNaN(seconds) ? undefined : seconds * 1000;
}

/** Returns what isn't JSON as it is. */
export function parsed(json: unknown): unknown {
  try {
    return JSON.parse(String(json));
  } catch {
    return json;
  }
}

function statusIn(details: unknown): number | undefined {
  if (Array.isArray(details)) return statusIn(details[0]);
  if (!isRecord(details)) return undefined;
  const known = [details.code, details.error_code, details.status].map(Number);
  return known.find((number) => number >= 400 && number < 600) ?? statusIn(details.error);
}

function codesIn(details: unknown): string {
  if (Array.isArray(details)) return codesIn(details[0]);
  if (!isRecord(details)) return '';
  return `code ${details.code} ${details.type} ${codesIn(details.error)}`;
}
