/*
 * Keeps the tasks of each user and answers the routes that record, group, rename, delete, play
 * back and share them. Deleting goes through remove, which clears what was stored for the task and
 * leaves a row in deleted_tasks; forgetNames later compares those rows with the remaining
 * histories to find sessions without tasks. Sharing stores a token with the task and its owner,
 * and sharedRoutes looks both up again whenever the link is used. Playback of own and of shared
 * tasks ends in playBack, but shared steps pass through toSharedSteps first.
 */
import { randomBytes } from 'node:crypto';
import type { CloudTrigger } from '#api/automations.ts';
import type {
  CloudProject,
  CloudRequests,
  CloudSpace,
  GroupedHistoryProject,
  StoredHistory,
} from '#api/cloud.ts';
import type { ChatStep } from '#api/run-stream.ts';
import type { Records } from '#disk/records.ts';
import { eventStream } from '../http/event-stream.ts';
import { Refused, type Routes, requiredText } from '../http/routes.ts';
import { say } from '../texts/index.ts';
import type { Account } from './accounts.ts';
import type { CloudFiles } from './files.ts';
import type { RunSteps } from './run-steps.ts';
import { hideSecrets } from './secrets-in-shared-tasks.ts';
import { hidePlaces, toSharedSteps } from './shared-steps.ts';

const COMPLETED = 2;
/** Longer pauses between two steps are shortened in a playback. */
const LONGEST_PAUSE_SECONDS = 5;

type Owned<Item> = Item & { owner: number };
/**
 * What remains of a task after its deletion: enough to tell whose it was and to which session it
 * belonged.
 */
export type DeletedTask = Pick<Owned<StoredHistory>, 'owner' | 'project_id' | 'task_id'>;
interface Share {
  task_id: string;
  owner: number;
}

