/*
 * Builds the table of HTTP handlers through which a page starts, steers, answers and replays runs.
 * Requests about work in progress go through the conductor to a live `Run`, while the `/runs`
 * handlers mostly start from the stored record, so those also serve runs that are over. Text that
 * comes in while a task is open becomes a follow-up, and is marked as admitted once a run has been
 * started under its id. Handlers refuse by throwing `Refused`, and the two streams stay open
 * through `untilAborted`. The handlers keep no state of their own between requests.
 */
import { randomUUID } from 'node:crypto';
import { setImmediate as nextTurn } from 'node:timers/promises';
import type { NewFollowUp } from '#api/backend.ts';
import type { RunStatus } from '#api/run-stream.ts';
import { eventStream } from '../../http/event-stream.ts';
import { Refused, requiredText } from '../../http/routes.ts';
import { say } from '../../texts/index.ts';
import type { BackendRoutes } from '../account.ts';
import type { Conductor } from './conductor.ts';
import type { FollowUps } from './follow-ups.ts';
import type { Run } from './run.ts';
import type { RunStore, StoredRun } from './run-store.ts';

/**
 * An interrupted run counts as finished here although it can be resumed, because nothing more is
 * written for it until then.
 */
const FINISHED = new Set<RunStatus>(['completed', 'failed', 'cancelled', 'interrupted']);
/**
 * Also the upper limit for a requested page, and the size of the portions in which a stream
 * replays its journal.
 */
const EVENTS_PER_PAGE = 500;
/** Ids become file names. */
const SAFE_ID = /^[\w-]{1,128}$/;

