import type { StoredSnapshot } from '#api/cloud.ts';
import { asRecord } from '../../json-value.ts';
import type { AgentWebview } from '../task/task-types.ts';

/** Gives the browser agent of a recorded task the pictures that were taken of its pages. */
export function withRecordedViews(
  step: string,
  data: unknown,
  snapshots: StoredSnapshot[],
  cloud: string,
): unknown {
  const agent = asRecord(data);
  const isBrowser = step === 'create_agent' && agent.agent_name === 'browser_agent';
  if (!isBrowser || snapshots.length === 0) return data;
  return { ...agent, recorded_views: recordedViews(snapshots, cloud) };
}

/** Uses the last picture of each subtask. */
function recordedViews(snapshots: StoredSnapshot[], cloud: string): AgentWebview[] {
  const last = new Map(snapshots.map((snapshot) => [snapshot.zarno_task_id, snapshot]));
  return [...last.values()].map((snapshot) => {
    const { id, zarno_task_id, browser_url } = snapshot;
    const { image_path } = snapshot as { image_path?: string };
    const picture = snapshot.image_url || image_path || '';
    const img = picture.startsWith('/') && picture.includes('/public') ? cloud + picture : picture;
    return { id: String(id), img, processTaskId: zarno_task_id, url: browser_url };
  });
}
