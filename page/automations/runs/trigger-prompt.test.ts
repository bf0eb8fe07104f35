/*
 * Checks the prompts that webhooks, Slack events and schedules lead to, and that readRequest
 * splits such a prompt into the user's words and a context without Markdown. The expected prompts
 * are written out in full, so a change to a label, a blank line or the order of the facts fails
 * here.
 */
import { expect, test } from 'vitest';
import type { CreatedExecution, ExecutionInput } from '#api/automations.ts';
import { readRequest } from '#page/foundation/trigger-context.ts';
import { buildTriggerPrompt } from './trigger-prompt.ts';

function promptOf(trigger_type: CreatedExecution['trigger_type'], input_data: ExecutionInput) {
  const event = { trigger_id: 1, execution_id: 'e', task_prompt: 'Ship it', project_id: 'p' };
  return buildTriggerPrompt({ ...event, trigger_type, input_data }, 'Orders');
}

test('a task’s prompt says what started it, without secrets', () => {
  // Only Accept may remain. The other headers each match a different word of the credential
  // pattern, in mixed case and at different places in the name. The empty query must leave no
  // line.
  const call = {
    method: 'POST',
    query: {},
    body: { order: 7 },
    headers: {
      Accept: '*/*',
      Cookie: 'a=b',
      'Proxy-Authorization': 'x',
      'X-Api-Key': 'x',
      'X-Hub-Signature-256': 'x',
      'x-gitlab-token': 'x',
    },
  };
  expect(promptOf('webhook', call)).toBe(`Ship it


---
**Trigger context:**
- **Source:** Webhook "Orders"
- **Method:** POST
- **Request Body:**
\`\`\`json
{
  "order": 7
}
\`\`\`
- **Headers:** \`{"Accept":"*/*"}\``);
  expect(promptOf('slack_trigger', { text: 'Hi', reaction: 'tada', files: [1, 2] })).toBe(`Ship it


---
**Trigger context:**
- **Source:** Slack event "Orders"
- **Message:** Hi
- **Reaction:** :tada:
- **Files:** 2 file(s) attached`);
});

test('people read what started a task without Markdown', () => {
  // The backticks within the value belong to the data and must survive, unlike those that wrap the
  // JSON.
  const call = { method: 'PUT', query: { from: '`shop`' }, body: { order: 7 } };
  expect(readRequest(promptOf('webhook', call))).toEqual({
    words: 'Ship it',
    context: `Source: Webhook "Orders"
Method: PUT
Query Parameters: {"from":"\`shop\`"}
Request Body: {
  "order": 7
}`,
  });
  expect(readRequest(promptOf('webhook', call), 130).context).toContain('Request Body: {\n');
  expect(readRequest(promptOf('schedule', {}))).toEqual({ words: 'Ship it', context: '' });
});

// Each case leaves factsOf by another early return: a type without facts, a webhook whose fields
// are all empty, and an input without keys.
test.each<[CreatedExecution['trigger_type'], ExecutionInput]>([
  ['schedule', { text: 'Hi' }],
  ['webhook', { query: {}, body: {}, headers: {} }],
  ['slack_trigger', {}],
])('without details, the prompt of %s is the task alone', (type, input) => {
  expect(promptOf(type, input)).toBe('Ship it');
});
