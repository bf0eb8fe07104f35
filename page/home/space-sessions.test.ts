/*
 * Checks that the session list of one Space and the figures counted for all Spaces agree. Both
 * tests read the same fixtures, in which the projects of Space "a" and the task history overlap
 * only in part.
 */
import { expect, test } from 'vitest';
import type { CloudTrigger } from '#api/automations.ts';
import type { GroupedHistoryProject } from '#api/cloud.ts';
import type { ProjectMeta } from '#page/foundation/spaces/space-records.ts';
import { indexProjects } from '#page/foundation/spaces/space-state.ts';
import { countBySpace, listSpaceSessions } from './space-sessions.ts';

/**
 * Takes 1 to 9 only, as the zero before the digit is fixed.
 */
const day = (number: number) => `2026-01-0${number}T00:00:00.000Z`;

function listed(id: string, name: string, updatedAt = day(1)) {
  return { id, spaceId: 'a', name, status: 'active', updatedAt: Date.parse(updatedAt) };
}

/**
 * There is no project_name here, so a name in a result must come from the Space's own list.
 */
function recorded(project_id: string, space_id: string | null, latest_task_date: string) {
  return { project_id, space_id, latest_task_date, task_count: 2, tasks: [] };
}

/**
 * "moved" was in the other Space when its tasks ran; "old" is no longer listed, but has some left;
 * "unused" came with its Space, and nothing was said in it.
 */
const projectsBySpaceId = {
  a: {
    new: listed('new', 'New one', day(3)),
    moved: listed('moved', ' Renamed '),
    unused: listed('unused', 'new project'),
    gone: { ...listed('gone', 'Gone'), status: 'archived' },
  },
} as unknown as Record<string, Record<string, ProjectMeta>>;
const known = { projectsBySpaceId, projectIdIndex: indexProjects(projectsBySpaceId) };
const history = [
  recorded('moved', 'b', day(4)),
  recorded('old', 'a', day(2)),
  recorded('elsewhere', 'b', day(1)),
] as unknown as GroupedHistoryProject[];

// Day 4, day 3 and day 2 give the order. "moved" has its trimmed name from the list and its 2
// tasks from the history.
test('the sessions of a Space come from its list and from the history', () => {
  const sessions = listSpaceSessions('a', known, history);
  expect(sessions.map((one) => [one.project_id, one.project_name, one.task_count])).toEqual([
    ['moved', 'Renamed', 2],
    ['new', 'New one', 0],
    ['old', undefined, 2],
  ]);
});

// For "a", two listed sessions and "old" make 3, and the tasks of "moved" and "old" make 4. "b"
// has no project list, so its entry comes from "elsewhere" alone.
test('the figures of all Spaces agree with their lists', () => {
  const automations = [
    { project_id: 'new', space_id: 'a' },
    { project_id: 'moved', space_id: 'b' },
    { project_id: 'elsewhere', space_id: 'b' },
  ] as CloudTrigger[];
  expect(Object.fromEntries(countBySpace(known, history, automations))).toEqual({
    a: { sessions: 3, tasks: 4, automations: 2 },
    b: { sessions: 1, tasks: 2, automations: 1 },
  });
});