/** The history of a user's sessions: the requests and their results. */
export function createHistories(
  records: Records,
  steps: RunSteps,
  files: CloudFiles,
  /** Called when the user has deleted a task. */
  onDeleted: () => void,
) {
  const histories = records.table<Owned<StoredHistory>>('histories');
  const projects = records.table<CloudProject>('projects');
  const triggers = records.table<Owned<CloudTrigger>>('triggers');
  const shares = records.table<Share>('shares');
  const deleted = records.table<DeletedTask>('deleted_tasks');

  function historyOf(caller: Account, id: string): Owned<StoredHistory> {
    const history = histories.get(id);
    // Somebody else's task gets the same 404 as one that doesn't exist, because a missing history
    // has no owner that could equal the caller.
    if (history?.owner !== caller.id) throw new Refused(404, say('Task not found'));
    return history;
  }

  function ownHistories(caller: Account): StoredHistory[] {
    return histories
      .all()
      .filter((history) => history.owner === caller.id)
      .map(withoutOwner);
  }

  // Also has to work without tasks, since the route for a single session may pass none: the counts
  // are then 0 and the texts empty or null. Tasks of 100, 250 and 300 tokens give a total of 650
  // and an average of 217.
  function group(caller: Account, projectId: string, tasks: StoredHistory[]) {
    const found = projects.get(projectId);
    // A project of another user is treated as if there were none, so its name and Space don't show
    // up in the result.
    const project = found?.user_id === caller.id ? found : undefined;
    // The times come from toISOString, so comparing them as text puts them in order of time.
    // toSorted leaves the given array as it is.
    const newestFirst = tasks.toSorted((a, b) => b.created_at.localeCompare(a.created_at));
    const [newest] = newestFirst;
    const tokens = tasks.reduce((sum, task) => sum + task.tokens, 0);
    // Every other status counts as ongoing, because that number is the rest of the tasks.
    const completed = tasks.filter((task) => task.status === COMPLETED).length;
    return {
      project_id: projectId,
      space_id: newest?.space_id ?? project?.space_id ?? null,
      project_name:
        newestFirst.find((task) => task.project_name)?.project_name ?? project?.name ?? null,
      total_tokens: tokens,
      task_count: tasks.length,
      total_triggers: triggers
        .all()
        .filter((one) => one.owner === caller.id && one.project_id === projectId).length,
      latest_task_date: newest?.created_at ?? '',
      last_prompt: newest?.question ?? '',
      tasks: newestFirst,
      total_completed_tasks: completed,
      total_ongoing_tasks: tasks.length - completed,
      average_tokens_per_task: tasks.length ? Math.round(tokens / tasks.length) : 0,
      latest_task_failed: newest?.ended_with_failure === true,
    } satisfies GroupedHistoryProject;
  }

  /** The records of deleted sessions stay, because agent backends learn of the deletion from them. */
  function forgetNames(): void {
    // Begins with the sessions that have lost a task and strikes out those that still have one. Of
    // the rest, only archived projects that still have a name are cleared, so running this again
    // changes nothing.
    const sessions = new Set(deleted.all().map(({ project_id }) => project_id));
    for (const { project_id } of histories.all()) sessions.delete(project_id);
    for (const id of sessions) {
      const project = projects.get(id);
      if (project?.status !== 'archived' || !project.name) continue;
      projects.put(id, { ...project, name: '', description: null, metadata: {} });
    }
  }
  // Also done at the start, for names that an earlier run of the program didn't get to, for
  // instance because it ended in the middle of remove.
  forgetNames();

  /** Deletes a task with everything that was stored for it. */
  async function remove(history: Owned<StoredHistory>): Promise<void> {
    const { id, owner, project_id, task_id } = history;
    // Steps and files go first. If this fails or the program ends here, the history is still there
    // and the user can delete the task again.
    await Promise.all([steps.remove(owner, task_id), files.removeOf(owner, task_id)]);
    // Otherwise pages couldn't tell it from one whose record was damaged.
    deleted.put(`${owner}/${task_id}`, { owner, project_id, task_id });
    // Comes after the row in deleted_tasks was put, so that the task can be found in at least one
    // of the two tables at any moment.
    histories.remove(id);
    const isOfSession = (one: Owned<StoredHistory>) =>
      one.owner === owner && one.project_id === project_id;
    // Asked after the task's own row is gone, since that row would otherwise count as a remaining
    // one. Files can also be stored for the session itself, and they go with its last task.
    const isLast = !histories.all().some(isOfSession);
    if (isLast) {
      await files.removeOf(owner, project_id);
      forgetNames();
    }
    records.eraseRemoved();
  }

  async function forgetSession(caller: Account, projectId: string): Promise<void> {
    for (const history of histories.all()) {
      // One after the other, so that remove finds the session empty only at its last task.
      if (history.owner === caller.id && history.project_id === projectId) await remove(history);
    }
  }

  /** Returns the sessions with tasks in the Space. */
  function sessionsIn(caller: Account, spaceId: string): string[] {
    // A session appears once for each of its tasks in the Space, so the result can hold the same
    // id several times.
    return ownHistories(caller)
      .filter(({ space_id }) => space_id === spaceId)
      .map(({ project_id }) => project_id);
  }

  const routes: Routes<CloudRequests, Account> = {
    'POST /api/v1/chat/history': ({ caller, body }) => {
      const projectId = requiredText(body, 'project_id');
      const taskId = requiredText(body, 'task_id');
      // A resumed run keeps its record.
      const existing = histories
        .all()
        .find((one) => one.owner === caller.id && one.task_id === taskId);
      // The body is ignored in this case, so the tokens, the status and the summary so far are
      // kept. As this comes before the check for archived sessions, a task that is already
      // recorded isn't refused by it.
      if (existing) return withoutOwner(existing);
      const project = projects.get(projectId);
      // A page that doesn't know it yet would begin work that nobody sees.
      if (project?.user_id === caller.id && project.status === 'archived') {
        throw new Refused(410, say('This session was deleted'));
      }
      const id = records.nextId('histories');
      const now = new Date().toISOString();
      // The body is spread first, so that a request can't choose the id, the owner or the times of
      // its record.
      return withoutOwner(
        histories.put(id, {
          ...body,
          user_id: caller.id,
          id,
          owner: caller.id,
          project_name: null,
          summary: null,
          created_at: now,
          updated_at: now,
        }),
      );
    },
    'PUT /api/v1/chat/history/{historyId}': ({ caller, parameters, body }) => {
      const history = historyOf(caller, parameters.historyId);
      // Only these five fields can be changed. With ?? a missing or null value keeps the old one,
      // while 0 tokens or a false ended_with_failure are taken over.
      const { project_name, summary, tokens, status, ended_with_failure } = body;
      return withoutOwner(
        histories.put(history.id, {
          ...history,
          project_name: project_name ?? history.project_name,
          summary: summary ?? history.summary,
          tokens: tokens ?? history.tokens,
          status: status ?? history.status,
          ended_with_failure: ended_with_failure ?? history.ended_with_failure,
          updated_at: new Date().toISOString(),
        }),
      );
    },
    'DELETE /api/v1/chat/history/{historyId}': async ({ caller, parameters }) => {
      // historyOf throws before anything is touched if the task isn't the caller's. onDeleted is
      // called only once the removal is complete.
      await remove(historyOf(caller, parameters.historyId));
      onDeleted();
      return {};
    },
    'GET /api/v1/chat/histories': ({ caller }) => ({ items: ownHistories(caller) }),
    'GET /api/v1/chat/histories/grouped': ({ caller, query }) => {
      const byProject = new Map<string, StoredHistory[]>();
      for (const history of ownHistories(caller)) {
        // Tasks outside the wanted Space are left out before grouping, so the totals of a session
        // cover only its tasks in that Space.
        if (query.space_id && history.space_id !== query.space_id) continue;
        const tasks = byProject.get(history.project_id);
        if (tasks) tasks.push(history);
        else byProject.set(history.project_id, [history]);
      }
      const groups = [...byProject].map(([id, tasks]) => group(caller, id, tasks));
      groups.sort((a, b) => b.latest_task_date.localeCompare(a.latest_task_date));
      // Emptied only now, because group needs the tasks for its sums. task_count still gives their
      // real number.
      if (query.include_tasks !== 'true') for (const one of groups) one.tasks = [];
      return { projects: groups };
    },
    'GET /api/v1/chat/histories/grouped/{projectId}': ({ caller, parameters }) => {
      // An unknown session isn't an error here: it gives a group without tasks, along with the ids
      // of those the caller has deleted from it.
      const isOfSession = (one: { project_id: string }) => one.project_id === parameters.projectId;
      return {
        ...group(caller, parameters.projectId, ownHistories(caller).filter(isOfSession)),
        deleted_task_ids: deleted
          .all()
          .filter((one) => one.owner === caller.id && isOfSession(one))
          .map(({ task_id }) => task_id),
      };
    },
    'PUT /api/v1/chat/project/{projectId}/name': ({ caller, parameters, query }) => {
      const name = requiredText(query, 'new_name');
      // The name has to be written to each task as well, because group prefers a task's
      // project_name to the name of the project. If only the project were renamed, an older name
      // in a task would still be shown.
      for (const history of histories.all()) {
        if (history.owner !== caller.id || history.project_id !== parameters.projectId) continue;
        histories.put(history.id, { ...history, project_name: name });
      }
      const project = projects.get(parameters.projectId);
      if (project?.user_id === caller.id) projects.put(project.id, { ...project, name });
      return { code: 0 };
    },

    'POST /api/v1/chat/steps': async ({ caller, body }) => {
      const taskId = requiredText(body, 'task_id');
      await steps.keep(caller.id, taskId, body.steps);
      return {};
    },
    'GET /api/v1/chat/steps/playback/{taskId}': async ({ caller, parameters, query, request }) => {
      const own = await steps.read(caller.id, parameters.taskId);
      return playBack(own, query.delay_time, request);
    },
    'POST /api/v1/chat/share': ({ caller, body }) => {
      const taskId = requiredText(body, 'task_id');
      // The link will later read the steps as the owner stored with it, so it may only be made for
      // a task that the caller has.
      if (!ownHistories(caller).some((history) => history.task_id === taskId)) {
        throw new Refused(404, say('Task not found'));
      }
      // In a link, the first two underscores end it.
      const token = randomBytes(24).toString('hex');
      shares.put(token, { task_id: taskId, owner: caller.id });
      return { share_token: token };
    },
  };
  return { routes, forgetSession, sessionsIn };
}

