import { canonicalJson } from '#api/canonical-json.ts';
import { noticeLeaving } from '../account/auth-store.ts';
import { answerInTime } from './answer-in-time.ts';
import { openOutbox } from './outbox.ts';
import { isNotFound } from './service-response.ts';

interface ChoiceKind<Value, Result> {
  /** What the service has now; undefined if it is gone. */
  read(id: string): Promise<Result | undefined>;
  valueOf(result: Result): Value;
  save(id: string, value: Value): Promise<Result>;
  /** It is sent again until the service has it. Otherwise the user learns of the failure, and it is over. */
  isKept?: boolean;
  /** After a choice was sent again. Shows what the service has now, and why it isn't what the user chose. */
  onResumed(id: string, error?: unknown): void;
}

interface Choice<Value> {
  value: Value;
  /** What the service has, unless the user has chosen something else on another device. */
  expected: Value[];
}

interface Outcome<Result> {
  /** As the service has it now. Nobody knows if the user chose again before it was sent. */
  result?: Result;
  /** Otherwise the user has chosen again, and only that is to be shown. */
  isLast: boolean;
}

interface Chooser<Result> {
  save?: () => Promise<Result>;
  tell(outcome: Outcome<Result>): void;
  fail(error: unknown): void;
}

/**
 * For what the user switches and selects. A choice counts until the service has refused it, also after a
 * reload, which may have cut off its request.
 */
export function openChoices<Value, Result>(kind: string, of: ChoiceKind<Value, Result>) {
  /** Those whose choices haven't been sent yet. */
  const waiting = new Map<string, Chooser<Result>>();
  /** As far as this page knows. */
  const saved = new Map<string, Value>();
  const outbox = openOutbox<{ choice: Choice<Value> }>(kind, deliver, {
    isUrgent: true,
    isRefusal: of.isKept ? isNotFound : undefined,
  });
  const has = (result: Result, value: Value) => isSame(of.valueOf(result), value);

  /** Whether the user hasn't chosen again since. */
  const isLast = (id: string) => !waiting.has(id);

  /** Fails only if it is to be sent again. */
  async function deliver(id: string, { choice }: { choice: Choice<Value> }): Promise<void> {
    const chooser = waiting.get(id);
    waiting.delete(id);
    await (chooser ? send(id, choice, chooser) : resume(id, choice));
  }

  async function send(id: string, { value }: Choice<Value>, chooser: Chooser<Result>) {
    const hasLeft = noticeLeaving();
    try {
      const result = await save(id, value, chooser.save);
      saved.set(id, value);
      chooser.tell({ result, isLast: isLast(id) });
    } catch (error) {
      if (isLast(id) && !hasLeft()) chooser.fail(error);
      else chooser.tell({ isLast: false });
      if (of.isKept || hasLeft()) throw error;
    }
  }

  /** For a choice that a reload or a failure has left unsent. */
  async function resume(id: string, choice: Choice<Value>) {
    const hasLeft = noticeLeaving();
    const stored = await answerInTime(of.read(id));
    try {
      if (stored !== undefined && isWanted(stored, choice)) await save(id, choice.value);
    } catch (error) {
      if (of.isKept || hasLeft()) throw error;
      if (isLast(id)) of.onResumed(id, error);
      return;
    }
    if (isLast(id)) of.onResumed(id);
  }

  async function save(id: string, value: Value, own?: () => Promise<Result>): Promise<Result> {
    try {
      return await (own ? own() : answerInTime(of.save(id, value)));
    } catch (error) {
      const { status = 500 } = error as { status?: number };
      if (status < 500) throw error;
      // Only the answer may have been lost.
      const stored = await answerInTime(of.read(id)).catch(() => undefined);
      if (stored !== undefined && has(stored, value)) return stored;
      throw error;
    }
  }

  function isWanted(stored: Result, { value, expected }: Choice<Value>): boolean {
    return !has(stored, value) && expected.some((one) => has(stored, one));
  }

  return {
    /**
     * Fails if the user's last choice can't be saved. The first time, it can be saved in a way of its own, which
     * then has its own time limits.
     */
    choose(
      id: string,
      value: Value,
      before: Value,
      save?: () => Promise<Result>,
    ): Promise<Outcome<Result>> {
      const unsent = outbox.find(id)?.choice;
      const expected = unsent?.expected ?? [before];
      if (!unsent || !saved.has(id)) saved.set(id, expected[0] as Value);
      waiting.get(id)?.tell({ isLast: false });
      return new Promise((tell, fail) => {
        const chooser = { tell, fail, save };
        waiting.set(id, chooser);
        const end = () => {
          // Another tab has sent it.
          if (waiting.get(id) !== chooser) return;
          waiting.delete(id);
          tell({ isLast: false });
        };
        outbox.put(id, { choice: { value, expected: [...expected, value] } }).then(end, end);
      });
    },
    /** What the user has chosen and the service may not have yet. */
    find: (id: string): Value | undefined => outbox.find(id)?.choice.value,
    /** What counts after a failure. What was shown before the last of several quick choices may never have. */
    findSaved: (id: string): Value | undefined => saved.get(id),
  };
}

function isSame(one: unknown, other: unknown): boolean {
  return canonicalJson(one ?? null) === canonicalJson(other ?? null);
}
