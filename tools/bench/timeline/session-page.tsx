import type { RunEvent } from '#api/run-stream.ts';
import { getProjectEventStore } from '#page/run-engine/events/index.ts';
import { normalizeLocalRunEvent } from '#page/run-engine/events/run-event.ts';
import { getProjectStore } from '#page/run-engine/projects/index.ts';
import '../chat/session-page.tsx';

// The session page of the chat's benchmark, with runs that only their journals tell of.

const EVENTS_OF_RUN = 500;
const ANSWER = 'Three of the **ten results** compare prices, as `prices.csv` says.\n\n'.repeat(20);

type Happening = Pick<RunEvent, 'event_type' | 'payload'> & Partial<RunEvent>;

/** An agent that asks the web, notes what it found and answers in the end. */
function happeningAt(place: number): Happening {
  if (place === 1) return { event_type: 'run.attempt_started', payload: {} };
  if (place === 2) return { event_type: 'user.message', payload: { content: 'Compare all' } };
  if (place === EVENTS_OF_RUN - 1) {
    return { event_type: 'assistant.final', payload: { content: ANSWER } };
  }
  if (place === EVENTS_OF_RUN) return { event_type: 'run.completed', payload: {} };

  const page = Math.ceil(place / 4);
  // Each agent works for a while before the next one goes on.
  const number = Math.ceil(place / 100);
  const agent = { agent_id: `a${number}`, agent_name: `agent_${number}` };
  const call = { ...agent, tool_call_id: `c${page}`, toolkit_name: 'Search Toolkit' };
  const happenings: Happening[] = [
    { event_type: 'tool.started', payload: { ...call, display_input: `note apps, page ${page}` } },
    {
      event_type: 'tool.completed',
      payload: { ...call, display_output: `Found https://notes.example/${page}, and nine more` },
    },
    page % 10 === 0
      ? { event_type: 'file.written', payload: { ...agent, relative_path: `notes/${page}.md` } }
      : { event_type: 'tool.progress', payload: call },
    {
      event_type: 'activity.progress',
      payload: { ...agent, display_title: `Page ${page} is read` },
    },
  ];
  return happenings[place % 4] as Happening;
}

function eventAt(projectId: string, index: number): RunEvent {
  const sequence = (index % EVENTS_OF_RUN) + 1;
  const run_id = `${projectId}-${Math.floor(index / EVENTS_OF_RUN)}`;
  return {
    event_id: `${run_id}:${sequence}`,
    project_id: projectId,
    run_id,
    ...{ sequence, run_version: sequence },
    created_at: 1_766_600_000 + index,
    origin: 'local',
    ...happeningAt(sequence),
  };
}

const rest = (time: number) => new Promise((resolve) => setTimeout(resolve, time));

const journal = {
  /** A session whose last run is still at work. */
  async fill(projectId: string, events: number): Promise<void> {
    const store = getProjectEventStore(projectId);
    const all = Array.from({ length: events }, (_, index) => eventAt(projectId, index));
    // Later events of a run replace its earlier ones.
    const runs = new Map(all.map(({ run_id, sequence }) => [run_id, sequence]));
    const chat = getProjectStore().getActiveChatStore(projectId)?.getState();
    for (const id of runs.keys()) {
      if (!chat?.tasks[id]) chat?.create(id);
      chat?.updateTask(id, { hasMessages: true, status: 'finished', sessionMode: 'workforce' });
    }
    const token = store.beginSnapshotReplacement();
    if (!token) throw new Error('The session is being loaded');
    await store.commitSnapshotReplacement(token, {
      project_id: projectId,
      current_cursor: 0,
      runs: [...runs].map(([run_id, last]) => ({
        run_id,
        status: last === EVENTS_OF_RUN ? 'completed' : 'running',
        expected_next_run_sequence: last + 1,
        updated_at: new Date().toISOString(),
        origin: 'local',
      })),
      recent_events: all,
      events_truncated: false,
    });
  },
  /** Lets more happen, some events at a time. */
  async goOn(projectId: string, from: number, flushes: number, atOnce: number): Promise<void> {
    const store = getProjectEventStore(projectId);
    for (let flush = 0; flush < flushes; flush++) {
      const first = from + flush * atOnce;
      for (let index = first; index < first + atOnce; index++) {
        store.enqueue(normalizeLocalRunEvent(eventAt(projectId, index), projectId));
      }
      await rest(200);
    }
  },
  rest,
};
export type BenchJournal = typeof journal;
Object.assign(window, { journal });
