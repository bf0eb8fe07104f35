import type { CloudTrigger, NewTrigger, TriggerExecution } from '#api/automations.ts';
import { cloudDelete, cloudGet, cloudPost, cloudPut } from '#page/foundation/requests/cloud.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { ignoreGone, listOf, requireAccepted } from '#page/foundation/requests/service-response.ts';
import { trackFeatureUsed, trackScheduledTriggerCreated } from '#page/foundation/usage-events.ts';
import type { TriggerType } from './trigger-records.ts';

const PAGE_SIZE = 50;
/** The execution log shows no older ones. */
const LISTED_EXECUTIONS = 50;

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

export function fetchTrigger(triggerId: number) {
  return logged('fetch trigger', cloudGet(at('/api/v1/trigger/{triggerId}', { triggerId })));
}

export function fetchTriggerConfigSchema(triggerType: TriggerType) {
  const path = at('/api/v1/trigger/{triggerType}/config', { triggerType });
  return logged('fetch trigger config', cloudGet(path));
}

export async function createTrigger(trigger: NewTrigger) {
  const created = await logged('create trigger', cloudPost('/api/v1/trigger/', trigger));
  trackScheduledTriggerCreated({
    trigger_type: trigger.trigger_type,
    schedule: trigger.custom_cron_expression ?? undefined,
  });
  trackFeatureUsed('triggers', { action: 'create' });
  return created;
}

export function updateTrigger(triggerId: number, patch: Partial<NewTrigger>) {
  const path = at('/api/v1/trigger/{triggerId}', { triggerId });
  return logged('update trigger', cloudPut(path, patch));
}

export async function deleteTrigger(triggerId: number): Promise<void> {
  await logged(
    'delete trigger',
    cloudDelete(at('/api/v1/trigger/{triggerId}', { triggerId })).catch(ignoreGone),
  );
}

export function activateTrigger(triggerId: number) {
  const path = at('/api/v1/trigger/{triggerId}/activate', { triggerId });
  return logged('activate trigger', cloudPost(path));
}

export function deactivateTrigger(triggerId: number) {
  const path = at('/api/v1/trigger/{triggerId}/deactivate', { triggerId });
  return logged('deactivate trigger', cloudPost(path));
}

/** The latest ones. */
export async function fetchTriggerExecutions(triggerId: number): Promise<TriggerExecution[]> {
  const path = at('/api/v1/trigger/{triggerId}/executions', { triggerId });
  const query = { page: 1, size: LISTED_EXECUTIONS };
  return listOf(await logged('fetch trigger executions', cloudGet(path, query)));
}

async function logged<Answer>(action: string, request: Promise<Answer>): Promise<Answer> {
  try {
    return requireAccepted(await request);
  } catch (error) {
    console.error(`Failed to ${action}:`, error);
    throw error;
  }
}
