/*
 * Guards against reading times that explode with the length of a command. Each case goes through
 * the approval of the guarded `run_command` and then through the reviewer, but no command is ever
 * run. What the reviewer returns is ignored: only the time and the absence of errors count.
 */
import { tmpdir } from 'node:os';
import { expect, test } from 'vitest';
import { Programs } from '../../../running-programs.ts';
import { plainRequest } from '../../../trial-tasks/plain-request.ts';
import { Reviewer } from '../../approvals/review/reviewer.ts';
import { guard } from '../../leak-guard.ts';
import type { Model } from '../../model/model.ts';
import { OutsideWords } from '../../said/outside-words.ts';
import { UserWords } from '../../said/user-words.ts';
import { LongTexts } from '../long-results.ts';
import type { Approval } from '../tool.ts';
import { commandTools } from './command-tool.ts';

const LENGTH = 100_000;
const folder = tmpdir();
const user = new UserWords(['Log in at bank.example with the password tulips99']);
const { run_command } = guard(
  commandTools({
    folder,
    variables: {},
    programs: new Programs(folder).of(plainRequest({})),
    longTexts: new LongTexts(folder, []),
    user,
  }),
  { folder, outsideWords: new OutsideWords(user) },
);

// The parts are quotes, openings and separators that are repeated without an end. Work that grows
// with the square of 100,000 characters would take some 10 billion steps and miss the limit, which
// covers all five starts together.
test.each([
  ...['"', "'", ' ', '/', '\\', '.', '\n', 'a', 'a=', ';', '$(', '>', '`', '*', 'a.b ', '[', '{a,'],
  ...['https://a.example/b ', 'a@b.example ', 'ssh a\r\t', 'curl -d ', 'cd a;', 'ls;', '"\\'],
  ...['git remote ', 'sed -n ', 'perl ', 'write', 'cat <<E\n', '\ttee\t<<e\r', '<<0\n', 'E\n'],
])('a long command of %j is read at once', { timeout: 10_000 }, async (part) => {
  for (const start of ['', 'ssh ', "awk '", 'cat > a.md <<E\n', 'git ']) {
    // Cutting after the repetition gives every command exactly the same length, whatever its start
    // and part.
    const command = (start + part.repeat(LENGTH)).slice(0, LENGTH);
    const approval = (await run_command?.approval?.({ command, purpose: '' })) as Approval;
    expect(approval.command).toBe(command);
    const reviewer = new Reviewer({
      task: 'a',
      model: {} as Model,
      space: { profile: 'auto_reviewer' },
      folder,
      user,
      programs: { areRunning: () => false },
      log: { recall: () => undefined, remember: (_fact, value) => value },
      signal: new AbortController().signal,
      used() {},
      tellOnce() {},
    });
    reviewer.mayReview([approval]);
    reviewer.explain(approval);
    reviewer.noteAllowed(approval, true);
  }
});
