import type { Permissions } from '../../../approvals/permissions.ts';
import { type Approval, partsOf, type ToolUse } from '../../tool.ts';

/** The steps about which the user was asked. Their pages may change while the user decides. */
export class AskedSteps {
  /** What each question says, by what the tool is given. */
  private readonly questions = new WeakMap<object, string>();

  constructor(private readonly permissions: Permissions) {}

  note(input: object, approval: Approval | null): void {
    this.questions.set(input, lastingWordsOf(approval));
  }

  /** Whether the page has made something else of a step than what is allowed. */
  hasChanged(input: object, now: Approval | null, { isConfirmed = false }: ToolUse): boolean {
    if (!now || this.permissions.isFree(now)) return false;
    return !isConfirmed || lastingWordsOf(now) !== this.questions.get(input);
  }
}

/** Returns all that a question says, without times: some pages count down while the user decides. */
function lastingWordsOf(approval: Approval | null): string {
  const words = partsOf(approval)
    .map(({ question, details }) => `${question}\n${details}`)
    .join('\n');
  const times = /\d+\s?(?:(?::\d\d)+|[hms]\b|min|se[cgk]|мин|сек|[分秒분초])/gi;
  // Swedish crowns aren't seconds.
  return words.replace(times, (time) => (time.endsWith('SEK') ? time : ''));
}
