import { isRecord } from '#api/json.ts';
import type { User } from '#api/user.ts';
import { keepText, readKeptList } from '../kept-text.ts';
import { ignoreGone } from '../requests/service-response.ts';
import { forgetDeletedWorkspace } from './workspace-binding.ts';

/** A deleted Space of which the agents' backend may still have the profile, files and secrets. */
interface DeletedWorkspace {
  spaceId: string;
  email: string;
  userId?: User['user_id'] | null;
}

const KEY = 'quelix:deleted-workspaces:v1';

/** If the backend can't do it now, it is asked again when it is back. */
export async function deleteWorkspace(spaceId: string, user: User): Promise<void> {
  write([...without(spaceId), { spaceId, email: user.email, userId: user.user_id }]);
  await forgetDeletedWorkspace(spaceId, user).catch(ignoreGone);
  write(without(spaceId));
}

/** Call when the backend answers. Never fails. */
export async function finishDeletions(isInUse: (spaceId: string) => boolean): Promise<void> {
  for (const { spaceId, email, userId } of read()) {
    // A Space can be created again with the same id.
    if (isInUse(spaceId)) write(without(spaceId));
    else {
      await deleteWorkspace(spaceId, { email, user_id: userId ?? undefined }).catch((error) =>
        console.warn(`The backend could not forget the deleted Space ${spaceId}:`, error),
      );
    }
  }
}

function without(spaceId: string): DeletedWorkspace[] {
  return read().filter((one) => one.spaceId !== spaceId);
}

function read(): DeletedWorkspace[] {
  return readKeptList(KEY).filter(isDeletedWorkspace);
}

function isDeletedWorkspace(kept: unknown): kept is DeletedWorkspace {
  return isRecord(kept) && typeof kept.spaceId === 'string' && typeof kept.email === 'string';
}

function write(deleted: DeletedWorkspace[]): void {
  keepText(KEY, JSON.stringify(deleted));
}
