/*
 * Joins the projects known for each Space with the task history into one list of sessions, and
 * counts sessions, tasks and automations by the same rule. Where a project is indexed under a
 * Space, that Space wins over the one recorded in the history or the automation. The recorded
 * Space counts only for projects that the index doesn't have.
 */
import type { CloudTrigger } from '#api/automations.ts';
import type { GroupedHistoryProject } from '#api/cloud.ts';
import type { ProjectMeta } from '#page/foundation/spaces/space-records.ts';
import type { SpaceState } from '#page/foundation/spaces/space-state.ts';
import { listUsedSpaceProjects } from '#page/foundation/spaces/visible-projects.ts';
import { toTimestamp } from './list-order.ts';

type KnownSessions = Pick<SpaceState, 'projectsBySpaceId' | 'projectIdIndex'>;

/**
 * The sessions of a Space, last used first. The Space's own list has their names, the history their tasks;
 * each may lack some that the other has.
 */
export function listSpaceSessions(
  spaceId: string,
  { projectsBySpaceId, projectIdIndex }: KnownSessions,
  history: readonly GroupedHistoryProject[],
): GroupedHistoryProject[] {
  // If an id came twice in the history, its last entry would be used here.
  const recorded = new Map(history.map((session) => [session.project_id, session]));
  const listed = listUsedSpaceProjects(projectsBySpaceId, spaceId).map((project) =>
    withListedName(recorded.get(project.id) ?? withoutHistory(project), project),
  );
  // Indexed projects are left out even if the history puts them here: they belong to the Space
  // that the index names.
  const others = history.filter(
    ({ project_id, space_id }) => space_id === spaceId && !projectIdIndex[project_id],
  );
  // The spread makes a new array, so sorting leaves the caller's history as it was.
  return [...listed, ...others].sort(
    (a, b) => toTimestamp(b.latest_task_date) - toTimestamp(a.latest_task_date),
  );
}

function withListedName(
  session: GroupedHistoryProject,
  { name, spaceId }: ProjectMeta,
): GroupedHistoryProject {
  // A blank listed name falls back to the one in the history. The recorded Space is replaced, so a
  // session recorded in "b" but listed in "a" leaves with "a".
  return { ...session, project_name: name.trim() || session.project_name, space_id: spaceId };
}

/**
 * Stands in for a listed project without tasks, which is then sorted by its last update. updatedAt
 * must be a valid time, or toISOString throws.
 */
function withoutHistory({ id, updatedAt }: ProjectMeta): GroupedHistoryProject {
  return {
    project_id: id,
    total_tokens: 0,
    task_count: 0,
    total_triggers: 0,
    latest_task_date: new Date(updatedAt).toISOString(),
    last_prompt: '',
    tasks: [],
    total_completed_tasks: 0,
    total_ongoing_tasks: 0,
    average_tokens_per_task: 0,
  };
}

/** An automation is where its session is, which may have been in another Space when it was created. */
export function spaceOfAutomation(
  { project_id, space_id }: CloudTrigger,
  projectIdIndex: KnownSessions['projectIdIndex'],
): string | undefined {
  return projectIdIndex[project_id] ?? space_id;
}

export interface SpaceFigures {
  sessions: number;
  tasks: number;
  /** Undefined while they aren't known. */
  automations: number | undefined;
}

/**
 * Shared by all who import it, so copy it before changing a number.
 */
export const NO_FIGURES: SpaceFigures = { sessions: 0, tasks: 0, automations: 0 };

/** The numbers of entries for all Spaces. Sessions are counted as `listSpaceSessions` lists them. */
export function countBySpace(
  { projectsBySpaceId, projectIdIndex }: KnownSessions,
  history: readonly GroupedHistoryProject[],
  automations: readonly CloudTrigger[] | undefined,
): Map<string, SpaceFigures> {
  const figures = new Map<string, SpaceFigures>();
  const figuresOf = (spaceId: string) => {
    // An array, even an empty one, gives 0 here, while undefined stays undefined.
    const known = figures.get(spaceId) ?? { ...NO_FIGURES, automations: automations && 0 };
    figures.set(spaceId, known);
    return known;
  };
  // This sets the number where the next loop adds to it, so it has to run first. It also gives
  // Spaces without any sessions an entry.
  for (const spaceId of Object.keys(projectsBySpaceId)) {
    figuresOf(spaceId).sessions = listUsedSpaceProjects(projectsBySpaceId, spaceId).length;
  }
  for (const { project_id, space_id, task_count } of history) {
    const holder = projectIdIndex[project_id];
    const spaceId = holder ?? space_id;
    if (!spaceId) continue;
    const counted = figuresOf(spaceId);
    // A session with a holder belongs to the list counted above, so only its tasks are added.
    if (!holder) counted.sessions += 1;
    counted.tasks += task_count || 0;
  }
  for (const automation of automations ?? []) {
    const spaceId = spaceOfAutomation(automation, projectIdIndex);
    if (!spaceId) continue;
    const counted = figuresOf(spaceId);
    counted.automations = (counted.automations ?? 0) + 1;
  }
  return figures;
}
