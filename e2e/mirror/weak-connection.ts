import { connect, createServer, type Socket } from 'node:net';
import { setTimeout as sleep } from 'node:timers/promises';
import { listenOnLoopback } from '#loopback/listen.ts';

/** Requests that change something. */
const CHANGE = /^(POST|PUT|PATCH|DELETE) /;

/** How long a slow service takes for each answer. */
const DELAY_MS = 1000;

/** Lies between a page and a service, and breaks when a test says so. */
export class WeakConnection {
  address = '';
  private readonly open = new Set<Socket>();
  private readonly server = createServer((page) => this.carry(page));
  private isCut = false;
  private losesAnswer = false;
  /** In epoch milliseconds. */
  private slowUntil = 0;

  constructor(private readonly service: string) {}

  async begin(): Promise<void> {
    const port = await listenOnLoopback(this.server);
    this.address = `http://127.0.0.1:${port}`;
  }

  /** Breaks everything that is open, and lets nothing through for a while. */
  async cut(ms: number): Promise<void> {
    this.isCut = true;
    for (const socket of this.open) socket.destroy();
    await sleep(ms);
    this.isCut = false;
  }

  /** The service carries out the next change, and the page doesn't hear of it. */
  loseNextAnswer(): void {
    this.losesAnswer = true;
  }

  /** The service takes its time for each answer, for a while. */
  slowDown(ms: number): void {
    this.slowUntil = Date.now() + ms;
  }

  end(): void {
    this.server.close();
    for (const socket of this.open) socket.destroy();
  }

  private carry(page: Socket): void {
    if (this.isCut) return void page.destroy();
    const { hostname, port } = new URL(this.service);
    const service = connect(Number(port), hostname);
    let isLost = false;
    /** Everything arrives in its order. */
    let arriving = Promise.resolve();
    page.on('data', (bytes) => {
      if (CHANGE.test(bytes.toString('latin1', 0, 8))) {
        isLost = this.losesAnswer;
        this.losesAnswer = false;
      }
      const delay = Date.now() < this.slowUntil ? DELAY_MS : 0;
      arriving = arriving.then(async () => {
        if (delay) await sleep(delay);
        service.write(bytes);
      });
    });
    service.on('data', (bytes) => {
      if (isLost) page.destroy();
      else page.write(bytes);
    });
    for (const [socket, other] of [
      [page, service],
      [service, page],
    ] as const) {
      this.open.add(socket);
      socket.on('error', () => {});
      socket.on('close', () => {
        this.open.delete(socket);
        other.destroy();
      });
    }
  }
}
