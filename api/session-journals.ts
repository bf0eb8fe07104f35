import type { RunRecord } from './backend.ts';
import type { RunEvent } from './run-stream.ts';

/**
 * Where the standalone backend sends the standalone cloud the journals of sessions that are
 * followed by a link, and learns what the user has deleted.
 */
export const JOURNALS_PATH = '/api/v1/remote-control/journals/subscribe';

/** Sessions and single tasks that a user has deleted. */
export interface DeletedWork {
  user_id: number;
  project_ids: string[];
  run_ids: string[];
}

/** From the cloud. */
export type JournalRequest =
  { type: 'follow' | 'leave'; project_id: string } | ({ type: 'forget' } & DeletedWork);

/** From the backend. */
export type JournalFrame =
  | {
      type: 'history';
      project_id: string;
      runs: RunRecord[];
      events: RunEvent[];
      /** Older events were left out. */
      is_cut: boolean;
      is_last: boolean;
    }
  | { type: 'event'; event: RunEvent };
