import type { HostOperations, Notify } from '#bridge/contract.ts';
import type { Folders } from '#host/folders.ts';
import type { Log } from '#host/log.ts';

/** What every service is given. */
export interface ServiceContext {
  folders: Folders;
  log: Log;
  notify: Notify;
}

/** Something that the page can use on this computer. */
export interface Service {
  operations: HostOperations;
  /** Ends everything it has running, without losing anything. */
  stop?(): void | Promise<void>;
}
