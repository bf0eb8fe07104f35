import { runInNewContext } from 'node:vm';
import type { CloudTrigger, ExecutionInput } from '#api/automations.ts';

/** A request to an automation's webhook. */
export interface WebhookCall {
  method: string;
  query: Record<string, string>;
  headers: Record<string, string>;
  text: string;
}

/** Long enough for a computer that is busy. */
const MATCHING_MS = 500;
/**
 * Bodies beyond this stay plain text. Written out with indents, as agents get them, a few thousand brackets
 * would become megabytes.
 */
const MOST_LEVELS = 20;
const LONGEST_WRITTEN_OUT = 2 * 1024 * 1024;

/** Reads "Header-Name: pattern". Returns null when there is no name or no valid pattern. */
export function readHeaderMatch(text: string): { name: string; pattern: RegExp } | null {
  const [, name, pattern = ''] = /^\s*([^:\s]+)\s*:(.*)$/s.exec(text) ?? [];
  if (!name) return null;
  try {
    return { name, pattern: new RegExp(pattern.trim()) };
  } catch {
    return null;
  }
}

/** Returns why the request doesn't start the automation, or null if it does. */
export function findMismatch({ config }: CloudTrigger, call: WebhookCall): string | null {
  const { body_contains: words, required_headers: names, header_match: match } = config ?? {};
  if (typeof words === 'string' && words && !call.text.includes(words)) {
    return `The body does not contain "${words}"`;
  }
  for (const name of Array.isArray(names) ? names : []) {
    if (!Object.hasOwn(call.headers, String(name).toLowerCase()))
      return `The header ${name} is missing`;
  }
  if (typeof match !== 'string' || !match) return null;
  const header = readHeaderMatch(match);
  if (!header) return `The header pattern "${match}" is not valid`;
  const { name, pattern } = header;
  const value = call.headers[name.toLowerCase()] ?? '';
  return matches(pattern, value) ? null : `The header ${name} does not match`;
}

/** The time limit keeps slow patterns from blocking the service. */
function matches(pattern: RegExp, value: string): boolean {
  try {
    return runInNewContext('pattern.test(value)', { pattern, value }, { timeout: MATCHING_MS });
  } catch {
    return false;
  }
}

/** What the automation's agents are told about the request. */
export function inputOf({ config }: CloudTrigger, call: WebhookCall): ExecutionInput {
  const { method, query, headers, text } = call;
  return {
    method,
    ...(text && { body: readBody(text) }),
    ...(config?.include_query_params !== false && { query }),
    ...(config?.include_headers === true && { headers }),
  };
}

function readBody(text: string): unknown {
  try {
    const body = JSON.parse(text);
    const isPlain = !isDeeperThan(MOST_LEVELS, body);
    return isPlain && JSON.stringify(body, null, 2).length <= LONGEST_WRITTEN_OUT ? body : text;
  } catch {
    return text;
  }
}

function isDeeperThan(levels: number, value: unknown): boolean {
  if (typeof value !== 'object' || value === null) return false;
  return levels === 0 || Object.values(value).some((part) => isDeeperThan(levels - 1, part));
}
