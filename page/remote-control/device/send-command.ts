/*
 * Sends a remote control command to the cloud and gives a repeat of a failed one the same request
 * id. The id is found by a fingerprint of session and command, or made and saved before the
 * request goes out. Success removes the entry, while a throw leaves it for the next try. Entries
 * live in session storage, with a copy in memory for when storage throws.
 */
import { canonicalJson } from '#api/canonical-json.ts';
import type { RemoteCommandType } from '#api/remote-control.ts';
import { uniqueId } from '#page/foundation/ids.ts';
import { cloudPost } from '#page/foundation/requests/cloud.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { headersFor, type LinkAccess } from '../sessions-api.ts';

/** Remembers the id of a command in case it is sent again. */
interface CommandRequestFingerprint {
  fingerprint: string;
  requestId: string;
  /** Epoch milliseconds. */
  createdAt: number;
}

const KEY = 'quelix:remote-control-command-requests:v1';
const MOST = 32;
const KEPT_MS = 24 * 60 * 60_000;

/** For browsers that store nothing. */
let inMemory: CommandRequestFingerprint[] = [];

/** Sent again after a failure, the same command is carried out once. */
export async function sendRemoteControlCommand(
  { sessionId, linkToken }: LinkAccess,
  type: RemoteCommandType,
  payload: Record<string, unknown>,
) {
  const command = { type, payload, source_channel: 'remote_web' as const };
  const { fingerprint, requestId } = getCommandRequestId(sessionId, command);
  const answer = await cloudPost(
    at('/api/v1/remote-control/sessions/{sessionId}/commands', { sessionId }),
    { ...command, client_request_id: requestId },
    headersFor(linkToken),
  );
  // Reached only if the post didn't throw. The list is read afresh, because other commands may
  // have changed it during the wait. The same command sent later gets a new id.
  write(read().filter((entry) => entry.fingerprint !== fingerprint));
  return answer;
}

function getCommandRequestId(sessionId: string, command: object): CommandRequestFingerprint {
  // The session is part of the fingerprint, so equal commands in two sessions don't share an id.
  const fingerprint = canonicalJson({ ...command, session_id: sessionId });
  const entries = read();
  const known = entries.find((entry) => entry.fingerprint === fingerprint);
  if (known) return known;
  const entry = { fingerprint, requestId: uniqueId(), createdAt: Date.now() };
  write([...entries, entry]);
  return entry;
}

function read(): CommandRequestFingerprint[] {
  try {
    const saved: unknown = JSON.parse(sessionStorage.getItem(KEY) ?? '[]');
    if (Array.isArray(saved)) inMemory = saved;
  } catch {
    // Use what is in memory.
  }
  // New entries are appended, so cutting from the end drops the oldest.
  inMemory = inMemory.filter(isValid).slice(-MOST);
  return inMemory;
}

function isValid(entry: Partial<CommandRequestFingerprint> | null): boolean {
  // The saved array may contain null, which can't be destructured.
  const { fingerprint, requestId, createdAt } = entry ?? {};
  if (typeof fingerprint !== 'string' || typeof requestId !== 'string') return false;
  return typeof createdAt === 'number' && Date.now() - createdAt <= KEPT_MS;
}

function write(entries: CommandRequestFingerprint[]): void {
  inMemory = entries.slice(-MOST);
  try {
    sessionStorage.setItem(KEY, JSON.stringify(inMemory));
  } catch {
    // As above.
  }
}
