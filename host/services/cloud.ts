import { randomInt } from 'node:crypto';
import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { createServer, type Socket } from 'node:net';
import { CLOUD_ENVIRONMENT, CLOUD_PORT } from '#api/cloud-environment.ts';
import { writeWholeFile } from '#disk/whole-file.ts';
import { findFreePort } from '#loopback/free-port.mjs';
import { withInternet } from '#loopback/internet-variables.mjs';
import { listenOnLoopback } from '#loopback/listen.ts';
import { type Program, type RunningProgram, startProgram } from './backend/index.ts';
import type { ServiceContext } from './service.ts';

const END_LIMIT_MS = 5000;
/** After crashes, it is restarted at most once in this time. */
const RECOVERY_PAUSE_MS = 60_000;
/** Below the range that systems use for outgoing connections. */
const NEW_PORTS = [20_000, 32_000] as const;

interface CloudOptions {
  program: Program;
  /** Replaces this installation's own port. */
  port: number | null;
  pageOrigin: string;
  proxy?: string | null;
  /** Called when restarting the service hasn't helped, until it answers again. */
  onFailure?(reason: string, recovered: AbortSignal): void;
}

/**
 * Keeps the built-in cloud service running. The host itself holds the port the whole time, so that
 * no other program can pose as the service and receive the user's password.
 */
export async function createCloud(context: ServiceContext, options: CloudOptions) {
  const { folders, log } = context;
  let running: RunningProgram | null = null;
  let lastRecovery = Number.NEGATIVE_INFINITY;
  let recovery: NodeJS.Timeout | undefined;
  /** Ends when the service answers again. */
  let failure: AbortController | null = null;
  /** Connections that arrived before the service was started. Null afterwards. */
  let early: Socket[] | null = [];

  const server = createServer({ pauseOnConnect: true }, (connection) => {
    connection.on('error', () => {});
    if (running) running.giveConnection(connection);
    else if (early) early.push(connection);
    else connection.destroy();
  });
  const knownPort = options.port ?? (await findOwnPort(context));
  const port = await listenOnLoopback(server, knownPort).catch(() => {
    log.warn(`[CLOUD] Another program has port ${knownPort}`);
    return listenOnLoopback(server);
  });
  const known = `127.0.0.1:${knownPort}`;
  const actual = `127.0.0.1:${port}`;

  function start(): void {
    const started = startProgram(options.program, {
      env: {
        ...withInternet(process.env, options.proxy),
        [CLOUD_ENVIRONMENT.data]: folders.cloud,
        [CLOUD_ENVIRONMENT.address]: `http://${actual}`,
        [CLOUD_ENVIRONMENT.pageOrigins]: options.pageOrigin,
      },
      onErrorLine: (line) => log.info(`CLOUD: ${line}`),
      takesConnections: true,
    });
    running = started;
    for (const connection of early ?? []) started.giveConnection(connection);
    early = null;
    void started.ended.then(({ reason }) => {
      // It was ended on purpose.
      if (running !== started) return;
      // Its process id may be reused by then.
      running = null;
      log.error(`[CLOUD] Ended unexpectedly: ${reason}`);
      const pause = Math.max(0, lastRecovery + RECOVERY_PAUSE_MS - Date.now());
      if (pause > 0 && !failure) {
        failure = new AbortController();
        options.onFailure?.(reason, failure.signal);
      }
      recovery = setTimeout(recover, pause);
    });
  }

  /** Not earlier: on a full disk, the first start waits for room. */
  async function keepPort(): Promise<void> {
    if (options.port !== null) return;
    for (const file of [folders.cloudPort, folders.cloudPortCopy]) {
      if ((await readPort(file)) === knownPort) continue;
      await writeWholeFile(file, String(knownPort)).catch((error: Error) =>
        log.error(`[CLOUD] Could not keep the port: ${error.message}`),
      );
    }
  }

  function recover(): void {
    lastRecovery = Date.now();
    start();
    void noticeRecovery();
  }

  async function noticeRecovery(): Promise<void> {
    if (!failure) return;
    try {
      await fetch(`http://${actual}`, { method: 'HEAD' });
      failure.abort();
      failure = null;
    } catch {
      // It has ended once more.
    }
  }

  return {
    /** The same at every start, because the page's stores belong to it. */
    address: `http://${known}`,
    /** The address for everything but the page. */
    actualAddress: `http://${actual}`,
    /** Redirects the page's requests when another program has the usual port. */
    detours: known === actual ? {} : { [known]: actual },
    start() {
      void keepPort();
      start();
    },
    async stop(): Promise<void> {
      clearTimeout(recovery);
      server.close();
      const ending = running;
      running = null;
      await ending?.end(END_LIMIT_MS);
    },
  };
}

/** Every installation keeps its first port. */
async function findOwnPort({ folders }: ServiceContext): Promise<number> {
  // With another port, the page would find none of what it has stored. So there is a copy.
  const kept = (await readPort(folders.cloudPort)) ?? (await readPort(folders.cloudPortCopy));
  if (kept) return kept;
  // Older installations use a fixed port plus an offset for the user.
  if (existsSync(folders.cloud)) return CLOUD_PORT + ((process.getuid?.() ?? 0) % 1000);
  return findFreePort(randomInt(...NEW_PORTS));
}

/** Returns null if the file is missing or damaged. */
async function readPort(file: string): Promise<number | null> {
  const text = await readFile(file, 'utf8').catch(() => '');
  return /^\d{5}$/.test(text) ? Number(text) : null;
}
