import { randomUUID } from 'node:crypto';
import type { AppCommand, AppCommandId } from '#bridge/app-commands.ts';
import type { AppCommandCalls, ScriptOperations } from '#bridge/shell-protocol.ts';

const MAXIMUM_WAITING = 100;

interface AppCommandsOptions {
  deliver(command: AppCommand): void;
  /** Called for each new page load. Requests to the previous page are void. */
  onNewPage(): void;
  onPageReady(): void;
}

/**
 * Sends menu and keyboard commands to the page, including those from before it was listening. The
 * page's half is `bridge/app-command-receiver.ts`.
 */
export function createAppCommands({ deliver, onNewPage, onPageReady }: AppCommandsOptions) {
  /** Unacknowledged commands by request id, oldest first. */
  const waiting = new Map<string, AppCommandId>();
  let epoch = '';
  let ready = false;

  const operations: ScriptOperations<AppCommandCalls> = {
    'page-readiness': (page) => {
      ready = page.ready;
      if (page.epoch !== epoch) {
        epoch = page.epoch;
        onNewPage();
      }
      if (!ready) return;
      for (const [requestId, commandId] of waiting) deliver({ commandId, requestId, epoch });
      onPageReady();
    },
    'app-command-acknowledged': (requestId) => {
      waiting.delete(requestId);
    },
  };

  return {
    operations,
    isPageReady: () => ready,
    /** Call when the page has crashed or its window was closed. */
    pageLost(): void {
      ready = false;
    },
    send(commandId: AppCommandId): void {
      const requestId = randomUUID();
      waiting.set(requestId, commandId);
      const [oldest] = waiting.keys();
      if (oldest && waiting.size > MAXIMUM_WAITING) waiting.delete(oldest);
      if (ready) deliver({ commandId, requestId, epoch });
    },
  };
}
