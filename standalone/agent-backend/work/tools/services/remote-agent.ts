import { setTimeout as sleep } from 'node:timers/promises';
import type { RemoteSubAgentConfig } from '#api/backend.ts';
import { say } from '../../../../texts/index.ts';
import { withoutKey } from '../../failures/secrets-in-failures.ts';
import { unreachable } from '../../failures/unreachable.ts';
import { patientFetch } from '../../model/providers.ts';
import type { LongTexts } from '../long-results.ts';
import { createTool, type Tool } from '../tool.ts';

const REQUEST_LIMIT_MS = 60_000;
/** The connection may come back, so only this many failures in a row end the task. */
const MOST_FAILURES = 5;
/** Just after its start, the service may not know a task yet. */
const CANCEL_PAUSE_MS = 1000;

type Access = Pick<RemoteSubAgentConfig['gemini_agents'], 'api_key' | 'base_url' | 'agent_name'>;

interface Part {
  type?: string;
  text?: string;
}

interface Failure {
  message?: string;
}

interface Interaction {
  id: string;
  status: string;
  outputs?: Part[];
  /** Newer versions of the service answer with these. The first one repeats the task. */
  steps?: { type?: string; content?: Part[]; error?: Failure }[];
  errors?: Failure[];
  error?: Failure;
}

/** Returns no tool unless the user has set up a remote agent. */
export function remoteAgentTools(
  config: RemoteSubAgentConfig | null,
  longTexts: LongTexts,
): Record<string, Tool> {
  if (!config) return {};
  const { gemini_agents: settings } = config;
  return {
    ask_remote_agent: createTool('ask_remote_agent', {
      label: ({ task }) => ({ kit: 'Remote Agent', method: 'hand over task', input: task }),
      approval: async ({ task }) => ({
        // The remote agent can open any page.
        kind: 'tell',
        title: say('Ask the remote agent'),
        question: say('Send this task to {name}?', { name: settings.agent_name }),
        details: task,
        target: settings.agent_name,
        key: 'remote agent',
        covers: say('A yes for the task covers every call of this tool.'),
      }),
      use: ({ task }, { signal, longest }) =>
        askRemoteAgent(settings, task, { longTexts, longest, signal }),
    }),
  };
}

/**
 * Gives the remote agent a task and returns its answer. Stopping the run also stops the remote task.
 */
export async function askRemoteAgent(
  {
    max_wall_time_seconds,
    poll_interval_seconds,
    ...access
  }: RemoteSubAgentConfig['gemini_agents'],
  task: string,
  { longTexts, longest, signal }: { longTexts: LongTexts; longest?: number; signal: AbortSignal },
): Promise<string> {
  const deadline = Date.now() + max_wall_time_seconds * 1000;
  let interaction = await begin(access, task, signal);
  let failures = 0;
  try {
    while (['in_progress', 'queued'].includes(interaction.status)) {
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
  const text = await longTexts.beginningOf(textOf(interaction), longest);
  if (interaction.status === 'completed') return text || 'Done, without an answer.';
  // The remote agent may wait for something that it can't get here.
  await cancel(access, interaction);
  const reason = reasonOf(interaction) ?? interaction.status;
  throw new Error([say('The remote agent failed: {reason}', { reason }), text].join('\n').trim());
}

/**
 * Throws an error that says what is wrong. Starts a task, because only that shows whether the key
 * and the agent fit together.
 */
export async function tryRemoteAgent(access: Access, signal: AbortSignal): Promise<void> {
  await cancel(access, await begin(access, 'Answer with the word "ready".', signal));
}

function begin(access: Access, input: string, signal: AbortSignal): Promise<Interaction> {
  signal.throwIfAborted();
  const body = { agent: access.agent_name, input, background: true };
  // Not aborted when the run is stopped: only with its id, the task can be stopped as well.
  return request(access, 'POST', '', { body });
}

/** The user would pay for a task that goes on. */
async function cancel(access: Access, { id, status }: Interaction): Promise<void> {
  if (!['in_progress', 'queued', 'requires_action'].includes(status)) return;
  const signal = AbortSignal.timeout(REQUEST_LIMIT_MS);
  for (let failures = 0; ; ) {
    try {
      await request(access, 'POST', `/${id}/cancel`, { signal, body: {} });
      return;
    } catch (error) {
      failures += 1;
      if (signal.aborted || failures === MOST_FAILURES) {
        return console.error(`A remote agent could not be stopped: ${(error as Error).message}`);
      }
      await sleep(CANCEL_PAUSE_MS);
    }
  }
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
    throw error instanceof SyntaxError
      ? new Error(say('{host} is no service of remote agents.', { host }))
      : unreachable(host, error);
  }
  if (response.ok && answer.id) return answer;
  const said = answer.error?.message ?? `HTTP ${response.status}`;
  throw new Error(
    say('{host} refused the request: {reason}', { host, reason: withoutKey(said, api_key) }),
  );
}

function textOf({ outputs, steps = [] }: Interaction): string {
  const said = steps.filter(({ type }) => type === 'model_output');
  const parts = outputs ?? said.flatMap(({ content = [] }) => content);
  return parts.flatMap(({ text }) => text ?? []).join('\n');
}

function reasonOf({ error, errors = [], steps = [] }: Interaction): string | undefined {
  const failures = [error, ...errors, ...steps.map((step) => step.error)];
  return failures.flatMap((failure) => failure?.message || [])[0];
}
