import { randomBytes } from 'node:crypto';
import { setTimeout as sleep } from 'node:timers/promises';
import { CAPABILITY_HEADER } from '#api/backend-environment.ts';
import type { BackendStartResult } from '#bridge/records.ts';
import { maskProxy } from '#host/log.ts';
import type { Service, ServiceContext } from '#host/services/service.ts';
import { fill, ToldError, texts, toldOf } from '#host/texts/index.ts';
import { IN_USE } from '#loopback/folder-lock.ts';
import { findFreePort } from '#loopback/free-port.mjs';
import { type BackendSurroundings, backendEnvironment } from './environment.ts';
import { createBackendRecord } from './left-over.ts';
import { type Program, type RunningProgram, startProgram } from './program.ts';

const FIRST_PORT = 5001;
const ANSWER_LIMIT_MS = 5000;
const UNFINISHED_RUNS = '/runs?status=pending&status=running&status=waiting_for_user&limit=1';
const TIMES = {
  /** The delay before the first health check. */
  firstLookMs: 100,
  /** The longest pause between health checks. */
  lookMs: 1000,
  healthLimitMs: 5 * 60_000,
  /** How long it may take to end before it is killed. */
  endLimitMs: 5000,
  /** After crashes, it is restarted automatically at most once in this time. */
  recoveryPauseMs: 60_000,
};

interface BackendOptions {
  program: Program;
  /** Called at every start, because the user may have changed them. */
  surroundings(): BackendSurroundings | Promise<BackendSurroundings>;
  /** For tests. */
  times?: Partial<typeof TIMES>;
}

interface Backend extends Service {
  /** Reports the outcome to the page, even if the backend is already running. Never rejects. */
  start(): Promise<BackendStartResult>;
  /** Stops all agents. Never rejects. */
  restart(): Promise<BackendStartResult>;
  /** Resolves when no start or restart is under way. */
  settled(): Promise<unknown>;
  /** Rejects when the backend doesn't answer. */
  hasUnfinishedRuns(): Promise<boolean>;
  stop(): Promise<void>;
}

