/*
 * Runs whole chats against local imitations of model services, each of which refuses questions
 * that break its rules. The model's part is played by `addUp`, which adds up amounts from letters
 * in a folder, so a right sum shows that the needed results got through. The services keep a log
 * of what they were asked. The tests compare positions in that log to tell when a summary was
 * made, which rules were broken, and whether results or thoughts got lost on the way.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterEach, beforeEach, expect, onTestFailed, test, vi } from 'vitest';
import type { Ask } from '#api/run-stream.ts';
import { type BackendInProcess, startBackend } from './backend-in-process.ts';
import { PAGE_HEADERS } from './backend-process.ts';
import { Chat } from './chat.ts';
import { addUp, bill } from './model/bookkeeper.ts';
import { ollama } from './model/strict-ollama.ts';
import { type Asked, type StrictService, startStrictService } from './model/strict-server.ts';
import { LOCAL_SERVERS, SERVICES } from './model/strict-services.ts';

const LINE = 'We have been thinking about the garden, the weather and the children.\n';
/**
 * Must match the line above, as it turns a number of words into a number of lines.
 */
const WORDS_IN_LINE = 12;
/** As Ollama names it in its settings, or for its command. */
const WHAT_TO_RAISE = /context.length/i;
const DAY_MS = 86_400_000;
/** Four of them fit into a question, the fifth doesn't. */
const LONG_LETTERS = {
  'may.txt': 10,
  'june.txt': 20,
  'july.txt': 30,
  'fall.txt': 40,
  'yule.txt': 50,
};
const ADD_UP_LONG_LETTERS = `Add up ${Object.keys(LONG_LETTERS).join(', then ')}`;

let folder: string;
let backend: BackendInProcess;
const endings: (() => void)[] = [];

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quelix-strict-'));
  backend = await startBackend(join(folder, '.backend'));
});
afterEach(async () => {
  // The clock and the environment are shared by all tests in this file, so they are restored
  // before anything else can fail.
  vi.useRealTimers();
  vi.unstubAllEnvs();
  for (const end of endings.splice(0)) end();
  backend.close();
  await rm(folder, { recursive: true, maxRetries: 10 });
});

async function writeLetters(letters: Record<string, number>, lines: number): Promise<void> {
  for (const [name, euros] of Object.entries(letters)) {
    // Where only a part is shown, it may end within one of the two.
    const end = `${bill(name, euros)}\n${bill(name, euros)}`;
    // With 210 lines of 12 words, a long letter has about 2520 words before its bill.
    await writeFile(join(folder, name), LINE.repeat(lines) + end);
  }
}

/** Starts the service. `request` is how a user who has saved it sends messages. */
async function start(service: StrictService) {
  // `asked` is the service's live log. It grows while a test runs, so its length at some moment
  // marks a position.
  const { address, asked, close } = await startStrictService(service, addUp);
  endings.push(close);
  // Prints one line per question, because the sum alone doesn't show where a chat went wrong.
  onTestFailed(() => console.log(asked.map(describe).join('\n')));
  // A saved `api_url` is only the path, which goes behind the local address. The other saved
  // settings are spread last and override the defaults, among them `model_type`, which otherwise
  // repeats the platform.
  const { api_url = '', model_platform, ...saved } = service.saved;
  const request = {
    ...{ model_platform, model_type: model_platform, api_url: address + api_url },
    ...{ thinking_effort: 'high', model_config_dict: { max_tokens: 5000 }, extra_params: {} },
    ...{ space_id: 'space', space_root_path: folder, ...saved },
  };
  return { request, asked };
}

function openChat(request: ConstructorParameters<typeof Chat>[1]): Chat {
  // Says no to a question that mentions steps and yes to the others.
  const allows = ({ question }: Ask) => !question.includes('steps');
  const chat = new Chat(backend.address, request, { reply: () => '', allows });
  endings.push(() => chat.close());
  return chat;
}

