import { type Browser, type BrowserContext, chromium } from '@playwright/test';
import type { RunList } from '../../api/backend.ts';
import { CAPABILITY_HEADER } from '../../api/backend-environment.ts';
import { findBrowserPath } from '../../host/platform/browser-places.mjs';
import type { Addresses } from '../web-application.ts';
import type { Stage } from './play.ts';
import { Reader } from './reader.ts';
import { WeakConnection } from './weak-connection.ts';

/** Sets the stage for courses: the same one, as long as nothing has gone wrong on it. */
export class Theatre {
  private stage: Stage | undefined;
  private contexts: BrowserContext[] = [];
  private connections: WeakConnection[] = [];

  private constructor(
    private readonly browser: Browser,
    private readonly addresses: Addresses,
  ) {}

  static async open(addresses: Addresses): Promise<Theatre> {
    const browser = await chromium.launch({
      executablePath: findBrowserPath({ env: process.env, platform: process.platform }) ?? '',
      chromiumSandbox: process.getuid?.() !== 0,
    });
    return new Theatre(browser, addresses);
  }

  async currentStage(): Promise<Stage> {
    this.stage ??= await this.setStage();
    return this.stage;
  }

  async clearStage(): Promise<void> {
    this.stage = undefined;
    for (const connection of this.connections.splice(0)) connection.end();
    for (const context of this.contexts.splice(0)) await context.close();
  }

  async close(): Promise<void> {
    await this.clearStage();
    await this.browser.close();
  }

  private async setStage(): Promise<Stage> {
    const { backend, cloud } = this.addresses;
    for (const service of [backend, cloud]) {
      await fetch(`${service}/__control/reset`, { method: 'POST' });
    }
    const [calm, shaken] = await Promise.all([this.admit('calm'), this.admit('shaken')]);
    const capability = await calm.readCapability();
    return {
      calm,
      shaken,
      backend,
      async countAttempts() {
        const answer = await fetch(`${backend}/runs`, {
          headers: { [CAPABILITY_HEADER]: capability },
        });
        const { runs } = (await answer.json()) as RunList;
        return runs.map(({ latest_attempt }) => latest_attempt?.attempt_number ?? 0);
      },
    };
  }

  private async admit(name: string): Promise<Reader> {
    const connection = new WeakConnection(this.addresses.backend);
    this.connections.push(connection);
    await connection.begin();
    const context = await this.browser.newContext();
    this.contexts.push(context);
    return Reader.arrive(context, this.addresses.page, connection, `${name}@example.test`);
  }
}
