import { startMeasuredScreen } from '#page/testing/screen.ts';
import type { TestedTeam } from '#page/workspace/workforce/workforce-in-browser.tsx';
import type { Bench } from '../bench.mjs';

declare const team: TestedTeam;

const SUBTASKS = 1000;
const AGENTS = ['developer_agent', 'browser_agent', 'document_agent', 'multi_modal_agent'];

/** How responsive the page is while a large team works. */
export async function measure({ figure, median }: Bench): Promise<void> {
  const screen = await startMeasuredScreen('workspace/workforce/workforce-in-browser.tsx');
  const steps: { blocked: number; late: number }[] = [];
  try {
    figure({
      name: `open a team with ${SUBTASKS} subtasks`,
      value: await median(5, async () => {
        const page = await screen.open(() => ({}));
        await page.setViewport({ width: 1280, height: 900 });
        await page.waitForSelector('button');
        const time = await page.evaluate(openTeam, SUBTASKS, AGENTS);
        const late = await page.evaluate(moveAround);
        steps.push({ late, blocked: await page.evaluate(work, SUBTASKS, AGENTS) });
        await page.close();
        return time;
      }),
      unit: 'ms',
      atMost: 300,
    });
    figure({
      name: 'frames dropped while it is moved and scrolled',
      value: await median(steps.length, () => steps.map(({ late }) => late).pop() ?? NaN),
      unit: '',
      atMost: 0,
    });
    figure({
      name: 'longest blocked stretch while all of it is worked on',
      value: await median(steps.length, () => steps.pop()?.blocked ?? NaN),
      unit: 'ms',
      atMost: 50,
    });
  } finally {
    await screen.close();
  }
}

/** Runs in the page, like the functions below. Resolves when the team has been painted. */
async function openTeam(count: number, agents: string[]): Promise<number> {
  const ids = Array.from({ length: count }, (_, index) => String(index + 1));
  const sub_tasks = ids.map((id) => ({ id, content: `Compare the price of tea ${id}` }));
  team.begin([
    ['to_sub_tasks', { sub_tasks }],
    ...agents.map((name): ['create_agent', object] => [
      'create_agent',
      { agent_id: name, agent_name: name, tools: [] },
    ]),
    ...ids.map((task_id, index): ['assign_task', object] => [
      'assign_task',
      { assignee_id: agents[index % agents.length], task_id, content: '', state: 'waiting' },
    ]),
  ]);
  await new Promise((resolve) => setTimeout(resolve, 500));
  const start = performance.now();
  document.querySelector('button')?.click();
  const isThere = () => document.querySelectorAll('article').length === agents.length;
  while (!isThere()) await new Promise((resolve) => requestAnimationFrame(resolve));
  await new Promise((resolve) => requestAnimationFrame(resolve));
  return performance.now() - start;
}

/** Returns the number of late frames. */
async function moveAround(): Promise<number> {
  const nextFrame = () => new Promise<number>((resolve) => requestAnimationFrame(resolve));
  await new Promise((resolve) => setTimeout(resolve, 1000));
  const canvas = document.querySelector('article')?.closest('ul');
  const list = document.querySelector('article .overflow-y-auto');
  if (!canvas || !list) throw new Error('There is nothing to move');
  let late = 0;
  let last = await nextFrame();
  for (let frame = 0; frame < 300; frame++) {
    const deltaY = frame % 100 < 50 ? 10 : -10;
    canvas.dispatchEvent(new WheelEvent('wheel', { deltaY, bubbles: true, cancelable: true }));
    list.scrollTop += 60;
    const now = await nextFrame();
    if (now - last > 25) late++;
    last = now;
  }
  return late;
}

/** Returns the longest time without a frame, minus the usual time between frames. */
async function work(count: number, agents: string[]): Promise<number> {
  const nextFrame = () => new Promise<number>((resolve) => requestAnimationFrame(resolve));
  let longest = 0;
  let last = await nextFrame();
  for (let index = 0; index < count; index++) {
    const agent_name = agents[index % agents.length];
    const process_task_id = String(index + 1);
    const call = { agent_name, process_task_id, toolkit_name: 'File Toolkit', method_name: 'read' };
    const task = { assignee_id: agent_name, task_id: process_task_id, content: '' };
    team.tell('assign_task', { ...task, state: 'running' });
    team.tell('activate_toolkit', { ...call, message: 'prices.csv' });
    team.tell('deactivate_toolkit', { ...call, message: 'Sencha 12.40' });
    team.tell('task_state', { task_id: process_task_id, state: 'DONE', result: 'Done' });
    if (index % 5 > 0) continue;
    const now = await nextFrame();
    longest = Math.max(longest, now - last - 1000 / 60);
    last = now;
  }
  return longest;
}