/** The results and pictures that the model could read. */
const readIn = ({ sent: { messages, pictures } }: Asked) => [
  ...messages.flatMap(({ role, tool_call_id, content }) =>
    role === 'tool' ? [`${tool_call_id} ${JSON.stringify(content)}`] : [],
  ),
  ...pictures,
];

const describe = ({ path, isSummary, broke, sent }: Asked) =>
  `${path}: ${sent.messages.length} messages${isSummary ? ', to sum up' : ''}${broke ? `. Broke: ${broke}` : ''}`;

/**
 * Questions that broke nothing add nothing, so an empty list means that the service refused none.
 */
const rulesBrokenBy = (asked: Asked[]) => asked.flatMap(({ broke = [] }) => broke);

const rows = Object.entries(SERVICES).map(
  ([name, service]) => [`${name} wants ${service.wants}`, service] as const,
);

test.each(rows)('%s', async (_, service) => {
  await writeLetters({ 'rent.txt': 700, 'water.txt': 80, 'tea.txt': 5, 'milk.txt': 2 }, 3);
  await writeLetters(LONG_LETTERS, 210);
  const create = { width: 8, height: 8, channels: 3, background: 'red' } as const;
  await sharp({ create }).toFile(join(folder, 'photo.png'));
  const { request, asked } = await start(service);
  const chat = openChat(request);
  const ask = async (question: string) => (await chat.ask(question)).text;

  expect(await ask('Add up rent.txt, then water.txt')).toBe('700 + 80 = 780 euros');
  expect(await ask('Add up tea.txt and milk.txt at once')).toBe('5 + 2 = 7 euros');
  expect(await ask('Add up rent.txt and milk.txt, with photo.png')).toBe('700 + 2 = 702 euros');
  expect(await ask('Add up water.txt and tea.txt')).toBe('80 + 5 = 85 euros');
  // Marks the end of the short questions. The log between here and `summedUp` belongs to the long
  // letters, the one stretch where a summary may appear.
  const whole = asked.length;
  expect(await ask(ADD_UP_LONG_LETTERS)).toBe('10 + 20 + 30 + 40 + 50 = 150 euros');
  const summedUp = asked.length;

  await chat.send('Add up rent.txt and june.txt after a nap');
  // Waits until a tool is in use, so that the skip interrupts a task that is already under way.
  await chat.until('activate_toolkit');
  await chat.post(`/chat/${chat.projectId}/skip-task`, {});
  await chat.untilEnd();
  // The full sum shows that the interrupted task can be picked up from what the chat has kept.
  expect(await ask('Go on')).toBe('700 + 20 = 720 euros');

  // Splits the log into the questions before and after the restart, because each run of the
  // backend is judged by itself.
  const restart = asked.length;
  backend.close();
  // The new backend gets the same folder, so it can find what the old one has stored there.
  backend = await startBackend(join(folder, '.backend'));
  chat.moveTo(backend.address);
  // Agents are told the date.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + DAY_MS });
  // Only `Date` is replaced, so timers and waiting for the network go on as usual.
  expect(await ask('Add up water.txt and july.txt')).toBe('80 + 30 = 110 euros');

  const summaries = [...asked.keys()].filter((at) => asked[at]?.isSummary);
  expect(summaries.filter((at) => at < whole || at >= summedUp)).toEqual([]);
  // A service without a limit must never be asked for a summary, and one with a limit must be
  // asked at least once.
  expect(summaries.length > 0).toBe(service.size !== Number.POSITIVE_INFINITY);

  // Refused questions are left out, so that each accepted one is compared with the accepted one
  // before it.
  const answered = asked.slice(0, whole).filter(({ broke }) => !broke);
  for (const [at, question] of answered.entries()) {
    const before = answered[at - 1];
    // Each question must still contain every result and picture of the one before. New ones may be
    // added, but none may vanish or change.
    if (before) expect(readIn(question)).toEqual(expect.arrayContaining(readIn(before)));
    if (!service.forgetsThoughts) expect(question.lostThoughts).toEqual([]);
  }

  const rules = ['size', ...Object.keys(service.rules ?? {})];
  // A rule of the service may be broken once per run of the backend, which has to learn from the
  // refusal. Breaking `size` twice in one run gives `['size', 'size']`, which differs from its set
  // `['size']` and fails.
  for (const life of [asked.slice(0, restart), asked.slice(restart)]) {
    const broken = rulesBrokenBy(life);
    expect(rules).toEqual(expect.arrayContaining(broken));
    expect(broken).toEqual([...new Set(broken)]);
  }
  const reasoning_effort = service.refusesEffort ? undefined : 'high';
  // `toEqual` treats an undefined property like a missing one, so a service that refuses the
  // effort must simply not be sent any.
  expect(asked.at(-1)?.settings).toEqual({ reasoning_effort, max_tokens: 5000 });
  if (service.thinksAloud) expect(JSON.stringify(chat.steps)).toContain('I look up what is due');
});

