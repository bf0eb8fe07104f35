/*
 * Builds the text that starts an automation's task: its prompt and, for webhooks and Slack events
 * that carry data, TRIGGER_CONTEXT with a Markdown list of facts. factsOf decides whether there is
 * anything to tell, and leaves the lines to webhookFacts or slackFacts, which skip empty values.
 * If it returns null, the prompt stays as it is, without a separator.
 */
import type { CreatedExecution, ExecutionInput } from '#api/automations.ts';
import { TRIGGER_CONTEXT } from '#api/trigger-context.ts';
import { TriggerType } from '../trigger-records.ts';

/** Credentials of outside services must not reach a model or the history. */
const CREDENTIAL_HEADER =
  /(^|-)(authorization|cookie2?|api-?key|auth-?key|access-?key|token|secret|signature|password|credentials?)(-|$)/i;

/** The task of an execution, with what is known about the call or the message that started it. */
export function buildTriggerPrompt(execution: CreatedExecution, triggerName: string): string {
  const { trigger_type, input_data } = execution;
  const prompt = execution.task_prompt ?? '';
  const facts = factsOf(trigger_type, input_data ?? {}, triggerName);
  return facts ? prompt + TRIGGER_CONTEXT + facts.join('\n') : prompt;
}

function factsOf(
  type: CreatedExecution['trigger_type'],
  input: ExecutionInput,
  name: string,
): string[] | null {
  if (Object.keys(input).length === 0) return null;
  if (type === TriggerType.Slack)
    return [`- **Source:** Slack event "${name}"`, ...slackFacts(input)];
  if (type !== TriggerType.Webhook) return null;
  const { method, query, body, headers } = input;
  // Headers count here before credentials are filtered out, so a call with nothing but a Cookie
  // header gets the Source line alone.
  if (![method, query, body, headers].some(isFilled)) return null;
  return [`- **Source:** Webhook "${name}"`, ...webhookFacts(input)];
}

function webhookFacts({ method, query, body, headers }: ExecutionInput): string[] {
  // A header is dropped if whole parts of its name, as divided by hyphens, match the pattern:
  // X-Hub-Signature-256 goes because of "Signature", and Accept stays.
  const harmless = Object.fromEntries(
    Object.entries(headers ?? {}).filter(([name]) => !CREDENTIAL_HEADER.test(name)),
  );
  return [
    ...(method ? [`- **Method:** ${method}`] : []),
    ...(isFilled(query) ? [`- **Query Parameters:** \`${JSON.stringify(query)}\``] : []),
    ...(isFilled(body)
      ? ['- **Request Body:**', '```json', JSON.stringify(body, null, 2), '```']
      : []),
    ...(isFilled(harmless) ? [`- **Headers:** \`${JSON.stringify(harmless)}\``] : []),
  ];
}

function slackFacts(event: ExecutionInput): string[] {
  const { reaction, files } = event;
  // A missing reaction stays falsy instead of becoming "::", and an empty list of files gives
  // undefined instead of "0 file(s) attached". Both lines then drop out below.
  const facts: [label: string, value: string | undefined][] = [
    ['Event Type', event.event_type],
    ['Message', event.text],
    ['Channel ID', event.channel_id],
    ['Sender User ID', event.user_id],
    ['Thread TS', event.thread_ts],
    ['Message TS', event.message_ts],
    ['Team ID', event.team_id],
    ['Reaction', reaction && `:${reaction}:`],
    ['Files', files?.length ? `${files.length} file(s) attached` : undefined],
  ];
  return facts.flatMap(([label, value]) => (value ? [`- **${label}:** ${value}`] : []));
}

function isFilled(value: unknown): boolean {
  // Arrays are judged by their keys too, so [] is as empty as {}. Of the other values, 0 and false
  // count as filled, and a body of 0 is still shown.
  if (typeof value === 'object' && value !== null) return Object.keys(value).length > 0;
  return value !== undefined && value !== null && value !== '';
}
