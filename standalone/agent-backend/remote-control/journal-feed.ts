import { WebSocket } from 'ws';
import { isLoopbackHost } from '#api/loopback.ts';
import type { RunEvent } from '#api/run-stream.ts';
import {
  type DeletedWork,
  JOURNALS_PATH,
  type JournalFrame,
  type JournalRequest,
} from '#api/session-journals.ts';
import type { RunStore } from '../runs/run-store.ts';

/** As many as a device can display. */
const MOST_EVENTS = 5000;
/** In characters of JSON. The cloud accepts frames of up to 1 MiB. */
const FRAME_LENGTH = 250_000;
/** Between two attempts to reach the cloud. */
const PAUSE_MS = 3000;

/**
 * Reports what happens in sessions to the standalone cloud, but only in those that someone follows
 * through a link. Other clouds get this information in their own ways. Pages tell only the cloud what
 * they delete, so the backend learns that here.
 */
export class JournalFeed {
  private readonly address: string | null;
  private socket: WebSocket | null = null;
  private authorization: string | undefined;
  private lastTryAt = 0;
  private readonly followed = new Set<string>();

  constructor(
    private readonly runs: RunStore,
    serverUrl: string | null,
    private readonly forget: (deleted: DeletedWork) => Promise<void>,
  ) {
    this.address = findAddress(serverUrl);
    runs.follow((event) => {
      if (this.followed.has(event.project_id)) this.send({ type: 'event', event });
    });
  }

  /**
   * Call this with the authorization of each request. Does nothing while the connection for this
   * user is open.
   */
  open(authorization: string | undefined): void {
    if (!this.address || !authorization) return;
    const isSame = authorization === this.authorization;
    if (isSame && (this.socket || Date.now() - this.lastTryAt < PAUSE_MS)) return;
    this.close();
    this.authorization = authorization;
    this.lastTryAt = Date.now();
    const socket = new WebSocket(this.address);
    this.socket = socket;
    socket.on('open', () => {
      socket.send(JSON.stringify({ type: 'subscribe', auth_token: authorization }));
    });
    socket.on('message', (data) => {
      if (socket !== this.socket) return;
      this.take(readRequest(data.toString())).catch((error) =>
        console.error('A request of the cloud failed:', error),
      );
    });
    socket.on('error', (error) =>
      console.warn(`The cloud can't be told of runs: ${error.message}`),
    );
    socket.on('close', () => {
      if (socket === this.socket) this.close();
    });
  }

  close(): void {
    this.followed.clear();
    this.socket?.terminate();
    this.socket = null;
  }

  private async take(request: ReturnType<typeof readRequest>): Promise<void> {
    switch (request.type) {
      case 'follow':
        this.followed.add(request.project_id);
        return this.tellHistory(request.project_id);
      case 'leave':
        this.followed.delete(request.project_id);
        return;
      case 'forget':
        return this.forget(request);
    }
  }

  private tellHistory(project_id: string): void {
    const { runs, has_more } = this.runs.list({ project_id });
    const lines: string[] = [];
    let isCut = has_more;
    // Newest first.
    for (const run of runs) {
      const journal = this.runs.readableJournal(run);
      if (!journal) {
        isCut = true;
        continue;
      }
      const surplus = journal.lastSequence - (MOST_EVENTS - lines.length);
      isCut ||= surplus > 0;
      lines.unshift(...journal.linesAfter(Math.max(0, surplus)));
    }

    const shared = { type: 'history', project_id, runs, is_cut: isCut } as const;
    let events: RunEvent[] = [];
    let length = 0;
    for (const line of lines) {
      if (length > 0 && length + line.length > FRAME_LENGTH) {
        this.send({ ...shared, events, is_last: false });
        events = [];
        length = 0;
      }
      events.push(JSON.parse(line) as RunEvent);
      length += line.length;
    }
    this.send({ ...shared, events, is_last: true });
  }

  private send(frame: JournalFrame): void {
    if (this.socket?.readyState === WebSocket.OPEN) this.socket.send(JSON.stringify(frame));
  }
}

/** Another service may be listening at the cloud's address, and may send anything. */
function readRequest(text: string): JournalRequest | Record<string, never> {
  try {
    return Object(JSON.parse(text));
  } catch {
    return {};
  }
}

function findAddress(serverUrl: string | null): string | null {
  if (!serverUrl || !URL.canParse(serverUrl)) return null;
  const address = new URL(JOURNALS_PATH, serverUrl);
  if (!isLoopbackHost(address.host)) return null;
  address.protocol = 'ws:';
  return address.href;
}
