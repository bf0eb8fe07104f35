import { createHash } from 'node:crypto';
import type { Records } from '#disk/records.ts';
import { Refused } from '../../http/routes.ts';
import { Turns } from '../turns.ts';

const KEPT_ANSWERS = 200;

interface GivenAnswer {
  id: string;
  request: string;
  answer: unknown;
}

/** Carries out changes with the same key one after the other, and each request only once. */
export class ChangeQueue extends Turns {
  private readonly answers;

  constructor(records: Records) {
    super();
    this.answers = records.table<GivenAnswer>('version_answers');
  }

  /**
   * Repeats the stored answer when the page sends a request again, for example after losing the
   * connection.
   */
  once<Answer>(
    key: string,
    requestId: string,
    request: unknown,
    work: () => Promise<Answer>,
  ): Promise<Answer> {
    return this.run(key, async () => {
      const id = `${key}|${requestId}`;
      const digest = createHash('sha256').update(JSON.stringify(request)).digest('hex');
      const given = this.answers.get(id);
      if (given) {
        if (given.request === digest) return given.answer as Answer;
        throw new Refused(409, 'This operation_request_id belongs to another request');
      }
      const answer = await work();
      this.answers.put(id, { id, request: digest, answer });
      const [oldest, ...others] = this.answers.all();
      if (oldest && others.length >= KEPT_ANSWERS) this.answers.remove(oldest.id);
      return answer;
    });
  }

  /** The answers tell the names of files, and what typed commands have shown. */
  forget(key: string): void {
    this.answers.removeWhere(({ id }) => id.startsWith(`${key}|`));
  }
}
