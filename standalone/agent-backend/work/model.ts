/*
 * Puts one question to a chat completions endpoint over HTTP. The address, key and settings are
 * taken from the request once, and each call of the returned method posts a system and a user
 * message and resolves to the text of the first choice, or throws.
 */
import type { ChatRunRequest } from '#api/backend.ts';

const ANSWER_LIMIT_MS = 120_000;

/** A model that writes text, reached the way most model services are. */
export interface Model {
  name: string;
  write(instructions: string, question: string, signal: AbortSignal): Promise<string>;
}

/** Null when the request names no service that could be asked. */
export function connectModel(request: ChatRunRequest): Model | null {
  const { api_url, api_key, model_type, model_config_dict } = request;
  if (!/^https?:\/\//i.test(api_url ?? '')) return null;
  // An api_url ending in /v1/ becomes /v1/chat/completions, without a double slash.
  const address = `${api_url.replace(/\/+$/, '')}/chat/completions`;

  return {
    name: model_type,
    async write(instructions, question, signal) {
      const response = await fetch(address, {
        method: 'POST',
        headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${api_key}` },
        body: JSON.stringify({
          ...model_config_dict,
          model: model_type,
          messages: [
            { role: 'system', content: instructions },
            { role: 'user', content: question },
          ],
        }),
        signal: AbortSignal.any([signal, AbortSignal.timeout(ANSWER_LIMIT_MS)]),
      });
      // A body that isn't JSON becomes null, so the error below can still report the HTTP status.
      const answer = (await response.json().catch(() => null)) as CompletionAnswer | null;
      const text = answer?.choices?.[0]?.message?.content;
      // An empty text counts as a failure, even with status 200.
      if (response.ok && text) return text;
      throw new Error(answer?.error?.message ?? `The model answered with HTTP ${response.status}`);
    },
  };
}

interface CompletionAnswer {
  choices?: { message?: { content?: string } }[];
  error?: { message?: string };
}
