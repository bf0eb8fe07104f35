/*
 * Measures what it costs the page to fold a long run's events into its store, in time and in
 * memory. Events are prepared as JSON lines, then parsed and enqueued in batches. The store's
 * scheduled work is run by hand, so that each uninterrupted stretch can be timed by itself. The
 * time figures are the longest stretch and the total compared with merely parsing the lines, and
 * the last figure is the heap that one filled store holds.
 */
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import type { RunEvent } from '#api/run-stream.ts';
import type { Bench } from '../bench.mjs';

const PROJECT = '1766600000000-12';
const RUN = '1766600005000-345';
const EVENTS = 10_000;
/** The most that can arrive between two turns of the page. */
const AT_ONCE = 100;
const MEBIBYTE = 1024 * 1024;

/** How much of the page's time a long run takes. */
export async function measure({ figure, median }: Bench): Promise<void> {
  // The page's modules read their build settings from here.
  Object.assign(import.meta, { env: {} });
  // Imported here and not at the top, since static imports are evaluated before any code of this
  // module could set env.
  const { ProjectEventStore } = await import('#page/run-engine/events/project-event-store.ts');
  const { normalizeLocalRunEvent } = await import('#page/run-engine/events/run-event.ts');

  const lines = Array.from({ length: EVENTS }, (_, index) => JSON.stringify(runEvent(index + 1)));
  const parse = () => timeOf(() => lines.forEach((line) => void JSON.parse(line)));

  function fold() {
    // Holds the task that the store has asked to run later. The scheduler given to the store only
    // notes it, and the loop below runs it.
    let next: (() => void) | null = null;
    const store = new ProjectEventStore(PROJECT, (run) => {
      next = run;
      return () => {};
    });
    const slices: number[] = [];
    for (let from = 0; from < EVENTS; from += AT_ONCE) {
      // Parsed outside the timed task, so that the slices contain only normalizing and folding.
      const events = lines.slice(from, from + AT_ONCE).map((line) => JSON.parse(line));
      const take = () => {
        for (const event of events) store.enqueue(normalizeLocalRunEvent(event, PROJECT));
      };
      // Runs the batch and then whatever the store scheduled, until nothing is left. next is
      // cleared before each task, as otherwise a task that schedules nothing would be run again
      // forever.
      for (let task: (() => void) | null = take; task; task = next) {
        next = null;
        slices.push(timeOf(task));
      }
    }
    // Reading the last sequence proves that all events were folded. If some were still waiting,
    // the times would be too short.
    const last = store.getSnapshot().view.runs.get(RUN)?.lastSequence;
    if (last !== EVENTS) throw new Error(`The store ends at event ${last}`);
    return { store, slices };
  }

  figure({
    name: 'longest wait while a long run is folded',
    value: await median(5, () => Math.max(...fold().slices)),
    unit: 'ms',
    atMost: 16,
  });
  figure({
    name: 'fold an event, against reading its text',
    // Measured together, so that other load affects both equally.
    value: await median(25, () => fold().slices.reduce((sum, slice) => sum + slice) / parse()),
    unit: 'times',
    atMost: 8,
  });

  const before = usedMemory();
  // The store stays referenced until dispose below, so the collection in usedMemory can't free it
  // before it is counted.
  const { store } = fold();
  const used = usedMemory() - before;
  figure({
    name: `memory of a session after ${EVENTS.toLocaleString('en')} events`,
    value: used / MEBIBYTE,
    unit: 'MiB',
    atMost: 18,
  });
  store.dispose();
}

/** An agent that searches page after page. */
function runEvent(sequence: number): RunEvent {
  // Three events make one page: 1 to 3 are the start, progress and end of page 1, and 4 starts
  // page 2. Event 10,000 starts page 3334, which therefore never ends.
  const page = Math.ceil(sequence / 3);
  const tool = {
    agent_id: 'ag-b',
    agent_name: 'browser_agent',
    process_task_id: 's1',
    toolkit_name: 'Search Toolkit',
    method_name: 'search_google',
  };
  const happenings: Pick<RunEvent, 'event_type' | 'legacy_step' | 'payload'>[] = [
    {
      event_type: 'legacy.activate_toolkit',
      legacy_step: 'activate_toolkit',
      payload: { ...tool, message: `note apps, page ${page}` },
    },
    {
      event_type: 'tool.progress',
      legacy_step: null,
      payload: { ...tool, tool_call_id: `c${page}`, display_input: `note apps, page ${page}` },
    },
    {
      event_type: 'legacy.deactivate_toolkit',
      legacy_step: 'deactivate_toolkit',
      payload: { ...tool, message: `Page ${page} has ten results, of which three compare apps` },
    },
  ];
  const happening = happenings[(sequence - 1) % happenings.length];
  if (!happening) throw new Error('Nothing happens');
  return {
    event_id: `${RUN}:${sequence}`,
    project_id: PROJECT,
    run_id: RUN,
    sequence,
    run_version: sequence,
    created_at: 1_766_600_000 + sequence,
    origin: 'local',
    ...happening,
  };
}

function timeOf(run: () => void): number {
  const start = performance.now();
  run();
  return performance.now() - start;
}

function usedMemory(): number {
  // The flag only affects contexts created after it is set, so gc is fetched from a new one.
  // Collecting first leaves only what is still referenced in heapUsed.
  setFlagsFromString('--expose_gc');
  runInNewContext('gc')();
  return process.memoryUsage().heapUsed;
}
