import { noticeLeaving } from '../account/auth-store.ts';
import { answerInTime } from './answer-in-time.ts';
import { untilAnswered } from './repeat-lost-request.ts';

/** Makes the next request of a save. Fails with an `AbortError` if the user has left since it began. */
export type Send = <Answer>(request: () => Promise<Answer>, limitMs?: number) => Promise<Answer>;

/** Call this at the start of a save that takes several requests. */
export function beginSaving(): Send {
  const hasLeft = noticeLeaving();
  // Its message isn't meant for anybody.
  const stopIfLeft = () => {
    if (hasLeft()) throw new DOMException('The user has left', 'AbortError');
  };
  return async (request, limitMs) => {
    // The next user must not get the rest, and the keys in it.
    stopIfLeft();
    try {
      return await answerInTime(request(), limitMs);
    } catch (error) {
      stopIfLeft();
      throw error;
    }
  };
}

interface Storing<Known, Answer> {
  find(): Promise<Known | undefined>;
  create(): Promise<Answer>;
  update(known: Known): Promise<Answer>;
}

/**
 * Stores a record of which the user has one at most, and which its service numbers. When `create` fails, the
 * record may be there all the same: only the answer was lost, or another device was faster.
 */
export async function createOrUpdate<Known, Answer>(
  send: Send,
  { find, create, update }: Storing<Known, Answer>,
): Promise<Answer> {
  const known = await send(find);
  if (known) return send(() => update(known));
  try {
    return await send(create);
  } catch (error) {
    const stored = await send(() => untilAnswered(find)).catch(() => undefined);
    return send(async () => {
      if (!stored) throw error;
      return update(stored);
    });
  }
}

/**
 * Changes a record that `save` names the version of. Sent again after a lost answer, it is refused because of what
 * it has changed itself. `findSaved` returns the record if it is as it was to be.
 */
export async function changeVersion<Answer>(
  save: () => Promise<Answer>,
  findSaved: () => Promise<Answer | undefined>,
): Promise<Answer> {
  try {
    return await save();
  } catch (error) {
    const saved = await untilAnswered(findSaved).catch(() => undefined);
    if (saved) return saved;
    throw error;
  }
}
