import { afterAll, beforeAll, expect, test } from 'vitest';
import { everydayTasks } from './everyday/index.ts';
import { type ModelServer, startModelServer } from './model/model-server.ts';
import { openWorkshop, type Workshop } from './workshop.ts';

/** As much as users are advised to give their own models. */
const CONTEXT_WINDOW = 32_000;

let models: ModelServer;
let workshop: Workshop;

beforeAll(async () => {
  [models, workshop] = await Promise.all([startModelServer(), openWorkshop()]);
});
afterAll(async () => {
  models?.close();
  await workshop?.close();
});

test.concurrent.each(Object.entries(everydayTasks))('%s', async (name, task) => {
  const api_url = models.play(name, task.recording, CONTEXT_WINDOW);
  const outcome = await workshop.carryOut(name, task, { api_url });
  expect(outcome.endings.filter(({ step }) => step === 'error')).toEqual([]);
  task.check(outcome);
});