/** Keeps one agent backend running and tells the page where it is. */
export function createBackend(context: ServiceContext, options: BackendOptions): Backend {
  const { folders, log, notify } = context;
  const times = { ...TIMES, ...options.times };
  const capability = randomBytes(32).toString('base64url');
  const record = createBackendRecord(folders.backendPort, log.warn);
  const stopped = new AbortController();

  let current: RunningProgram | null = null;
  /** 0 while no backend answers. */
  let port = 0;
  let bringingUp: Promise<BackendStartResult> | null = null;
  let lastFailure: string | null = null;
  let lastRecovery = Number.NEGATIVE_INFINITY;

  /** Simultaneous calls share one start and its outcome. */
  function bringUp(begin: () => Promise<BackendStartResult>): Promise<BackendStartResult> {
    bringingUp ??= begin()
      .catch((error: Error): BackendStartResult => {
        if (!stopped.signal.aborted) log.error(`[BACKEND] ${error.message}`);
        return { success: false, error: toldOf(error) };
      })
      .then((result) => {
        bringingUp = null;
        if (!stopped.signal.aborted) report(result);
        return result;
      });
    return bringingUp;
  }

  function report(result: BackendStartResult): void {
    lastFailure = result.success ? null : result.error;
    notify('backend-ready', result);
  }

  const start = () =>
    bringUp(async () => (port ? { success: true, port } : { success: true, port: await launch() }));

  async function restart(): Promise<BackendStartResult> {
    const result = await bringUp(async () => {
      await endCurrent();
      return { success: true, port: await launch() };
    });
    if (result.success) log.info('[BACKEND] Backend restart completed successfully');
    else log.error(`[BACKEND] Failed to restart backend: ${result.error}`);
    return result;
  }

  /** Starts a backend and returns its port once it answers. */
  async function launch(firstPort = FIRST_PORT): Promise<number> {
    try {
      return await launchOnce(firstPort);
    } catch (error) {
      if (!(error instanceof EarlyEnd)) throw error;
      if (error.message.includes(IN_USE)) throw new ToldError('backendDataInUse');
      // Another program was faster to take the port.
      if (/address already in use/i.test(error.message)) return launch(error.port + 1);
      if (!mayRecover()) throw error;
      log.warn(`[BACKEND] ${error.message}; trying once more`);
      return launchOnce(firstPort);
    }
  }

  async function launchOnce(firstPort: number): Promise<number> {
    if (await record.endLeftOver(times.endLimitMs)) {
      log.info('[BACKEND] Ended the backend that an earlier run had left behind');
    }
    const surroundings = await options.surroundings();
    const candidate = await findFreePort(firstPort);
    stopped.signal.throwIfAborted();

    const startedAt = Date.now();
    const hide = secretHider(capability, surroundings);
    const secrets = { capability, brokerCapability: surroundings.broker?.capability };
    const { isOwn = false } = options.program;
    let holdsPort = !isOwn;
    const started = startProgram(options.program, {
      env: backendEnvironment(process.env, {
        port: candidate,
        secrets: isOwn ? {} : secrets,
        folders,
        surroundings,
      }),
      input: isOwn ? JSON.stringify(secrets) : undefined,
      onErrorLine: (line) => log.info(`BACKEND: ${hide(line)}`),
      onOutputLine: isOwn
        ? () => {
            holdsPort = true;
          }
        : undefined,
    });
    current = started;
    if (started.pid) record.write(candidate, started.pid);

    const decided = new AbortController();
    try {
      const early = started.ended.then(({ reason }) => {
        throw new EarlyEnd(candidate, hide(reason));
      });
      await Promise.race([early, untilHealthy(candidate, () => holdsPort, decided.signal)]);
    } catch (error) {
      if (current === started) await endCurrent();
      throw error;
    } finally {
      decided.abort();
    }
    // It was ended on purpose during the last health check.
    if (current !== started) throw new Error('The agent backend was stopped');

    log.info(`[BACKEND] Ready on port ${candidate} after ${Date.now() - startedAt} ms`);
    port = candidate;
    void started.ended.then(({ reason }) => recover(started, hide(reason)));
    return candidate;
  }

  async function untilHealthy(
    candidate: number,
    holdsPort: () => boolean,
    decided: AbortSignal,
  ): Promise<void> {
    const startedAt = Date.now();
    const signal = AbortSignal.any([decided, stopped.signal]);
    let pause = times.firstLookMs;
    while (Date.now() - startedAt < times.healthLimitMs) {
      await sleep(pause, null, { signal });
      // Before the backend holds the port, another program could be listening there and would
      // receive the capability.
      if (holdsPort() && (await isHealthy(candidate))) return;
      // Checks often at first, because the user is waiting, and less often when the start is slow.
      const waited = Date.now() - startedAt;
      pause = Math.min(times.lookMs, Math.max(times.firstLookMs / 2, waited / 3));
    }
    throw new ToldError('backendSilent');
  }

  async function isHealthy(candidate: number): Promise<boolean> {
    try {
      const response = await ask(candidate, '/health');
      await response.body?.cancel();
      return response.ok;
    } catch {
      return false;
    }
  }

  /** Sends the capability, which the backend of another application would reject. */
  function ask(candidate: number, path: string): Promise<Response> {
    return fetch(`http://127.0.0.1:${candidate}${path}`, {
      headers: { [CAPABILITY_HEADER]: capability },
      signal: AbortSignal.timeout(ANSWER_LIMIT_MS),
    });
  }

  async function recover(lost: RunningProgram, reason: string): Promise<void> {
    await bringingUp;
    // It was ended on purpose.
    if (current !== lost) return;
    log.error(`[BACKEND] Ended unexpectedly: ${reason}`);
    await endCurrent();
    if (mayRecover()) {
      await start();
      return;
    }
    report({
      success: false,
      error: fill(texts.backendEnded, reason),
    });
  }

  function mayRecover(): boolean {
    if (stopped.signal.aborted || Date.now() - lastRecovery < times.recoveryPauseMs) return false;
    lastRecovery = Date.now();
    return true;
  }

  /** Also ends what a crashed process has left running. */
  async function endCurrent(): Promise<void> {
    const ending = current;
    current = null;
    port = 0;
    await ending?.end(times.endLimitMs);
  }

  return {
    operations: {
      'get-backend-port': () => port,
      'get-backend-failure': () => (bringingUp ? null : lastFailure),
      'get-local-control-capability': () => capability,
      'restart-backend': restart,
    },
    start,
    restart,
    settled: async () => bringingUp,
    async hasUnfinishedRuns() {
      if (!port) return false;
      const response = await ask(port, UNFINISHED_RUNS);
      if (!response.ok) throw new Error(`The agent backend answered ${response.status}`);
      const { runs } = (await response.json()) as { runs: unknown[] };
      return runs.length > 0;
    },
    async stop() {
      stopped.abort(new Error('The application is ending'));
      await endCurrent();
      await bringingUp;
      await record.remove();
    },
  };
}

/** The process ended before it ever answered. */
class EarlyEnd extends ToldError {
  constructor(
    readonly port: number,
    reason: string,
  ) {
    super('backendNotStarted', reason);
  }
}

/** Returns a function that removes secrets from a line, because a failing program may print them. */
function secretHider(capability: string, { broker, proxy }: BackendSurroundings) {
  const secrets = new Map([[capability, '***']]);
  if (broker) secrets.set(broker.capability, '***');
  if (proxy) secrets.set(proxy, maskProxy(proxy));
  return (line: string) => {
    let safe = line;
    for (const [secret, shown] of secrets) safe = safe.replaceAll(secret, shown);
    return safe;
  };
}
