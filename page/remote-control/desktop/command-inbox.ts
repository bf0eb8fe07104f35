/*
 * Reports to the local agent backend over HTTP what becomes of a remote command: that it came,
 * whether it was admitted and how it ended. The command handler calls receive first and admit
 * after it, while the result outbox uses report alone. These three send the same kind of headers
 * and have a time limit; pending asks for a list and drops what isn't the user's.
 */
import type {
  CommandAdmission,
  CommandResult,
  ReceivedCommand,
  RemoteCommand,
} from '#api/remote-control.ts';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { localGet, localPost } from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { listOf } from '#page/foundation/requests/service-response.ts';

const LIMIT_MS = 10_000;
const MOST_PENDING = 100;

/** The agent backend's memory of commands, which outlasts this page. */
export interface CommandInbox {
  /**
   * The answer says whether the command may still run and carries an outcome that is already
   * known, so the handler needs it before admission.
   */
  receive(command: RemoteCommand): Promise<ReceivedCommand>;
  /** Fails with the status 409 when another page was admitted before. */
  admit(command: RemoteCommand, admission: CommandAdmission): Promise<unknown>;
  report(command: RemoteCommand, result: CommandResult): Promise<unknown>;
  /** The user's commands without a known outcome. */
  pending(): Promise<RemoteCommand[]>;
}

export const backendInbox: CommandInbox = {
  receive: (command) =>
    localPost('/remote-control/commands/inbox', command, headersOf(command), inTime()),
  admit: (command, admission) =>
    localPost(
      at('/remote-control/commands/{commandId}/admission', { commandId: command.id }),
      admission,
      headersOf(command),
      inTime(),
    ),
  report: (command, result) =>
    localPost(
      at('/remote-control/commands/{commandId}/result', { commandId: command.id }),
      result,
      headersOf(command),
      inTime(),
    ),
  async pending() {
    const answer = await localGet('/remote-control/commands/inbox/pending', {
      limit: MOST_PENDING,
    });
    // Entries without a payload or an id are dropped. The filter runs after the limit of 100, so
    // fewer may be left.
    return listOf<{ payload?: RemoteCommand }>(answer).flatMap(({ payload }) =>
      payload?.id && isOwn(payload) ? payload : [],
    );
  },
};

/** The backend also remembers the commands of the computer's other users. */
function isOwn({ user_id }: RemoteCommand): boolean {
  // Compared as text, so 2 and '2' match.
  return user_id === undefined || String(user_id) === String(getAuthStore().user_id);
}

function headersOf(command: RemoteCommand): Record<string, string> {
  return {
    'X-Channel': 'remote_control',
    'X-Session-ID': command.target_brain_session_id || command.brain_session_id || '',
    'X-User-ID': String(command.user_id ?? ''),
  };
}

function inTime() {
  // Made anew for each request, because the ten seconds start with the signal.
  return { signal: AbortSignal.timeout(LIMIT_MS) };
}