test('a new model gets no thoughts of the one before, which gets its own back later', async () => {
  await writeLetters({ 'rent.txt': 700, 'water.txt': 80, 'tea.txt': 5 }, 3);
  const { DeepSeek, Mistral } = SERVICES as Record<'DeepSeek' | 'Mistral', StrictService>;
  const first = await start(DeepSeek);
  const second = await start(Mistral);
  // A copy, because the settings are overwritten in place below and `first.request` is needed
  // unchanged to switch back.
  const request = { ...first.request };
  const chat = openChat(request);
  await chat.ask('Add up rent.txt');
  await chat.leave();
  // The chat holds this same object, so its next question goes to the other service.
  Object.assign(request, second.request);
  expect(await chat.ask('Add up rent.txt and water.txt')).toMatchObject({ step: 'end' });
  const [taken] = second.asked;
  expect(taken?.broke).toBeUndefined();
  // Exactly one entry: the result of reading rent.txt under the first model is handed on, while
  // its thoughts are not, as `broke` is undefined.
  expect(taken && readIn(taken)).toEqual([expect.stringContaining('700 euros')]);
  await chat.leave();
  Object.assign(request, first.request);
  expect(await chat.ask('Add up water.txt and tea.txt')).toMatchObject({ step: 'end' });
  expect(first.asked.at(-1)?.lostThoughts).toEqual([]);
});

test('OpenRouter gets the thoughts of its models back, also as "OpenAI Compatible"', async () => {
  await writeLetters({ 'rent.txt': 700, 'water.txt': 80 }, 3);
  const { request, asked } = await start(SERVICES.OpenRouter as StrictService);
  // The address has to name openrouter.ai while the requests stay on this machine. The local
  // service is therefore set as the proxy for plain HTTP, which is also why the address below
  // isn't HTTPS.
  vi.stubEnv('HTTP_PROXY', new URL(request.api_url).origin);
  const chat = openChat({
    ...request,
    model_platform: 'openai-compatible-model',
    api_url: 'http://openrouter.ai/api/v1',
  });
  expect(await chat.ask('Add up rent.txt, then water.txt')).toMatchObject({ step: 'end' });
  expect(await chat.ask('Add up water.txt')).toMatchObject({ step: 'end' });
  expect(rulesBrokenBy(asked)).toEqual([]);
});

test.each([
  ['Mistral', 'Extra inputs are not permitted'],
  ['OpenRouter', 'seed is not supported'],
])('what %s refuses for good is told in its own words', async (name, reason) => {
  const { request } = await start(SERVICES[name] as StrictService);
  const chat = openChat({ ...request, model_config_dict: { seed: 7 } });
  // The seed comes from the user's own settings, so the chat ends in an error that carries the
  // service's reason.
  expect(await chat.ask('Add up nothing')).toEqual({
    step: 'error',
    text: expect.stringContaining(reason),
  });
});

