import type { JSONSchema7 } from 'ai';
import { expect, onTestFinished, test } from 'vitest';
import { startModelServer } from '../../trial-tasks/model/model-server.ts';
import { refused, say } from '../../trial-tasks/model/recording.ts';
import type { Tool } from '../tools/tool.ts';
import { connectModel, type Model } from './model.ts';
import { withoutRefusedTools } from './refused-tools.ts';

const tool = (schema: JSONSchema7 = {}): Tool => ({
  description: 'Brews.',
  schema,
  read: (input) => input,
  use: async () => '',
});
const TOOLS = {
  read_file: tool(),
  // Strict services refuse this at once, unless it is put in other words.
  tea__brew: tool({ anyOf: [{ required: ['id'] }, { required: ['name'] }] }),
  tea__pour: tool(),
};

test.each([
  ['accepts all tools', '', Object.keys(TOOLS)],
  ['names one', "Invalid schema for function 'tea__brew': no", ['read_file', 'tea__pour']],
  ['counts them', 'tools.2.custom.input_schema: no', ['read_file', 'tea__brew']],
  ['counts them in a group', '* tools[0].function_declarations[1].x', ['read_file', 'tea__pour']],
])('a service that %s answers every task', async (_, refusal, accepted) => {
  const models = await startModelServer();
  onTestFinished(() => models.close());
  const answers = refusal ? [refused(400, refusal), say('Hello!')] : [say('Hello!')];
  const api_url = models.play('tea', [answers]);
  const told: string[] = [];
  for (const task of ['one', 'another']) {
    const config = { model_platform: 'openai', model_type: 'tea', api_url };
    const model = withoutRefusedTools((await connectModel(config)) as Model, (notice) =>
      told.push(`${task}: ${notice}`),
    );
    const answer = await model.ask({
      instructions: 'Be kind',
      messages: [{ role: 'user', content: 'Hi' }],
      tools: TOOLS,
      signal: new AbortController().signal,
    });
    expect(answer.text).toBe('Hello!');
  }
  const offered = models
    .requestsTo('tea')
    .at(-1)
    ?.tools?.map((one) => one.function.name);
  expect(offered).toEqual(accepted);
  expect(told).toEqual(
    refusal ? [expect.stringMatching(/^one: .* go on without the tool tea__\w+\.$/)] : [],
  );
});
