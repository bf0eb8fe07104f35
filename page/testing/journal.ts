/*
 * Keeps run journals in one map and answers the backend's requests from it, so a test tells what
 * happened by putting events there. The list of runs, the pages of events and the streams read the
 * map when a request comes, so later additions show in the next answer. A stream sends what is in
 * the journal at that moment and the caught-up mark, then stays open without following the map.
 */
import { vi } from 'vitest';
import type { RunRecord } from '#api/backend.ts';
import type { RunEvent } from '#api/run-stream.ts';
import { startServices } from './services.ts';

export const PROJECT = 'project';

/** What happens in a run, as its journal tells it; the rest of each event is filled in. */
export type Happening = Pick<RunEvent, 'event_type'> & Partial<RunEvent>;

/**
 * Sequences count from 1 without gaps, which `eventsAfter` relies on. A happening is spread last,
 * so its own fields replace the ones filled in here.
 */
export function journalOf(runId: string, happenings: readonly Happening[]): RunEvent[] {
  return happenings.map((happening, index) => ({
    event_id: `${runId}-${index + 1}`,
    project_id: PROJECT,
    run_id: runId,
    sequence: index + 1,
    run_version: index + 1,
    payload: {},
    legacy_step: null,
    created_at: 1_766_600_000 + index,
    origin: 'local',
    ...happening,
  }));
}

/** As the journal repeats a step of the chat stream. */
export function mirrored<Name extends NonNullable<RunEvent['legacy_step']>>(
  step: Name,
  payload: Record<string, unknown>,
): Happening {
  return { event_type: `legacy.${step}`, legacy_step: step, payload };
}

/** A local backend with the journals of its runs. */
export function startJournals() {
  const journals = new Map<string, RunEvent[]>();
  // '/runs/r1/events' splits into '', 'runs', 'r1' and 'events', hence index 2. The event with
  // sequence n is at index n - 1, so slicing at 2 leaves out sequences 1 and 2. An unknown run has
  // no events.
  const eventsAfter = (path: string, after = '0') =>
    (journals.get(path.split('/')[2] ?? '') ?? []).slice(Number(after));

  // In jsdom the real window and document stay.
  if (typeof document === 'undefined') {
    vi.stubGlobal('window', globalThis);
    vi.stubGlobal('document', new EventTarget());
  }
  const services = startServices({
    'GET /runs': () => ({ runs: [...journals.keys()].map((id) => listed(id)) }),
    'GET /runs/{runId}/events'({ path, query }) {
      const left = eventsAfter(path, query.after_sequence);
      // With five events, `after_sequence` 2 and `limit` 2, three are left: 3 and 4 are sent,
      // `next_sequence` is 4 and `has_more` is true.
      const events = left.slice(0, Number(query.limit));
      const next_sequence = Number(query.after_sequence) + events.length;
      return { events, next_sequence, has_more: events.length < left.length };
    },
    'GET /runs/{runId}/stream': ({ path, query }) =>
      eventStream(
        eventsAfter(path, query.after_sequence).map(runEventMessage).join('') + CAUGHT_UP,
      ),
  });

  // The version is the number of events, which agrees with the `run_version` that `journalOf`
  // gives the last one.
  function listed(runId: string, change: Partial<RunRecord> = {}): RunRecord {
    return {
      run_id: runId,
      project_id: PROJECT,
      status: 'running',
      version: journals.get(runId)?.length ?? 0,
      created_at: 1,
      updated_at: 1_766_600_000,
      origin: 'local',
      ...change,
    };
  }
  return { ...services, journals, listed };
}

export type Journals = ReturnType<typeof startJournals>;

/** A stream that sends the text, and then stays open unless it `ends`. */
export function eventStream(text: string, { ends = false } = {}): Response {
  const body = new ReadableStream({
    start(controller) {
      controller.enqueue(new TextEncoder().encode(text));
      // Closing tells the reader that the stream is over; otherwise its next read stays pending.
      if (ends) controller.close();
    },
  });
  return new Response(body, { headers: { 'Content-Type': 'text/event-stream' } });
}

/**
 * The empty line ends the message; without it a parser would hold the event back.
 */
export const CAUGHT_UP = 'event: replay_caught_up\n\n';

export function runEventMessage(event: unknown): string {
  // JSON escapes line breaks inside strings, so the event fits in a single data line.
  return `event: run_event\ndata: ${JSON.stringify(event)}\n\n`;
}
