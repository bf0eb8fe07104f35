import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type BackendInProcess, startBackend } from './backend-in-process.ts';
import { Chat } from './chat.ts';
import { addUp, bill } from './model/bookkeeper.ts';
import { type Asked, startStrictService } from './model/strict-server.ts';
import { SERVICES, type StrictService } from './model/strict-services.ts';

const FILLER = 'We have been thinking about the garden, the weather and the children.\n';
const DAY_MS = 86_400_000;

let folder: string;
let backend: BackendInProcess;
const endings: (() => void)[] = [];

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quelix-strict-'));
  backend = await startBackend(join(folder, '.backend'));
});
afterEach(async () => {
  vi.useRealTimers();
  for (const end of endings.splice(0)) end();
  backend.close();
  await rm(folder, { recursive: true, maxRetries: 10 });
});

async function writeLetters(letters: Record<string, number>, lines: number): Promise<void> {
  for (const [name, euros] of Object.entries(letters)) {
    await writeFile(join(folder, name), FILLER.repeat(lines) + bill(name, euros));
  }
}

async function openChat(service: StrictService) {
  const { address, asked, close } = await startStrictService(service, addUp);
  const { api_url = '', ...saved } = service.saved;
  const request = {
    ...{ api_url: address + api_url, model_type: 'strict', thinking_effort: 'high' },
    model_config_dict: { max_tokens: 5000 },
    ...{ space_id: 'space', space_root_path: folder, ...saved },
  };
  const chat = new Chat(backend.address, request, { reply: () => '', allows: () => true });
  endings.push(close, () => chat.close());
  return { chat, asked };
}

/** The results and pictures that a model could read. */
const readIn = ({ sent: { messages, pictures } }: Asked) => [
  ...messages.flatMap(({ role, tool_call_id, content }) =>
    role === 'tool' ? [`${tool_call_id} ${JSON.stringify(content)}`] : [],
  ),
  ...pictures,
];

test.each(Object.entries(SERVICES))('%s', async (_, service) => {
  await writeLetters({ 'rent.txt': 700, 'water.txt': 80, 'tea.txt': 5, 'milk.txt': 2 }, 3);
  const long = {
    'may.txt': 10,
    'june.txt': 20,
    'july.txt': 30,
    'august.txt': 40,
    'autumn.txt': 50,
  };
  await writeLetters(long, 210);
  const create = { width: 8, height: 8, channels: 3, background: 'red' } as const;
  await sharp({ create }).toFile(join(folder, 'photo.png'));
  const { chat, asked } = await openChat(service);
  const ask = async (question: string) => (await chat.ask(question)).text;

  expect(await ask('Add up rent.txt, then water.txt')).toBe('700 + 80 = 780 euros');
  expect(await ask('Add up tea.txt and milk.txt at once')).toBe('5 + 2 = 7 euros');
  expect(await ask('Add up rent.txt and milk.txt, with photo.png')).toBe('700 + 2 = 702 euros');
  expect(await ask('Add up water.txt and tea.txt')).toBe('80 + 5 = 85 euros');
  const wholeUntil = asked.length;
  // Together, these letters are too long.
  expect(await ask(`Add up ${Object.keys(long).join(', then ')}`)).toMatch('= 150 euros');
  const summedUpBy = asked.length;

  await chat.send('Add up rent.txt and june.txt after a nap');
  await chat.until('activate_toolkit');
  await chat.post(`/chat/${chat.projectId}/skip-task`, {});
  await chat.untilEnd();
  expect(await ask('Go on')).toBe('700 + 20 = 720 euros');

  const restartAt = asked.length;
  backend.close();
  backend = await startBackend(join(folder, '.backend'));
  chat.moveTo(backend.address);
  // Agents are told the date.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + DAY_MS });
  expect(await ask('Add up water.txt and july.txt')).toBe('80 + 30 = 110 euros');

  const summaries = [...asked.keys()].filter((at) => asked[at]?.isSummary);
  const isPlanned = (at: number) => at >= wholeUntil && at < summedUpBy;
  expect(summaries.filter((at) => !isPlanned(at))).toEqual([]);
  expect(summaries.length > 0).toBe(Number.isFinite(service.size));

  const answered = asked.slice(0, wholeUntil).filter(({ broke }) => !broke);
  for (const [at, question] of answered.entries()) {
    const before = answered[at - 1];
    if (before) expect(readIn(question)).toEqual(expect.arrayContaining(readIn(before)));
    if (!service.forgetsThoughts) expect(question.lostThoughts).toEqual([]);
  }

  for (const life of [asked.slice(0, restartAt), asked.slice(restartAt)]) {
    const broken = life.flatMap(({ broke = [] }) => broke);
    expect(broken).toEqual([...new Set(broken)]);
    for (const rule of broken)
      expect(['size', ...Object.keys(service.rules ?? {})]).toContain(rule);
  }
  const reasoning_effort = service.refusesEffort ? undefined : 'high';
  expect(asked.at(-1)?.settings).toEqual({ reasoning_effort, max_tokens: 5000 });
  const shown = JSON.stringify(chat.steps);
  if (service.thinksAloud) expect(shown).toContain('I look what is due');
});
