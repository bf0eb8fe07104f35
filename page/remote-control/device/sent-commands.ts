import type { RemoteCommandStatus, RemoteCommandType } from '#api/remote-control.ts';
import { reasonOf } from '#page/foundation/requests/service-response.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import type { ToldTask } from './session-story.ts';

/** A command that this device has sent, or learned of. */
export interface RemoteCommandEntry {
  id: string;
  /** What was said, or a label. */
  content: string;
  type: RemoteCommandType | 'unknown';
  status: RemoteCommandStatus;
  error?: string;
  /** The session's newest task when it was sent. */
  lastRunId?: string;
  /** A refused answer that is in the composer again, or was. */
  isGivenBack?: true;
}

const FINAL_RANK = 5;

/** A command's rank never decreases. */
const RANKS: Record<string, number> = {
  pending: 0,
  leased: 1,
  sent: 1,
  delivered: 1,
  confirmed: 2,
  durably_received: 2,
  accepted: 3,
  running: 4,
  rejected: FINAL_RANK,
  completed: FINAL_RANK,
  failed: FINAL_RANK,
  outcome_unknown: FINAL_RANK,
  expired: FINAL_RANK,
} satisfies Record<RemoteCommandStatus, number>;

type CommandUpdate = Pick<RemoteCommandEntry, 'id' | 'status'> & Partial<RemoteCommandEntry>;

/** Updates may arrive late or twice, so a final status never changes and no other goes back. */
export function mergeRemoteCommand(
  commands: readonly RemoteCommandEntry[],
  update: CommandUpdate,
): RemoteCommandEntry[] {
  const known = commands.find(({ id }) => id === update.id);
  if (!known) {
    const content = translate('layout.remote-control-command');
    return [...commands, { type: 'unknown', content, ...update }];
  }
  const merged = {
    ...known,
    ...update,
    status: isNext(known.status, update.status) ? update.status : known.status,
    error: update.error || known.error,
  };
  return commands.map((one) => (one === known ? merged : one));
}

function isNext(known: string, next: string): boolean {
  const [rank, nextRank] = [RANKS[known], RANKS[next]];
  if (rank === FINAL_RANK) return false;
  return rank === undefined || nextRank === undefined || nextRank >= rank;
}

function isSettled({ status }: RemoteCommandEntry): boolean {
  return RANKS[status] === FINAL_RANK;
}

/** Returns the newest command of this device if it went wrong. */
export function findTrouble(
  commands: readonly RemoteCommandEntry[],
): RemoteCommandEntry | undefined {
  const newest = commands.findLast(({ type }) => type !== 'unknown');
  return newest && hasFailed(newest) ? newest : undefined;
}

export function hasFailed(command: RemoteCommandEntry): boolean {
  return isSettled(command) && command.status !== 'completed';
}

/** One whose outcome is unknown may count, so it isn't to be sent again. */
export function isAnswerToGiveBack(command: RemoteCommandEntry): boolean {
  const { type, status, isGivenBack } = command;
  return (
    type === 'human_reply' && hasFailed(command) && status !== 'outcome_unknown' && !isGivenBack
  );
}

/** Messages from this device that haven't become a task yet. */
export function findUnseenMessages({
  commands,
  tasks,
  isCut,
  withdrawn,
}: {
  commands: readonly RemoteCommandEntry[];
  tasks: readonly ToldTask[];
  /** Older tasks are missing. */
  isCut: boolean;
  withdrawn: readonly string[];
}): RemoteCommandEntry[] {
  return commands.filter((command) => {
    const { id, type, content, lastRunId } = command;
    if (type !== 'user_message' || hasFailed(command) || withdrawn.includes(id)) return false;
    const last = tasks.findIndex(({ runId }) => runId === lastRunId);
    // So much has happened since that its task is gone as well.
    if (last < 0 && (lastRunId || isCut)) return false;
    return !tasks.slice(last + 1).some(({ task }) => task.messages[0]?.content === content);
  });
}

const ERROR_TEXTS = new Map([
  ['Remote command failed', 'command-failed'],
  ['Remote command timed out', 'command-timeout'],
  ['Remote control authentication expired', 'auth-expired'],
  ['Desktop chat view is offline', 'chat-offline'],
  ['Desktop Space is not loaded locally', 'space-not-loaded'],
  ['Desktop Project is not loaded in this Space', 'session-not-loaded'],
  ['Too many remote commands in a short time', 'rate-limit'],
  ['The command was admitted before Desktop restarted; it was not replayed.', 'restart'],
  ['This question was answered elsewhere.', 'answered-elsewhere'],
  ['Command was rejected', 'rejected'],
  ['Durable command state has no replayable execution result', 'no-result'],
  ['Command expired or could not pass its receipt gate', 'expired'],
  ['Remote control bridge registration failed.', 'registration-failed'],
  ['Remote control bridge registration was rejected by policy.', 'registration-rejected'],
] as const);

/** Desktop and cloud give their reasons in English; this is the device's language. */
export function remoteControlErrorText(message: string | undefined): string {
  const key = ERROR_TEXTS.get(message as never);
  if (key) return translate(`layout.remote-control-error-${key}`);
  return message || translate('layout.unknown-error');
}

/** Why a request of this device failed. */
export function describeRemoteFailure(error: unknown, otherwise: string): string {
  const reason = reasonOf(error, '');
  return reason ? remoteControlErrorText(reason) : otherwise;
}
