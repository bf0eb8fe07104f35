import type { CloudTrigger, ExecutionInput } from '#api/automations.ts';

/** A request as it came to the address of an automation. */
export interface WebhookCall {
  method: string;
  query: Record<string, string>;
  headers: Record<string, string>;
  text: string;
}

/** Returns why the call doesn't concern the automation; null if it does. */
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
  const [name = '', ...pattern] = match.split(':');
  const value = call.headers[name.trim().toLowerCase()] ?? '';
  return new RegExp(pattern.join(':').trim()).test(value)
    ? null
    : `The header ${name} does not match`;
}

/** What the automation's task is told about the call. */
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
    return JSON.parse(text);
  } catch {
    return text;
  }
}
