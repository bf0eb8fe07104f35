/*
 * Runs the built backend as a child process with a port, a folder and a capability of its own.
 * start() creates it and waits for its first output, restart() replaces only the process, and
 * end() also deletes the folder. Whoever starts one has to call end(), or the process and its
 * folder stay behind.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { RunList } from '../../api/backend.ts';
import { CAPABILITY_HEADER } from '../../api/backend-environment.ts';
import { freePort } from '../../tools/services.mjs';

/**
 * The built program, not its source: changes to the backend take effect here only after a build.
 */
const PROGRAM = fileURLToPath(new URL('../../dist/host/agent-backend.js', import.meta.url));

/** The backend of one user, which can be started again. */
export class OwnBackend {
  /**
   * Made once for each object, not for each process, so that a page which was given it can still
   * use the backend after a restart.
   */
  readonly capability = randomUUID();
  private program: ChildProcess | undefined;

  private constructor(
    private readonly origin: string,
    private readonly port: number,
    private readonly folder: string,
  ) {}

  /** For pages of this origin. */
  static async start(origin: string): Promise<OwnBackend> {
    const folder = await mkdtemp(join(tmpdir(), 'quelix-mirror-'));
    const backend = new OwnBackend(origin, await freePort(), folder);
    await backend.run();
    return backend;
  }

  get address(): string {
    return `http://127.0.0.1:${this.port}`;
  }

  /** Whatever is at work is cut off. */
  async restart(): Promise<void> {
    // The old process must be gone first, because the new one listens on the same port and uses
    // the same folder.
    await this.stop();
    await this.run();
  }

  async end(): Promise<void> {
    await this.stop();
    await rm(this.folder, { recursive: true, force: true, maxRetries: 10 });
  }

  /** For each run that it has begun, the first one first, how often it did. */
  async countAttempts(): Promise<number[]> {
    const headers = { [CAPABILITY_HEADER]: this.capability };
    const answer = await fetch(`${this.address}/runs?limit=10000`, { headers });
    const { runs } = (await answer.json()) as RunList;
    // The order is turned round, so that [2, 1] becomes [1, 2]. A run without an attempt counts as
    // 0.
    return runs.map(({ latest_attempt }) => latest_attempt?.attempt_number ?? 0).reverse();
  }

  private async run(): Promise<void> {
    const env = {
      ...process.env,
      QUELIX_TEST_CONTROL: '1',
      QUELIX_PAGE_ORIGINS: this.origin,
      QUELIX_BACKEND_PORT: String(this.port),
      QUELIX_HOME: join(this.folder, 'home'),
      QUELIX_DATA: join(this.folder, 'output'),
    };
    const program = spawn(process.execPath, [PROGRAM, String(process.pid)], {
      env,
      stdio: ['pipe', 'pipe', 'inherit'],
    });
    this.program = program;
    program.stdin.end(JSON.stringify({ capability: this.capability }));
    // The first output is taken as the sign that it is ready, so requests may follow as soon as
    // run() returns.
    await once(program.stdout, 'data');
  }

  private async stop(): Promise<void> {
    if (!this.program) return;
    // Listens before the signal is sent, so that the exit can't be missed.
    const gone = once(this.program, 'exit');
    this.program.kill('SIGTERM');
    await gone;
  }
}
