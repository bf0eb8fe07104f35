/*
 * Runs everyday tasks one after another against a real model and prints a row for each, with its
 * time, tokens and outcome. The names and the model are settled first, so a typing error or a
 * silent service fails before the workshop opens. All tasks share that workshop, which is closed
 * even if the loop throws. A failed task becomes a fault in its row and doesn't stop the others.
 */
import { everydayTasks } from './everyday/index.ts';
import type { Task } from './task.ts';
import { type ModelAccess, openWorkshop, type Workshop } from './workshop.ts';

const REASON_LENGTH = 200;

export interface Model {
  address: string;
  /** The first model that the service offers, unless specified. */
  name?: string;
  key?: string;
}

/**
 * Lets a real model carry out the tasks, and prints how each one ended. Returns whether all
 * succeeded.
 */
export async function measure(model: Model, names: string[]): Promise<boolean> {
  // An empty list passes this check and selects all tasks below.
  const unknown = names.find((name) => !everydayTasks[name]);
  if (unknown) {
    const all = Object.keys(everydayTasks).join(', ');
    throw new Error(`No task is called ${unknown}. There are: ${all}`);
  }
  const access: ModelAccess = {
    api_url: model.address,
    api_key: model.key ?? '',
    model_type: model.name ?? (await findModel(model)),
  };
  console.log(`${access.model_type} at ${model.address}\n`);

  const tasks = Object.entries(everydayTasks).filter(
    ([name]) => names.length === 0 || names.includes(name),
  );
  const workshop = await openWorkshop();
  let done = 0;
  try {
    for (const [name, task] of tasks) {
      const startedAt = performance.now();
      const { tokens, fault } = await attempt(workshop, name, task, access);
      const seconds = ((performance.now() - startedAt) / 1000).toFixed(1);
      if (!fault) done += 1;
      const columns = [
        name.padEnd(20),
        `${seconds} s`.padStart(8),
        `${tokens} tokens`.padStart(15),
      ];
      console.log(`${columns.join('  ')}  ${fault ?? 'ok'}`);
    }
  } finally {
    await workshop.close();
  }
  console.log(`\n${done} of ${tasks.length} tasks done well`);
  return done === tasks.length;
}

async function attempt(workshop: Workshop, name: string, task: Task, access: ModelAccess) {
  // Kept outside the try block, so a task that fails its check still reports its tokens. If
  // carryOut itself throws, they stay 0.
  let tokens = 0;
  try {
    const outcome = await workshop.carryOut(name, task, access);
    tokens = outcome.tokens;
    task.check(outcome);
    return { tokens, fault: null };
  } catch (error) {
    // Line breaks become spaces, so that the reason fits into its row.
    const reason = (error as Error).message.replace(/\s+/g, ' ');
    return { tokens, fault: `✗ ${reason.slice(0, REASON_LENGTH)}` };
  }
}

async function findModel({ address, key }: Model): Promise<string> {
  const response = await fetch(`${address.replace(/\/+$/, '')}/models`, {
    headers: key ? { Authorization: `Bearer ${key}` } : {},
  }).catch(() => null);
  const list = response?.ok ? ((await response.json()) as { data?: { id: string }[] }) : null;
  const first = list?.data?.[0]?.id;
  if (first) return first;
  throw new Error(`${address} does not tell its models. Name one with --name.`);
}
