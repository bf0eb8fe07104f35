import type { RunEvent } from '#api/run-stream.ts';
import type { Bench } from '../bench.mjs';

const PROJECT = '1766600000000-12';
const RUN = '1766600005000-345';
const COUNT = 10_000;

/** What a long run costs the page: each event in relation to reading it from its text alone. */
export async function measure({ figure, median }: Bench): Promise<void> {
  // The build tells the page's modules their settings; nobody does so here.
  Object.assign(import.meta, { env: {} });
  const { ProjectEventStore } = await import('#page/run-engine/events/project-event-store.ts');
  const { normalizeLocalRunEvent } = await import('#page/run-engine/events/run-event.ts');

  const lines = Array.from({ length: COUNT }, (_, index) => JSON.stringify(runEvent(index + 1)));
  let longestSlice = 0;
  const fold = () => {
    let next: (() => void) | undefined;
    const store = new ProjectEventStore(PROJECT, (run) => {
      next = run;
      return () => {};
    });
    let cost = 0;
    for (let from = 0; from < COUNT; from += 100) {
      const raw = lines.slice(from, from + 100).map((line) => JSON.parse(line));
      const take = () => {
        for (const event of raw) store.enqueue(normalizeLocalRunEvent(event, PROJECT));
      };
      for (let task: (() => void) | undefined = take; task; task = next) {
        next = undefined;
        const slice = timeOf(task);
        cost += slice;
        longestSlice = Math.max(longestSlice, slice);
      }
    }
    if (store.getSnapshot().view.runs.get(RUN)?.lastSequence !== COUNT) throw new Error('Not all');
    return cost;
  };
  const parse = () => timeOf(() => lines.forEach((line) => void JSON.parse(line)));
  let best = [Infinity, Infinity];
  for (let i = 0; i < 40; i++) best = [Math.min(best[0]!, parse()), Math.min(best[1]!, fold())];
  console.log('best', best, best[1]! / best[0]!);
  longestSlice = 0;
  figure({ name: 'fold 10,000 events', value: await median(25, () => { const f = fold(); return f / parse(); }), unit: '×', atMost: 8 });
  console.log(longestSlice);
}

const STEPS: [string, object][] = [];

function runEvent(sequence: number): RunEvent {
  const call = Math.ceil(sequence / 3);
  const agent = { agent_id: 'ag-b', agent_name: 'browser_agent', process_task_id: 's1' };
  const tool = { ...agent, toolkit_name: 'Search Toolkit', method_name: 'search_google' };
  const kinds = [
    { event_type: 'legacy.activate_toolkit', legacy_step: 'activate_toolkit', payload: { ...tool, message: `note apps, page ${call}` } },
    { event_type: 'tool.completed', legacy_step: null, payload: { ...tool, tool_call_id: `c${call}`, status: 'completed', display_input: `note apps, page ${call}`, display_output: 'Ten results' } },
    { event_type: 'legacy.deactivate_toolkit', legacy_step: 'deactivate_toolkit', payload: { ...tool, message: `Ten results of page ${call}: the first compares three of them` } },
  ] as const;
  return {
    event_id: `ev-345-${sequence}`,
    project_id: PROJECT,
    run_id: RUN,
    sequence,
    run_version: sequence,
    ...kinds[sequence % 3]!,
    created_at: 1766600000 + sequence,
    origin: 'local',
  } as RunEvent;
}

function timeOf(run: () => void): number {
  const start = performance.now();
  run();
  return performance.now() - start;
}
