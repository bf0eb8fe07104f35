/*
 * Runs the history query through the page's own query client against stubbed services. One test
 * changes the history while a reload is under way, the other makes grouping fail so that the plain
 * list is used. The client is shared, so it is emptied after each test and the stubs are undone.
 */
import { QueryObserver } from '@tanstack/react-query';
import { afterEach, expect, test, vi } from 'vitest';
import type { GroupedHistoryProject } from '#api/cloud.ts';
import { heldAnswer, refusal, settle, startServices } from '#page/testing/services.ts';
import { queryClient } from '../query-client.ts';
import { changeHistory, historyQuery } from './grouped-history.ts';

const GROUPED = 'GET /api/v1/chat/histories/grouped';
const sessions = (...ids: string[]) => ({ projects: ids.map((project_id) => ({ project_id })) });

/** What a screen shows of the history. */
function showHistory() {
  const observer = new QueryObserver(queryClient, historyQuery(7, { includeTasks: false }));
  // Subscribing starts the first fetch and makes the query active; invalidating fetches only
  // active queries again.
  observer.subscribe(() => {});
  return {
    ids: () => observer.getCurrentResult().data?.map(({ project_id }) => project_id),
    reload: () => void observer.refetch(),
  };
}

afterEach(() => {
  queryClient.clear();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

test('a late answer does not bring back what was deleted meanwhile', async () => {
  const services = startServices({ [GROUPED]: sessions('a', 'b') });
  const shown = showHistory();
  await vi.waitFor(() => expect(shown.ids()).toEqual(['a', 'b']));

  const late = heldAnswer();
  services.answer(GROUPED, () => late.promise);
  shown.reload();
  // Lets the reload pick up the held answer before the next line replaces it, or nothing would
  // arrive late.
  await settle();
  services.answer(GROUPED, sessions('b', 'c'));
  // Not awaited yet: the change has to start while the reload still counts as fetching, as only
  // then does it fetch again.
  const change = changeHistory((all) => all.filter(({ project_id }) => project_id !== 'a'));
  late.give(sessions('a', 'b'));
  await change;
  await settle();
  // The late answer still had a, and c can only come from the fetch after the change.
  expect(shown.ids()).toEqual(['b', 'c']);
});

test('a service that can not group the history sends it as a list', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
  const task = (id: number, project_id: string, created_at: string, more = {}) => ({
    ...{ id, project_id, created_at, question: `Question ${id}`, tokens: 10, status: 2 },
    ...more,
  });
  startServices({
    [GROUPED]: () => refusal('Unknown', 500),
    'GET /api/v1/chat/histories': {
      items: [
        task(1, 'a', '2026-01-01', { project_name: 'Tea' }),
        task(2, 'b', '2026-01-02'),
        task(3, 'a', '2026-01-03', { status: 1 }),
      ],
    },
  });
  const history = await queryClient.fetchQuery(historyQuery(7, { includeTasks: true }));
  const figures = ({ project_name, task_count, total_tokens, tasks }: GroupedHistoryProject) => [
    ...[project_name, task_count, total_tokens],
    tasks.map(({ id }) => id),
  ];
  // Session a has tasks 1 and 3, so 10 + 10 tokens, with the newer task first and the name from
  // task 1. Its task of 3 January puts it before b, which has no name and is called after its id.
  expect(history.map(figures)).toEqual([
    ['Tea', 2, 20, [3, 1]],
    ['Project b', 1, 10, [2]],
  ]);
  expect(history[0]).toMatchObject({ total_ongoing_tasks: 1, total_completed_tasks: 1 });
});
