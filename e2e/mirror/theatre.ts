import type { Browser, BrowserContext } from '@playwright/test';
import type { Addresses } from '../web-application.ts';
import { OwnBackend } from './own-backend.ts';
import type { Stage } from './play.ts';
import { CATCH_UP_MS, Reader } from './reader.ts';
import { WeakConnection } from './weak-connection.ts';

const PLAN_COUNTDOWN_MS = 30_000;

/** On a busy machine a plan would start by itself before both users have come to it. */
function keepPlansWaiting(countdownMs: number): void {
  const { setTimeout } = window;
  const waitLonger = (act: TimerHandler, ms?: number, ...rest: unknown[]) =>
    setTimeout(act, ms === countdownMs ? 2 ** 31 - 1 : ms, ...rest);
  window.setTimeout = waitLonger as typeof setTimeout;
}

/** Sets the stage for courses: the same one, as long as nothing has gone wrong on it. */
export class Theatre {
  private stage: Stage | undefined;
  private contexts: BrowserContext[] = [];
  private connections: WeakConnection[] = [];
  private backends: OwnBackend[] = [];

  constructor(
    private readonly browser: Browser,
    private readonly addresses: Addresses,
  ) {}

  async currentStage(): Promise<Stage> {
    this.stage ??= await this.setStage();
    return this.stage;
  }

  /** For finding out why a session went wrong. */
  async report(): Promise<string | undefined> {
    return this.stage?.shaken.report().catch(String);
  }

  async clearStage(): Promise<void> {
    this.stage = undefined;
    for (const connection of this.connections.splice(0)) connection.end();
    for (const context of this.contexts.splice(0)) await context.close();
    for (const backend of this.backends.splice(0)) await backend.end();
  }

  private async setStage(): Promise<Stage> {
    await fetch(`${this.addresses.cloud}/__control/reset`, { method: 'POST' });
    const [calm, shaken] = await Promise.all([this.admit('calm'), this.admit('shaken')]);
    return { calm, shaken };
  }

  private async connectWeakly(service: string): Promise<WeakConnection> {
    const connection = new WeakConnection(service);
    this.connections.push(connection);
    await connection.begin();
    return connection;
  }

  private async admit(name: string): Promise<Reader> {
    const backend = await OwnBackend.start(new URL(this.addresses.page).origin);
    this.backends.push(backend);
    const connection = await this.connectWeakly(backend.address);
    const cloudConnection = await this.connectWeakly(this.addresses.cloud);
    // High enough for a whole session: what is out of sight is drawn later, and reads as one text
    // until then.
    const context = await this.browser.newContext({ viewport: { width: 1280, height: 5000 } });
    this.contexts.push(context);
    // Else a button that never appears would be waited for until the time is over.
    context.setDefaultTimeout(CATCH_UP_MS);
    await context.addInitScript(keepPlansWaiting, PLAN_COUNTDOWN_MS);
    const email = `${name}@example.test`;
    const address = this.addresses.page;
    return Reader.arrive({ context, backend, connection, cloudConnection, address }, email);
  }
}
