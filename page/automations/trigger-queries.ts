import { type UseQueryResult, useQuery } from '@tanstack/react-query';
import type { CloudTrigger, TriggerConfigSchema } from '#api/automations.ts';
import { queryClient } from '#page/foundation/query-client.ts';
import { ignoreGone } from '#page/foundation/requests/service-response.ts';
import { openTabChannel } from '#page/foundation/tab-channel.ts';
import type { TriggerType } from './trigger-records.ts';
import { withChosenStatus } from './trigger-switch.ts';
import { fetchTrigger, fetchTriggerConfigSchema, fetchTriggers } from './triggers-api.ts';

const CONFIG_LIFE_MS = 10 * 60_000;

/** The query cache's keys for automations. */
export const triggerKeys = {
  all: ['triggers'],
  /** Those of all sessions. */
  ofUser: ['triggers', 'user'],
  lists: ['triggers', 'list'],
  list: (projectId: string) => ['triggers', 'list', projectId],
  one: (triggerId: number) => ['triggers', 'one', triggerId],
  executions: (triggerId: number) => ['triggers', 'executions', triggerId],
  configs: (type: TriggerType) => ['triggers', 'configs', type],
} as const;

/** All of the user's automations, or only those of one session, switched as the user has chosen. */
export async function listTriggers(projectId?: string): Promise<CloudTrigger[]> {
  return (await fetchTriggers(projectId)).map(withChosenStatus);
}

export function useProjectTriggers(projectId: string | null): UseQueryResult<CloudTrigger[]> {
  return useQuery({
    queryKey: triggerKeys.list(projectId ?? ''),
    queryFn: () => listTriggers(projectId ?? ''),
    enabled: projectId !== null,
  });
}

export function useTriggerConfig(type: TriggerType): UseQueryResult<TriggerConfigSchema> {
  return useQuery(configQuery(type));
}

export function prefetchTriggerConfig(type: TriggerType): Promise<void> {
  return queryClient.prefetchQuery(configQuery(type));
}

function configQuery(type: TriggerType) {
  return {
    queryKey: triggerKeys.configs(type),
    queryFn: async () => (await fetchTriggerConfigSchema(type)).schema_,
    staleTime: CONFIG_LIFE_MS,
  };
}

/** Null if it is gone, undefined if nobody knows. */
export function findTrigger(triggerId: number): Promise<CloudTrigger | null | undefined> {
  return loadTrigger(triggerId).catch(() => undefined);
}

/** Null if it is gone. */
export async function loadTrigger(triggerId: number): Promise<CloudTrigger | null> {
  try {
    return await queryClient.fetchQuery({
      queryKey: triggerKeys.one(triggerId),
      queryFn: () => fetchTrigger(triggerId),
      staleTime: CONFIG_LIFE_MS,
      retry: false,
    });
  } catch (error) {
    ignoreGone(error);
    return null;
  }
}

const otherTabs = openTabChannel<null>('automations', () => void invalidateTriggers());

/** Call this when the user has created, changed or deleted an automation: all tabs load their lists again. */
export function reloadTriggersInAllTabs(): Promise<void> {
  otherTabs.post(null);
  return invalidateTriggers();
}

/** Lists that are shown are loaded again. */
export function invalidateTriggers(): Promise<void> {
  const isConfig = (key: readonly unknown[]) => key[1] === 'configs';
  return queryClient.invalidateQueries({
    queryKey: triggerKeys.all,
    predicate: ({ queryKey }) => !isConfig(queryKey),
  });
}

/** Shows a new or changed automation at once, before the cloud is asked for the list. */
export function showTrigger(trigger: CloudTrigger): void {
  expectTrigger(trigger);
  void reloadTriggersInAllTabs();
}

/** Shows an automation as it will be once the cloud has stored the user's change. */
export function expectTrigger(trigger: CloudTrigger): void {
  queryClient.setQueryData<CloudTrigger[]>(triggerKeys.list(trigger.project_id), (list) => {
    if (!list) return undefined;
    const isKnown = list.some(({ id }) => id === trigger.id);
    return isKnown
      ? list.map((one) => (one.id === trigger.id ? trigger : one))
      : [...list, trigger];
  });
}

/** Call this when the cloud has deleted it. */
export function hideTrigger(triggerId: number): void {
  // Its list of executions is still shown, and would be asked for again and again.
  queryClient.removeQueries({ queryKey: triggerKeys.executions(triggerId) });
  queryClient.setQueriesData<CloudTrigger[]>({ queryKey: triggerKeys.lists }, (list) =>
    list?.filter(({ id }) => id !== triggerId),
  );
  void reloadTriggersInAllTabs();
}

/** Call this when one of its executions has begun or ended, which may also have switched it off. */
export async function refreshTrigger(triggerId: number): Promise<void> {
  void queryClient.invalidateQueries({ queryKey: triggerKeys.executions(triggerId) });
  const trigger = findListedTrigger(triggerId) && (await fetchTrigger(triggerId).catch(() => null));
  if (!trigger) return;
  queryClient.setQueriesData<CloudTrigger[]>({ queryKey: triggerKeys.lists }, (list) =>
    list?.map((one) => (one.id === triggerId ? withChosenStatus(trigger) : one)),
  );
}

/** As the lists show it that have been loaded so far. */
export function findListedTrigger(triggerId: number): CloudTrigger | undefined {
  return queryClient
    .getQueriesData<CloudTrigger[]>({ queryKey: triggerKeys.lists })
    .flatMap(([, list]) => list ?? [])
    .find(({ id }) => id === triggerId);
}
