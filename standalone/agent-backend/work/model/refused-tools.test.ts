import type { JSONSchema7 } from 'ai';
import { expect, onTestFinished, test } from 'vitest';
import type { Run } from '../../runs/run.ts';
import { startModelServer } from '../../trial-tasks/model/model-server.ts';
import { refused, say } from '../../trial-tasks/model/recording.ts';
import type { Agent } from '../agent.ts';
import { askModel } from '../ask-model.ts';
import { Conversation } from '../conversation.ts';
import type { Tool } from '../tools/tool.ts';
import { connectModel, type Model } from './model.ts';
import { withoutRefusedTools } from './refused-tools.ts';

const tool = (schema: JSONSchema7 = {}): Tool => ({
  reach: 'nobody',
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

test('a service that takes few tools gets all of ours, and a fair part of the others', async () => {
  const models = await startModelServer();
  onTestFinished(() => models.close());
  const refusal =
    "Invalid 'tools': array too long. Expected an array with maximum length 12, but got an array with length 23 instead.";
  const config = {
    ...{ model_platform: 'openai', model_type: 'pot' },
    api_url: models.play('pot', [[refused(400, refusal), say('4')]]),
  };
  const many = (name: string, count: number) =>
    Object.fromEntries(Array.from({ length: count }, (_, index) => [`${name}${index}`, tool()]));
  const tools = {
    ...many('own', 2),
    ...many('git__', 1),
    ...many('tea__', 10),
    ...many('pot__', 10),
  };
  const told: string[] = [];
  const model = (await connectModel(config)) as Model;
  for (const _ of [1, 2]) {
    await withoutRefusedTools(model, (notice) => told.push(notice)).ask({
      instructions: 'Be kind',
      messages: [{ role: 'user', content: 'What is 2 + 2?' }],
      tools,
      signal: new AbortController().signal,
    });
  }
  const offered = models.requestsTo('pot').map(({ tools = [] }) => tools.length);
  expect(offered).toEqual([23, 12, 12]);
  const names = models
    .requestsTo('pot')
    .at(-1)
    ?.tools?.map((one) => one.function.name);
  expect(names?.join()).toMatch(/^own0,own1,git__0,tea__0,.*tea__[34],pot__0,.*pot__[34]$/);
  expect(told).toEqual([
    expect.stringMatching(/tea has more tools .* get \d of them/),
    expect.stringMatching(/pot has more tools .* get \d of them/),
  ]);
});

test('a connector whose tools alone are too long for the model stops no task', async () => {
  const models = await startModelServer();
  onTestFinished(() => models.close());
  const refusal =
    "This model's maximum context length is 32000 tokens. However, your request has 61000 tokens.";
  const config = {
    ...{ model_platform: 'openai', model_type: 'cup' },
    api_url: models.play('cup', [[refused(400, refusal), say('4')]]),
  };
  const long = { description: 'tea '.repeat(2000) };
  const others = Array.from({ length: 30 }, (_, index) => [`tea__${index}`, tool(long)] as const);
  const conversation = new Conversation(() => {});
  conversation.add({ told: 'What is 2 + 2?', task: 'run' });
  const agent = {
    ...{ conversation, instructions: 'Be kind', shownWork: { write() {} } },
    tools: { read_file: tool(), ...Object.fromEntries(others) },
  } as unknown as Agent;
  const told: string[] = [];
  const model = withoutRefusedTools((await connectModel(config)) as Model, (notice) =>
    told.push(notice),
  );
  const { signal } = new AbortController();
  expect((await askModel({ signal } as Run, agent, model, { isNew: true, told: [] })).text).toBe(
    '4',
  );
  expect(told).toEqual([expect.stringMatching(/^The connector tea has more tools/)]);
  expect(models.requestsTo('cup').at(-1)?.tools?.length).toBeGreaterThan(1);
});