test.each(LOCAL_SERVERS.map((server) => [server.saved.model_platform, server] as const))(
  '%s is asked for its real size, and then never for more than fits',
  async (_, server) => {
    await writeLetters(LONG_LETTERS, 210);
    const { request, asked } = await start(server);
    const { text } = await openChat(request).ask(ADD_UP_LONG_LETTERS);
    expect(text).toContain('= 150 euros');
    // Not even one refusal for size is allowed here, unlike for the services above.
    expect(rulesBrokenBy(asked)).toEqual([]);
  },
);

test('a server that takes less than it says refuses only one question', async () => {
  await writeLetters(LONG_LETTERS, 210);
  const server = LOCAL_SERVERS.at(-1) as StrictService;
  const tooLong = { status: 400, body: { error: { message: 'The context is too long' } } };
  // The later keys win, so the server refuses above 9000, whatever `LOCAL_SERVERS` gives as its
  // size.
  const { request, asked } = await start({ ...server, size: 9000, tooLong });
  const { text } = await openChat(request).ask(ADD_UP_LONG_LETTERS);
  expect(text).toContain('= 150 euros');
  // One refusal has to be enough to learn the lower limit. A second would add another `size`.
  expect(rulesBrokenBy(asked)).toEqual(['size']);
});

test.each([
  [200, false],
  // Not even one of them fits into a question.
  [5000, true],
])('a new Ollama adds up six letters of %i words', async (words, mayFail) => {
  const bills = [310, 45, 120, 500, 80, 66];
  const letters = bills.map((euros, at) => [`letter-${at + 1}.txt`, euros]);
  // `repeat` drops the fraction: 200 / 12 gives 16 lines, and 5000 / 12 gives 416.
  await writeLetters(Object.fromEntries(letters), words / WORDS_IN_LINE);
  const { request, asked } = await start({ ...ollama(4096), thoughtLength: 300 });
  const { model_platform, model_type, api_url: url } = request;
  const trial = await fetch(`${backend.address}/model/validate`, {
    method: 'POST',
    headers: PAGE_HEADERS,
    body: JSON.stringify({ model_platform, model_type, url, api_key: null }),
  });
  // The trial must succeed before the chat starts, with the same platform and address.
  expect(await trial.json()).toMatchObject({ is_valid: true, is_tool_calls: true });

  const chat = openChat({ ...request, thinking_effort: 'xhigh', model_config_dict: {} });
  const { step, text } = await chat.ask('Add up all letters');
  // Only the letters of 5000 words may fail, and then the error has to name the setting that the
  // user can raise. An answer that does come must be the full sum, 1121.
  if (mayFail && step === 'error') expect(text).toMatch(WHAT_TO_RAISE);
  else expect({ step, text }).toEqual({ step: 'end', text: `${bills.join(' + ')} = 1121 euros` });
  expect(new Set(asked.map(({ path }) => path))).toEqual(new Set(['/api/chat']));
  await chat.leave();
  await chat.ask('Hello');
  const advice = chat.steps.filter(
    ({ step, data }) => step !== 'error' && WHAT_TO_RAISE.test(JSON.stringify(data)),
  );
  // The hint about the setting is counted over both chats and without errors, so the second chat
  // must not repeat it.
  expect(advice).toHaveLength(1);
});

test("a model that Ollama doesn't have is no missing address", async () => {
  const { request, asked } = await start(ollama(4096));
  const chat = openChat({ ...request, model_type: 'gone' });
  expect(await chat.ask('Add up all letters')).toMatchObject({
    step: 'error',
    text: expect.stringContaining("model 'gone' not found"),
  });
  // A single question is allowed: the missing model must not lead to a try at another path.
  expect(asked.map(({ path }) => path)).toEqual(['/api/chat']);
});
