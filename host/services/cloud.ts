import { CLOUD_ENVIRONMENT } from '#api/cloud-environment.ts';
import { type Program, type RunningProgram, startProgram } from './backend/index.ts';
import type { ServiceContext } from './service.ts';

const END_LIMIT_MS = 5000;
/** After an unexpected end it is started anew at most once in this time. */
const RECOVERY_PAUSE_MS = 60_000;

interface CloudOptions {
  program: Program;
  port: number;
  pageOrigin: string;
}

/** Keeps the cloud service running that comes with the application. */
export function createCloud({ folders, log }: ServiceContext, options: CloudOptions) {
  let running: RunningProgram | null = null;
  let startedAt = 0;

  function start(): void {
    startedAt = Date.now();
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
      log.error(`[CLOUD] Ended unexpectedly: ${reason}`);
      if (Date.now() - startedAt > RECOVERY_PAUSE_MS) start();
    });
  }

  return {
    start,
    async stop(): Promise<void> {
      const ending = running;
      running = null;
      await ending?.end(END_LIMIT_MS);
    },
  };
}
