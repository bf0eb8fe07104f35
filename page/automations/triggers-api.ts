import type { CloudTrigger, NewTrigger } from '#api/automations.ts';
import { cloudDelete, cloudGet, cloudPost, cloudPut } from '#page/foundation/requests/cloud.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { ignoreGone, listOf, requireAccepted } from '#page/foundation/requests/service-response.ts';
import { trackFeatureUsed, trackScheduledTriggerCreated } from '#page/foundation/usage-events.ts';
import type { TriggerType } from './trigger-records.ts';

type TriggerId = number | string;

const PAGE_SIZE = 50;

/** All of the user's automations, or only those of one session. */
export async function fetchTriggers(projectId?: string): Promise<CloudTrigger[]> {
  const fetchPage = (page: number) => {
    const query = { page, size: PAGE_SIZE, project_id: projectId };
    return logged('fetch triggers', cloudGet('/api/v1/trigger/', query));
  };
  const first = await fetchPage(1);
  const pageCount = Math.ceil((first.total ?? 0) / PAGE_SIZE);
  const others = Array.from({ length: Math.max(0, pageCount - 1) }, (_, index) => index + 2);
  const pages = [first, ...(await Promise.all(others.map(fetchPage)))];
  return pages.flatMap(listOf<CloudTrigger>);
}

export function fetchTrigger(triggerId: TriggerId) {
  return logged('fetch trigger', cloudGet(at('/api/v1/trigger/{triggerId}', { triggerId })));
}

export function fetchTriggerConfigSchema(triggerType: TriggerType) {
  const path = at('/api/v1/trigger/{triggerType}/config', { triggerType });
  return logged('fetch trigger config', cloudGet(path));
}

export async function createTrigger(trigger: NewTrigger & { is_single_execution?: boolean }) {
  const created = await logged('create trigger', cloudPost('/api/v1/trigger/', trigger));
  trackScheduledTriggerCreated({
    trigger_type: trigger.trigger_type,
    schedule: trigger.custom_cron_expression ?? undefined,
    is_single_execution: trigger.is_single_execution ?? false,
  });
  trackFeatureUsed('triggers', { action: 'create' });
  return created;
}

export function updateTrigger(triggerId: TriggerId, patch: Partial<NewTrigger>) {
  const path = at('/api/v1/trigger/{triggerId}', { triggerId });
  return logged('update trigger', cloudPut(path, patch));
}

export async function deleteTrigger(triggerId: TriggerId): Promise<void> {
  await logged(
    'delete trigger',
    cloudDelete(at('/api/v1/trigger/{triggerId}', { triggerId })).catch(ignoreGone),
  );
}

export function activateTrigger(triggerId: TriggerId) {
  const path = at('/api/v1/trigger/{triggerId}/activate', { triggerId });
  return logged('activate trigger', cloudPost(path));
}

export function deactivateTrigger(triggerId: TriggerId) {
  const path = at('/api/v1/trigger/{triggerId}/deactivate', { triggerId });
  return logged('deactivate trigger', cloudPost(path));
}

export function fetchTriggerExecutions(triggerId: TriggerId, page = 1, size = 20) {
  const path = at('/api/v1/trigger/{triggerId}/executions', { triggerId });
  return logged('fetch trigger executions', cloudGet(path, { page, size }));
}

async function logged<Answer>(action: string, request: Promise<Answer>): Promise<Answer> {
  try {
    return requireAccepted(await request);
  } catch (error) {
    console.error(`Failed to ${action}:`, error);
    throw error;
  }
}
