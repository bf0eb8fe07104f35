import type { GroupedHistoryProject, StoredHistory } from '#api/cloud.ts';
import { getAuthStore } from '../account/auth-store.ts';
import { queryClient } from '../query-client.ts';
import { cloudGet } from '../requests/cloud.ts';
import { once } from '../requests/once.ts';
import { isList, listOf } from '../requests/service-response.ts';
import { newestSessionName } from './session-names.ts';

interface HistoryChoice {
  includeTasks: boolean;
  spaceId?: string;
}

const requests = new Map<string, Promise<GroupedHistoryProject[] | null>>();

/** The cloud's chat history by session; null when the service can't group it. */
export function fetchGroupedHistoryProjects(
  choice: HistoryChoice,
): Promise<GroupedHistoryProject[] | null> {
  // The next user may ask before this one's answer has arrived, and must not get it.
  const key = JSON.stringify([getAuthStore().user_id, choice.includeTasks, choice.spaceId]);
  return once(requests, key, () => askForGroups(choice));
}

async function askForGroups({ includeTasks, spaceId }: HistoryChoice) {
  const answer = await cloudGet('/api/v1/chat/histories/grouped', {
    include_tasks: includeTasks,
    space_id: spaceId || undefined,
  });
  if (!Array.isArray(answer?.projects)) return null;
  return answer.projects.map((one) => ({
    ...one,
    project_name: newestSessionName(one.project_id, one.project_name),
  }));
}

const HISTORY_KEY = 'history';

/** For `useQuery`: the user's sessions in the cloud's history. Each user has their own. */
export function historyQuery(userId: number | null, choice: HistoryChoice) {
  return {
    queryKey: [HISTORY_KEY, userId, choice],
    queryFn: () => fetchHistory(choice),
  };
}

async function fetchHistory(choice: HistoryChoice): Promise<GroupedHistoryProject[]> {
  const grouped = await askForGroups(choice).catch((error) => {
    console.warn('Failed to fetch grouped history tasks, falling back to legacy:', error);
    return null;
  });
  return grouped ?? fetchLegacyHistoryGroups();
}

/** Groups the plain list, for a service that can't do it. */
async function fetchLegacyHistoryGroups(): Promise<GroupedHistoryProject[]> {
  const answer = await cloudGet('/api/v1/chat/histories');
  if (!isList(answer)) throw new Error('The cloud service sent no history');
  return groupHistoryTasksByProject(listOf<StoredHistory>(answer));
}

/** Changes what `historyQuery` has loaded. Answers that are still under way don't include the change. */
export async function changeHistory(
  change: (sessions: GroupedHistoryProject[]) => GroupedHistoryProject[],
): Promise<void> {
  const filter = { queryKey: [HISTORY_KEY] };
  const isLoading = queryClient.isFetching(filter) > 0;
  await queryClient.cancelQueries(filter);
  queryClient.setQueriesData<GroupedHistoryProject[]>(
    filter,
    (sessions) => sessions && change(sessions),
  );
  if (isLoading) await queryClient.invalidateQueries(filter);
}

/** Fetches it again where it is shown. */
export function reloadHistory(): Promise<void> {
  return queryClient.invalidateQueries({ queryKey: [HISTORY_KEY] });
}

const ONGOING = 1;
const COMPLETED = 2;

/** The newest session and the newest task in it come first. */
function groupHistoryTasksByProject(tasks: StoredHistory[]): GroupedHistoryProject[] {
  const projects = new Map<string, StoredHistory[]>();
  for (const task of tasks) {
    const others = projects.get(task.project_id);
    if (others) others.push(task);
    else projects.set(task.project_id, [task]);
  }
  return [...projects.values()]
    .map(summarizeProject)
    .sort((a, b) => newestFirst(a.latest_task_date, b.latest_task_date));
}

function summarizeProject(tasks: StoredHistory[]): GroupedHistoryProject {
  const [first] = tasks as [StoredHistory];
  const total = tasks.reduce((sum, { tokens }) => sum + (tokens || 0), 0);
  const sorted = tasks.toSorted((a, b) => newestFirst(a.created_at, b.created_at));
  return {
    project_id: first.project_id,
    space_id: first.space_id ?? null,
    project_name: first.project_name || `Project ${first.project_id}`,
    total_tokens: total,
    task_count: tasks.length,
    total_triggers: 0,
    latest_task_date: sorted[0]?.created_at || new Date().toISOString(),
    last_prompt: first.question || '',
    tasks: sorted,
    total_completed_tasks: tasks.filter(({ status }) => status === COMPLETED).length,
    total_ongoing_tasks: tasks.filter(({ status }) => status === ONGOING).length,
    average_tokens_per_task: Math.round(total / tasks.length),
  };
}

function newestFirst(a: string | undefined, b: string | undefined): number {
  return (Date.parse(b ?? '') || 0) - (Date.parse(a ?? '') || 0);
}
