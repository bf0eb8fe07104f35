/*
 * Replaces the global fetch with answers made from in-memory journals, so that code under test can
 * list runs, page through a journal and follow a live stream without a network. A request is first
 * logged, then offered to the test's override, and otherwise answered from the journals as they
 * stand at that moment. Tests therefore steer it by changing its public fields between requests.
 */
import { vi } from 'vitest';
import type { RunRecord } from '#api/backend.ts';
import type { RunEvent } from '#api/run-stream.ts';
import { setConnectionConfig } from '#page/foundation/requests/connection.ts';
import { PROJECT } from './journal.ts';

/** A fake local backend that serves runs and their journals. */
export class JournalServer {
  readonly journals = new Map<string, RunEvent[]>();
  readonly asked: string[] = [];
  /** Overrides the answers to some requests. */
  answer: (url: URL) => Response | undefined = () => undefined;
  /** What a run's stream sends before it closes or, if `isStreamOpen`, waits. */
  stream: (runId: string, after: number) => string = (runId, after) =>
    (this.journals.get(runId) ?? []).slice(after).map(runEventMessage).join('') + CAUGHT_UP;
  isStreamOpen = true;

  constructor() {
    setConnectionConfig({ backendEndpoint: 'http://127.0.0.1:5001' });
    // Without a DOM, the global object stands in for the window, and listeners put on the document
    // are dropped.
    if (typeof document === 'undefined') {
      vi.stubGlobal('window', globalThis);
      vi.stubGlobal('document', { addEventListener() {}, removeEventListener() {} });
    }
    vi.stubGlobal('fetch', async (address: string, options?: RequestInit) => {
      // A request that was aborted beforehand rejects here, so it never shows up among those
      // asked.
      options?.signal?.throwIfAborted();
      const url = new URL(address);
      this.asked.push(url.pathname + url.search);
      return this.answer(url) ?? this.read(url);
    });
  }

  listed(runId: string, change: Partial<RunRecord> = {}): RunRecord {
    return {
      run_id: runId,
      project_id: PROJECT,
      status: 'running',
      version: this.journals.get(runId)?.length ?? 0,
      created_at: 1,
      updated_at: 1_766_600_000,
      origin: 'local',
      ...change,
    };
  }

  private read({ pathname, searchParams }: URL): Response {
    // The path's leading slash gives an empty first part: "/runs/r1/stream" splits into "",
    // "runs", "r1" and "stream".
    const [, , runId = '', part] = pathname.split('/');
    const after = Number(searchParams.get('after_sequence'));
    if (part === 'stream') return this.openStream(this.stream(runId, after));
    if (!part) {
      return Response.json({ runs: [...this.journals.keys()].map((id) => this.listed(id)) });
    }
    const journal = this.journals.get(runId) ?? [];
    // With five events, after 2 and limit 2, this takes the third and fourth; next_sequence is 4
    // and has_more is true.
    const events = journal.slice(after, after + Number(searchParams.get('limit')));
    const next_sequence = after + events.length;
    return Response.json({ events, next_sequence, has_more: next_sequence < journal.length });
  }

  private openStream(text: string): Response {
    const body = new ReadableStream({
      start: (controller) => {
        controller.enqueue(new TextEncoder().encode(text));
        if (!this.isStreamOpen) controller.close();
      },
    });
    return new Response(body, { headers: { 'Content-Type': 'text/event-stream' } });
  }
}

export const CAUGHT_UP = 'event: replay_caught_up\ndata: not read\n\n';

export function runEventMessage(event: unknown): string {
  return `event: run_event\ndata: ${JSON.stringify(event)}\n\n`;
}