export function runRoutes(
  conductor: Conductor,
  runs: RunStore,
  followUps: FollowUps,
  /** Ends what the agents of a session have left running. */
  endPrograms: (projectId: string) => void,
): BackendRoutes {
  // Looks in the store, so it also finds runs that ended long ago. `openRun` asks the conductor
  // instead and finds only a session's current one.
  function storedRun(runId: string): StoredRun {
    const run = runs.get(runId);
    if (!run) throw new Refused(404, say('Task not found'));
    return run;
  }

  function openRun(projectId: string): Run {
    const run = conductor.runOf(projectId);
    if (!run) throw new Refused(404, say('This session has no open task'));
    return run;
  }

  /** The page sends it as soon as the session's agents are free. */
  function addWaiting(
    projectId: string,
    taskId: string | undefined,
    message: Pick<NewFollowUp, 'content' | 'attachment_paths' | 'delivery_mode'>,
  ): void {
    // Called only for its check: without an open task this throws the 404 before anything is
    // stored.
    openRun(projectId);
    requiredText(message, 'content');
    // The given id may be that of the task which the message is about.
    const request_id = taskId && !runs.get(taskId) ? taskId : randomUUID();
    if (!SAFE_ID.test(request_id)) throw new Refused(422, 'task_id is not valid');
    followUps.create(projectId, { ...message, request_id, source: 'remote_control' });
  }

  return {
    'POST /chat': ({ body, request }) => {
      requiredText(body, 'question');
      requiredText(body, 'project_id');
      if (!SAFE_ID.test(body.run_id)) throw new Refused(422, 'run_id is not valid');
      // This comes before `admitted`, so that a follow-up isn't marked as admitted if opening the
      // session throws.
      const session = conductor.open(
        {
          ...body,
          task_id: body.run_id,
          attaches: body.attaches ?? [],
          new_agents: body.new_agents ?? [],
        },
        request.headers.get('authorization'),
      );
      followUps.admitted(body.run_id);
      // The stream ends when its own signal aborts or the session ends, whichever comes first.
      // Either way `untilAborted` calls the function that `session.read` returned.
      return eventStream(request, (send, { signal }) =>
        untilAborted([signal, session.ended], () =>
          session.read(body.run_id, (step) => send({ data: step })),
        ),
      );
    },
    'POST /chat/{projectId}': ({ parameters, body, request }) => {
      requiredText(body, 'question');
      if (!SAFE_ID.test(body.task_id)) throw new Refused(422, 'task_id is not valid');
      conductor.next(parameters.projectId, body, request.headers.get('authorization'));
      followUps.admitted(body.task_id);
      return {};
    },
    'DELETE /chat/{projectId}': ({ parameters }) => {
      conductor.end(parameters.projectId);
      return {};
    },
    'GET /chat/{projectId}/status': ({ parameters }) => {
      const run = conductor.runOf(parameters.projectId);
      const atWork = run?.isPaused ? 'paused' : 'running';
      return {
        has_lock: run !== null,
        status: conductor.isBusy(parameters.projectId) ? atWork : 'done',
      };
    },
    'POST /chat/{projectId}/human-reply': ({ parameters, body }) => {
      const runs = conductor.runsOf(parameters.projectId);
      const { interaction_id: id, reply, decision_request_id } = body;
      // `some` stops at the first run that takes the answer, so one reply never answers questions
      // in two runs. A repeated request with the same answer counts as taken again, but with a
      // different answer it is turned down and gets one of the texts below.
      if (runs.some((run) => run.answer(id, { reply }, decision_request_id))) return { code: 0 };
      const text = runs.some((run) => run.isAnswered(id))
        ? say('This question was answered elsewhere.')
        : say('The task no longer waits for this answer.');
      return { code: 1, text };
    },
    'POST /chat/{projectId}/skip-task': ({ parameters, body }) => {
      // Throws the 404 if the session has no open task, even when `task_id` is given.
      const current = openRun(parameters.projectId);
      const runs = conductor.runsOf(parameters.projectId);
      // Two tabs may stop the same task, and the first one lets the next task begin.
      const run = body.task_id ? runs.find(({ id }) => id === body.task_id) : current;
      // If the named task is already gone, `run` is undefined and nothing happens. Falling back to
      // the current task would stop the next one by mistake.
      run?.stop('skipped');
      return {};
    },
    'PUT /chat/{projectId}': ({ parameters, body: { question, task_id, attaches = [] } }) => {
      addWaiting(parameters.projectId, task_id, {
        content: question,
        attachment_paths: attaches,
        // It adds to the current task, which the others may not.
        delivery_mode: 'send_now',
      });
      return {};
    },
    'POST /chat/{projectId}/add-task': ({ parameters, body }) => {
      const { task_id, content, additional_info: more, insert_position } = body;
      addWaiting(parameters.projectId, task_id, {
        content: typeof more === 'string' && more ? `${content}\n\n${more}` : content,
        attachment_paths: [],
        delivery_mode: insert_position === 0 ? 'send_now' : 'wait',
      });
      return {};
    },
    'DELETE /chat/{projectId}/remove-task/{taskId}': ({ parameters }) => {
      followUps.withdraw(parameters.projectId, parameters.taskId);
      return {};
    },
    'PUT /task/{projectId}': ({ parameters, body }) => {
      openRun(parameters.projectId).changePlan(body.task);
      return {};
    },
    'POST /task/{projectId}/start': ({ parameters }) => {
      openRun(parameters.projectId).start();
      return {};
    },
    'PUT /task/{projectId}/take-control': ({ parameters, body }) => {
      // The page sends this when the user ends the session, even if no task is open.
      if (body.action === 'stop') endPrograms(parameters.projectId);
      // Must come after `endPrograms`, since it throws when no task is open and the programs would
      // then keep running.
      const run = openRun(parameters.projectId);
      if (body.action === 'pause') run.pause();
      else if (body.action === 'resume') run.resume();
      else for (const one of conductor.runsOf(parameters.projectId)) one.stop('skipped');
      return {};
    },
    'POST /task/{projectId}/add-agent': ({ parameters, body }) => {
      const { name, tools } = body;
      const run = openRun(parameters.projectId);
      // The next plan may use the agent, or the next task in this session.
      run.request.new_agents.push(body);
      // The agent is only announced as a step while the session is at work. Otherwise adding it to
      // the request above is all that happens.
      if (conductor.isBusy(parameters.projectId)) {
        run.step('create_agent', { agent_name: name, agent_id: `${run.id}:${name}`, tools });
      }
      return {};
    },

    'GET /runs': ({ query, all, caller }) => ({
      project_id: query.project_id,
      ...runs.list(
        {
          project_id: query.project_id,
          status: all('status') as RunStatus[],
          limit: Number(query.limit) || undefined,
        },
        caller,
      ),
    }),
    'GET /runs/{runId}/events': ({ parameters, query }) => {
      const run = storedRun(parameters.runId);
      const after = Number(query.after_sequence) || 0;
      // A missing, zero or unreadable limit gives 500, 50 stays 50, and 2000 is cut to 500.
      const limit = Math.min(Number(query.limit) || EVENTS_PER_PAGE, EVENTS_PER_PAGE);
      const journal = runs.journal(run);
      const lines = journal.linesAfter(after, limit);
      // Relies on the journal's lines being numbered without gaps from 1: after 500, a page of 200
      // lines ends at 700, which the caller sends as the next `after_sequence`.
      const last = after + lines.length;
      return {
        run_id: run.run_id,
        events: lines.map((line) => JSON.parse(line)),
        has_more: last < journal.lastSequence,
        next_sequence: last,
      };
    },
    'GET /runs/{runId}/stream': ({ parameters, query, request }) => {
      const run = storedRun(parameters.runId);
      const journal = runs.journal(run);
      const after = Number(query.after_sequence) || 0;
      return eventStream(request, async (send, { signal }) => {
        let sequence = after;
        // `lastSequence` is read anew each time round, so events written during the replay are
        // sent too. With 1200 events from 0, the portions are 500, 500 and 200.
        while (sequence < journal.lastSequence && !signal.aborted) {
          for (const json of journal.linesAfter(sequence, EVENTS_PER_PAGE)) {
            sequence += 1;
            send({ event: 'run_event', id: sequence, json });
          }
          // Other sessions must not wait until a long journal is sent.
          await nextTurn();
        }
        // There must be no `await` between the loop's last check and `journal.follow`. An event
        // recorded in such a gap would be neither replayed nor followed.
        send({ event: 'replay_caught_up', data: {} });
        // The status is read again because the run may have ended during the replay. Its last
        // event has then been sent, and following would wait for an end that has already passed.
        if (FINISHED.has(storedRun(run.run_id).status)) return;

        const finished = new AbortController();
        return untilAborted([signal, finished.signal], () =>
          journal.follow((event, json) => {
            send({ event: 'run_event', id: event.sequence, json });
            if (/^run\.(completed|failed|cancelled)$/.test(event.event_type)) finished.abort();
          }),
        );
      });
    },
    'POST /runs/{runId}/resume': ({ parameters }) => {
      const run = storedRun(parameters.runId);
      // This is a repeated request: the run already waits for its stream.
      if (run.status === 'pending') return {};
      if (run.status !== 'interrupted')
        throw new Refused(409, say('This task was not interrupted'));
      // A run interrupted in attempt 1 gets number 2, which `Run.begin` later reads from the
      // record and writes to the journal.
      const attempt_number = (run.latest_attempt?.attempt_number ?? 0) + 1;
      runs.update(run.run_id, {
        status: 'pending',
        latest_attempt: { attempt_number, status: 'pending' },
      });
      return {};
    },
    'POST /runs/{runId}/cancel': ({ parameters }) => {
      const run = storedRun(parameters.runId);
      // A run that the conductor still holds must be stopped through it, so that its work ends as
      // well. One that is only stored as interrupted or pending is cancelled in the store. For a
      // run that is already over this does nothing, and the request still succeeds.
      const atWork = conductor.runById(run.run_id);
      if (atWork && !FINISHED.has(run.status)) atWork.stop('skipped');
      else if (run.status === 'interrupted' || run.status === 'pending') runs.cancel(run);
      return {};
    },
    'GET /runs/{runId}/interactions': ({ parameters }) => ({
      interactions: conductor.runById(parameters.runId)?.openAsks() ?? [],
    }),
    'POST /runs/{runId}/interactions/{interactionId}/decisions': ({ parameters, body }) => {
      const run = conductor.runById(parameters.runId);
      // An unknown run, a closed question and a repeated request with another decision all end in
      // the same 409.
      if (
        !run?.answer(
          parameters.interactionId,
          { decision: body.decision },
          body.decision_request_id,
        )
      ) {
        throw new Refused(409, say('The task no longer waits for this decision.'));
      }
      return {};
    },
  };
}

/** Keeps the subscription until one of the signals aborts. */
function untilAborted(signals: AbortSignal[], subscribe: () => () => void): Promise<void> {
  return new Promise((resolve) => {
    const ended = AbortSignal.any(signals);
    // Subscribes before looking at the signals, because `end` needs the function that this
    // returns.
    const unsubscribe = subscribe();
    const end = () => {
      unsubscribe();
      resolve();
    };
    // A signal that has already aborted fires no further event, so without this check the promise
    // would never resolve and the subscription would stay. The abort may also have come from
    // within `subscribe`.
    if (ended.aborted) return end();
    ended.addEventListener('abort', end, { once: true });
  });
}
