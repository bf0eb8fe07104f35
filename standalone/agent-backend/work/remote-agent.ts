import { setTimeout as sleep } from 'node:timers/promises';
import type { RemoteSubAgentConfig } from '#api/backend.ts';
import { say } from '../../texts/index.ts';
import { patientFetch } from './model/providers.ts';
import { withoutKey } from './model/without-key.ts';
import { beginningOf } from './tools/long-text.ts';

const REQUEST_LIMIT_MS = 60_000;
/** The connection may come back, so only this many failures in a row end the task. */
const MOST_FAILURES = 5;

type Access = Pick<RemoteSubAgentConfig['gemini_agents'], 'api_key' | 'base_url' | 'agent_name'>;

interface Part {
  type?: string;
  text?: string;
}

interface Interaction {
  id: string;
  status: string;
  outputs?: Part[];
  /** Newer versions of the service answer with these. */
  steps?: { type?: string; content?: Part[] }[];
  error?: { message?: string };
}

/**
 * Gives the remote agent a task and returns its answer, of which a long one is kept in the folder
 * `results`. Stopping the run also stops the remote task.
 */
export async function askRemoteAgent(
  {
    max_wall_time_seconds,
    poll_interval_seconds,
    ...access
  }: RemoteSubAgentConfig['gemini_agents'],
  task: string,
  { results, signal }: { results: string; signal: AbortSignal },
): Promise<string> {
  const deadline = Date.now() + max_wall_time_seconds * 1000;
  let interaction = await begin(access, task, signal);
  let failures = 0;
  try {
    while (interaction.status === 'in_progress') {
      if (Date.now() >= deadline) {
        throw new Error(
          say('The remote agent was not done within {count} seconds.', {
            count: max_wall_time_seconds,
          }),
        );
      }
      await sleep(poll_interval_seconds * 1000, undefined, { signal });
      try {
        interaction = await request(access, 'GET', `/${interaction.id}`, { signal });
        failures = 0;
      } catch (error) {
        failures += 1;
        if (signal.aborted || failures >= MOST_FAILURES) throw error;
      }
    }
  } catch (error) {
    await cancel(access, interaction);
    throw error;
  }
  const text = await beginningOf(textOf(interaction), results);
  if (interaction.status === 'completed') return text || 'Done, without an answer.';
  const reason = interaction.error?.message || text || interaction.status;
  throw new Error(say('The remote agent failed: {reason}', { reason }));
}

/**
 * Throws an error that says what is wrong. Starts a task, because only that shows whether the key
 * and the agent fit together.
 */
export async function tryRemoteAgent(access: Access, signal: AbortSignal): Promise<void> {
  await cancel(access, await begin(access, 'Answer with the word "ready".', signal));
}

function begin(access: Access, input: string, signal: AbortSignal): Promise<Interaction> {
  const body = { agent: access.agent_name, input, background: true };
  return request(access, 'POST', '', { signal, body });
}

async function cancel(access: Access, { id, status }: Interaction): Promise<void> {
  if (status !== 'in_progress') return;
  await request(access, 'POST', `/${id}/cancel`, { body: {} }).catch((error: Error) =>
    console.error(`A remote agent could not be stopped: ${error.message}`),
  );
}

async function request(
  { base_url, api_key }: Access,
  method: string,
  path: string,
  { signal, body }: { signal?: AbortSignal; body?: object },
): Promise<Interaction> {
  const limit = AbortSignal.timeout(REQUEST_LIMIT_MS);
  const address = `${base_url.replace(/\/+$/, '')}/interactions${path}`;
  if (!/^https?:\/\//i.test(address) || !URL.canParse(address)) {
    throw new Error(say('"{address}" is not the address of a service.', { address: base_url }));
  }
  const { host } = new URL(address);
  const ask = await patientFetch();
  let response: Response;
  let answer: Interaction;
  try {
    response = await ask(address, {
      method,
      headers: { 'Content-Type': 'application/json', 'x-goog-api-key': api_key },
      body: body && JSON.stringify(body),
      signal: signal ? AbortSignal.any([signal, limit]) : limit,
    });
    answer = await response.json();
  } catch (error) {
    signal?.throwIfAborted();
    if (limit.aborted) throw new Error(say('{host} does not answer.', { host }));
    throw new Error(
      error instanceof SyntaxError
        ? say('{host} is no service of remote agents.', { host })
        : say("{host} can't be reached.", { host }),
    );
  }
  if (response.ok && answer.id) return answer;
  const said = answer.error?.message ?? `HTTP ${response.status}`;
  throw new Error(
    say('{host} refused the request: {reason}', { host, reason: withoutKey(said, api_key) }),
  );
}

function textOf({ outputs, steps = [] }: Interaction): string {
  const parts = outputs ?? steps.flatMap((step) => step.content ?? []);
  return parts.flatMap(({ text }) => text ?? []).join('\n');
}
