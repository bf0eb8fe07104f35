import { CLOUD_ENVIRONMENT } from '#api/cloud-environment.ts';
import { type Program, type RunningProgram, startProgram } from './backend/index.ts';
import type { ServiceContext } from './service.ts';

const END_LIMIT_MS = 5000;
/** After unexpected ends it is started anew at most once in this time. */
const RECOVERY_PAUSE_MS = 60_000;

interface CloudOptions {
  program: Program;
  port: number;
  pageOrigin: string;
}

/** Keeps the cloud service running that comes with the application. */
export function createCloud({ folders, log }: ServiceContext, options: CloudOptions) {
  let running: RunningProgram | null = null;
  let lastRecovery = Number.NEGATIVE_INFINITY;
  let recovery: NodeJS.Timeout | undefined;

  function start(): void {
    const started = startProgram(options.program, {
      env: {
        ...process.env,
        [CLOUD_ENVIRONMENT.port]: String(options.port),
        [CLOUD_ENVIRONMENT.data]: folders.cloud,
        [CLOUD_ENVIRONMENT.pageOrigins]: options.pageOrigin,
      },
      onErrorLine: (line) => log.info(`CLOUD: ${line}`),
    });
    running = started;
    void started.ended.then(({ reason }) => {
      // Ended on purpose.
      if (running !== started) return;
      // In the end another process may have its id.
      running = null;
      log.error(`[CLOUD] Ended unexpectedly: ${reason}`);
      const pause = Math.max(0, lastRecovery + RECOVERY_PAUSE_MS - Date.now());
      recovery = setTimeout(recover, pause);
    });
  }

  function recover(): void {
    lastRecovery = Date.now();
    start();
  }

  return {
    start,
    async stop(): Promise<void> {
      clearTimeout(recovery);
      const ending = running;
      running = null;
      await ending?.end(END_LIMIT_MS);
    },
  };
}
