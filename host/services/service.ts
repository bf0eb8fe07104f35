import type { HostOperations, Notify } from '#bridge/contract.ts';
import type { Folders } from '#host/folders.ts';
import type { Log } from '#host/log.ts';

/** What every service is given. */
export interface ServiceContext {
  folders: Folders;
  log: Log;
  notify: Notify;
}

/** One thing that the computer does for the page. */
export interface Service {
  operations: HostOperations;
  /** Ends what it has running; nothing is lost. */
  stop?(): void | Promise<void>;
}
