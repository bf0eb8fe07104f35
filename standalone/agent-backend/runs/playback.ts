import { isLoopbackHost } from '#api/loopback.ts';
import type { ChatStep, RunEvent } from '#api/run-stream.ts';
import type { Run } from './run.ts';
import type { RunStore } from './run-store.ts';

/**
 * Uploads the steps of a finished run to the standalone cloud, so that it can be shared and played
 * back. Other clouds get the steps in their own ways.
 */
export async function uploadPlayback(run: Run, runs: RunStore): Promise<void> {
  const { server_url = '', task_id } = run.request;
  if (!run.authorization || !URL.canParse(server_url)) return;
  if (!isLoopbackHost(new URL(server_url).host)) return;
  const told = runs.journal(run.request).linesAfter(0).flatMap(toStep);
  // In a playback, a second confirmation would start another task. Here it means that the task was
  // resumed.
  const first = told.find(({ step }) => step === 'confirmed');
  const steps = told.filter((one) => one.step !== 'confirmed' || one === first);
  const response = await fetch(`${server_url}/chat/steps`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', Authorization: run.authorization },
    body: JSON.stringify({ task_id, steps }),
  });
  if (!response.ok) throw new Error(`The cloud answered with HTTP ${response.status}`);
}

/** The journal's events that are steps under another name. */
const STEPS: Record<string, ChatStep['step']> = {
  'run.failed': 'error',
  'interaction.resolved': 'human_reply',
  'approval.decided': 'human_reply',
};

function toStep(line: string): ChatStep[] {
  const { legacy_step, event_type, payload, created_at } = JSON.parse(line) as RunEvent;
  const step = STEPS[event_type] ?? legacy_step;
  return step ? [{ step, data: payload, timestamp: created_at } as ChatStep] : [];
}