/** Shared sessions, which anyone with the link can see. */
export function sharedRoutes(records: Records, steps: RunSteps): Routes<CloudRequests, null> {
  const shares = records.table<Share>('shares');
  const histories = records.table<Owned<StoredHistory>>('histories');
  const spaces = records.table<CloudSpace>('spaces');

  // An unknown token doesn't throw here: history is undefined and recorded is null, and each route
  // decides what to answer. The history is looked up anew each time, so a link to a deleted task
  // no longer finds one, although its share may still be stored.
  async function find(shareToken: string) {
    const share = shares.get(shareToken);
    const history = histories
      .all()
      .find((one) => one.task_id === share?.task_id && one.owner === share.owner);
    const recorded = share ? await steps.read(share.owner, share.task_id) : null;
    const folder = spaces.get(history?.space_id ?? '')?.root_path;
    // Agents may repeat what the user has told them in an earlier task.
    const messages = histories
      .all()
      .filter((one) => one.owner === share?.owner && one.project_id === history?.project_id)
      .map(({ question }) => question);
    return { history, recorded, folder, messages };
  }

  return {
    'GET /api/v1/chat/share/info/{shareToken}': async ({ parameters }) => {
      const { history, recorded, folder, messages } = await find(parameters.shareToken);
      if (!history) throw new Refused(404, say('This link is invalid'));
      // A task without recorded steps still shows its question. The steps are only used here to
      // find what has to be hidden in it.
      const steps = recorded ?? [];
      const question = hideSecrets(steps, messages)(history.question);
      return { question: hidePlaces(steps, folder)(question) };
    },
    'GET /api/v1/chat/share/playback/{shareToken}': async ({ parameters, query, request }) => {
      const { recorded, ...about } = await find(parameters.shareToken);
      // If nothing was recorded, null is passed on, and playBack answers with its message instead
      // of an empty playback.
      const shared = recorded && toSharedSteps(recorded, about);
      return playBack(shared, query.delay_time, request);
    },
  };
}

function playBack(steps: ChatStep[] | null, delay: string | undefined, request: Request): Response {
  // A delay of "2" gives 2000 ms and "60" is cut to 5000. A missing or unreadable one gives 0, and
  // then the steps are sent without waiting.
  const pause = Math.min(Number(delay) || 0, LONGEST_PAUSE_SECONDS) * 1000;
  return eventStream(request, async (send, { wait }) => {
    // The stream has already begun at this point, so the error is sent as an event in it and not
    // as an HTTP status.
    if (!steps)
      return send({ data: { error: say('The steps of this task are not on this service') } });
    for (const step of steps) {
      send({ data: step });
      if (pause) await wait(pause);
    }
  });
}

/**
 * Makes a copy, so the stored row keeps its owner. The cast is needed because TypeScript can't see
 * that the remaining fields are those of Item.
 */
function withoutOwner<Item extends object>({
  owner: _,
  ...item
}: Owned<Item>): Omit<Item, 'owner'> & Item {
  return item as Item;
}
