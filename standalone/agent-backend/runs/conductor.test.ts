/*
 * Runs the conductor and its run store on a real temporary folder, with a small work function in
 * each conductor test where the real work would be. Runs start through `open` or `next`, are
 * carried out in the background, and are awaited by polling `isBusy`; the results are then read
 * from the session's steps, the store or the journal file. Tests about a killed program use the
 * store directly and open a second one on the same folder, as a restart would.
 */
import { mkdir, mkdtemp, readdir, readFile, rm, utimes, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { expect, onTestFinished, test, vi } from 'vitest';
import { Records } from '#disk/records.ts';
import { plainRequest } from '../trial-tasks/plain-request.ts';
import { Conductor } from './conductor.ts';
import { RunStore } from './run-store.ts';

/**
 * Hoisted, because `vi.mock` is moved above the other statements and its factory needs this
 * object. The tests of this file share it, so a code left here would make the appends of later
 * tests fail as well.
 */
const disk = vi.hoisted(() => ({ refusal: '' }));

vi.mock(import('#disk/append-line.ts'), async (importOriginal) => {
  const real = await importOriginal();
  // Throws before the real append, so a refused line leaves no trace in the file. The error
  // carries `code`, as Node's own file errors do.
  const appendLine: typeof real.appendLine = (descriptor, line) => {
    const { refusal: code } = disk;
    if (code) throw Object.assign(new Error(`${code}: r.jsonl`), { code });
    real.appendLine(descriptor, line);
  };
  return { ...real, appendLine };
});

/**
 * Returns the records together with the folder so that a test can open a second store on the same
 * data. The `runs` folder does not exist yet; the journal creates it with its first line.
 */
async function openFolder(): Promise<{ folder: string; records: Records }> {
  const folder = await mkdtemp(join(tmpdir(), 'quelix-conductor-'));
  const records = new Records(join(folder, 'records'));
  onTestFinished(async () => {
    records.close();
    await rm(folder, { recursive: true });
  });
  return { folder: join(folder, 'runs'), records };
}

async function openRuns(): Promise<RunStore> {
  const { records, folder } = await openFolder();
  return new RunStore(records, folder);
}

test('the steps of a session that no page has had open for long are removed from memory', async () => {
  // Only the date is faked, so the waiting below still runs on real timers.
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const conductor = new Conductor(await openRuns(), async () => {});
  const open = (id: string) => conductor.open(plainRequest({ project_id: id, run_id: id }), null);
  const leave = open('left').read('left', () => {});
  open('read').read('read', () => {});
  // A session with unfinished runs is never forgotten, so both must be idle before the clock
  // moves.
  await vi.waitUntil(() => !conductor.isBusy('left') && !conductor.isBusy('read'));

  leave();
  vi.setSystemTime(Date.now() + 3_600_000);
  // Unread sessions are looked for only when another one opens. An hour has passed, and the limit
  // is ten minutes.
  open('new');
  expect(conductor.runOf('left')).toBeNull();
  expect(conductor.runOf('read')).not.toBeNull();
});

test('a task begins only when the one before has ended, also if its session was closed', async () => {
  const happened: string[] = [];
  const conductor = new Conductor(await openRuns(), async ({ id, signal }) => {
    happened.push(`${id} begins`);
    if (id === 'second') return;
    // Goes on for 20 ms after the abort, so a second task that did not wait would show up before
    // `first ends`.
    await new Promise((resolve) => signal.addEventListener('abort', resolve));
    await sleep(20);
    happened.push(`${id} ends`);
  });
  const open = (id: string) => conductor.open(plainRequest({ project_id: 'p', run_id: id }), null);
  open('first');
  // `open` counts the run as unfinished before it returns, so this is refused although the work
  // has not begun.
  expect(() => open('at the same moment')).toThrow();
  await vi.waitUntil(() => happened.length > 0);
  expect(() => open('while it is at work')).toThrow();
  // The session is gone at once, but `lastWork` still holds the promise of its run, and the next
  // task of the same project waits for that.
  conductor.end('p');
  open('second');
  await vi.waitUntil(() => !conductor.isBusy('p'));
  expect(happened).toEqual(['first begins', 'first ends', 'second begins']);
});

test('a message whose answer was lost is worked on once, however often it is sent', async () => {
  const begun: string[] = [];
  const conductor = new Conductor(await openRuns(), async ({ id }) => void begun.push(id));
  conductor.open(plainRequest({ project_id: 'p', run_id: 'first' }), null);
  const message = { question: 'And then?', task_id: 'second' };
  // Both calls come before any work begins. The first one stores the run `second`, and the
  // repeated one finds it there and returns.
  for (let time = 0; time < 2; time++) conductor.next('p', message, null);
  await vi.waitUntil(() => !conductor.isBusy('p'));
  expect(begun).toEqual(['first', 'second']);
});

test('a second browser that begins the same task gets its steps only, the first one all', async () => {
  const conductor = new Conductor(await openRuns(), async (run) => {
    run.step('end', { message: run.id });
  });
  const open = (id: string) =>
    conductor.open(plainRequest({ project_id: 'p', run_id: id, question: id }), null);
  const read = (id: string) => {
    const steps: string[] = [];
    // For a run that the session already has, `open` returns the existing session and starts
    // nothing. The first value of the data is the run's id in both kinds of step.
    open(id).read(id, ({ step, data }) => steps.push(`${step} ${Object.values(data)[0]}`));
    return steps;
  };
  const first = read('one');
  await vi.waitUntil(() => !conductor.isBusy('p'));
  conductor.next('p', { question: 'two', task_id: 'two' }, null);
  const second = read('two');
  await vi.waitUntil(() => !conductor.isBusy('p'));
  // Only a task that follows another in its session is announced with `new_task_state`, so `one`
  // has no such step.
  expect(second).toEqual(['new_task_state two', 'end two']);
  expect(first).toEqual(['end one', ...second]);
  expect(read('two')).toEqual(second);
  expect(read('one')).toEqual(first);
});

test('a completed run tells whether a subtask had failed in the end', async () => {
  const runs = await openRuns();
  // Both states belong to the same subtask `t`, so the later one counts: FAILED then DONE is no
  // failure, DONE then FAILED is one.
  const outcomes = { repeated: ['FAILED', 'DONE'], 'given up': ['DONE', 'FAILED'] } as const;
  const conductor = new Conductor(runs, async (run) => {
    for (const state of outcomes[run.id as keyof typeof outcomes]) {
      run.step('task_state', { task_id: 't', state, result: '', failure_count: 1 });
    }
  });
  for (const id of Object.keys(outcomes)) {
    conductor.open(plainRequest({ project_id: id, run_id: id }), null);
    await vi.waitUntil(() => !conductor.isBusy(id));
    expect(runs.get(id)).toMatchObject({
      status: 'completed',
      has_failed_subtask: id === 'given up',
    });
  }
});

test('a run that was killed during a long command has worked until then', async () => {
  const { records, folder } = await openFolder();
  const killed = new RunStore(records, folder);
  const request = plainRequest({ project_id: 'p', run_id: 'r' });
  killed.begin(request);
  const { created_at: began } = killed
    .journal(request)
    .append({ event_type: 'run.attempt_started', payload: {} });
  // Stands for the last `touch` of a program that was then killed. `utimes` takes seconds, as does
  // `created_at`, so the run worked for 17 s, or 17,000 ms.
  await utimes(join(folder, 'r.jsonl'), began + 17, began + 17);

  const runs = new RunStore(records, folder);
  const [run] = runs.list({}).runs;
  expect(run?.status).toBe('interrupted');
  expect(run?.total_attempt_elapsed_ms).toBeCloseTo(17_000, -1);
  // Skips event 1, the start of the attempt. Event 2 was added by the second store when it found
  // the run unfinished.
  const [last = ''] = runs.journal(request).linesAfter(1);
  expect(JSON.parse(last).payload.interrupted_at).toBeCloseTo(began + 17, 1);
});

test('a damaged journal loses only the events that can no longer be read', async () => {
  const { records, folder } = await openFolder();
  const killed = new RunStore(records, folder);
  const request = plainRequest({ project_id: 'p', run_id: 'r' });
  killed.begin(request);
  const journal = killed.journal(request);
  journal.append({ event_type: 'run.attempt_started', payload: {} });
  for (const content of ['one', 'two', 'three', 'four', 'five']) {
    journal.append({ event_type: 'notice', payload: { content } });
  }
  // As a power cut leaves it: NUL bytes from the middle of one line to the middle of another.
  const file = join(folder, 'r.jsonl');
  const whole = await readFile(file, 'utf8');
  // The newline between the two events is overwritten too, so the file has one line fewer than it
  // had events. Offsets in the text can serve as byte offsets because the journal is plain ASCII
  // here.
  const damaged = Buffer.from(whole).fill(0, whole.indexOf('two'), whole.indexOf('three'));
  await writeFile(file, damaged);

  const runs = new RunStore(records, folder);
  expect(runs.get('r')?.status).toBe('interrupted');
  const events = runs
    .journal(request)
    .linesAfter(0)
    .map((line) => JSON.parse(line));
  // Event 1 is the start, 2 to 6 are the notices and 7 is the interruption. Events 3 and 4 must
  // keep their places, since `linesAfter` takes a sequence number for a line number.
  expect(events.map(({ sequence }) => sequence)).toEqual([1, 2, 3, 4, 5, 6, 7]);
  expect(events.slice(1, 6).map(({ payload }) => payload.content)).toEqual([
    ...['one', undefined, undefined, 'four', 'five'],
  ]);
  const copy = (await readdir(folder)).find((name) => name.startsWith('r.jsonl.damaged-'));
  expect(await readFile(join(folder, copy ?? ''))).toEqual(damaged);
  // The copy of the damaged file has to go with its session, too.
  runs.removeSession('p');
  expect(await readdir(folder)).toEqual([]);
});

test('a run whose journal the system refuses to read keeps no other from opening, and can be cancelled', async () => {
  const { records, folder } = await openFolder();
  vi.spyOn(console, 'error').mockReturnValue();
  new RunStore(records, folder).begin(plainRequest({ project_id: 'p', run_id: 'r' }));
  // A folder in the journal's place makes reading it as a file fail.
  await mkdir(join(folder, 'r.jsonl'), { recursive: true });
  const runs = new RunStore(records, folder);
  const run = runs.get('r');
  expect(run?.status).toBe('interrupted');
  if (run) runs.cancel(run);
  expect(runs.get('r')?.status).toBe('cancelled');
});

test.each([
  ['is full', 'at its beginning', 'ENOSPC'],
  ['is read-only', 'while it works', 'EROFS'],
])(
  'a task whose disk %s %s ends with the reason, and its journal is complete later',
  async (reason, moment, refusal) => {
    // Puts the journal's next try under the control of the test.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    onTestFinished(() => void vi.useRealTimers());
    vi.spyOn(console, 'error').mockReturnValue();
    const { records, folder } = await openFolder();
    const runs = new RunStore(records, folder);
    const conductor = new Conductor(runs, async (run) => {
      disk.refusal = refusal;
      run.step('notice', { process_task_id: '', notice: 'One more step' });
    });
    const request = plainRequest({ project_id: 'p', run_id: 'r' });
    const told: object[] = [];
    conductor.open(request, null).read('r', (step) => told.push(step));
    // `open` returns before the run begins, so the refusal already meets the first event. In the
    // other case the work sets it, after the start was written.
    if (moment === 'at its beginning') disk.refusal = refusal;
    await vi.waitUntil(() => !conductor.isBusy('p'));
    expect(told.at(-1)).toMatchObject({
      data: { message: expect.stringContaining(`The disk ${reason}`) },
    });
    expect(runs.list({}).runs).toMatchObject([{ status: 'failed' }]);
    // Includes the lines that the disk has refused, which the journal keeps in memory and numbers
    // without a gap.
    const events = runs.journal(request).linesAfter(0);
    expect(JSON.parse(events.at(-1) ?? '')).toMatchObject({
      event_type: 'run.failed',
      sequence: events.length,
    });

    disk.refusal = '';
    // As long as the journal waits before it tries again. It then writes the refused lines
    // together, in their order.
    vi.advanceTimersByTime(5000);
    expect(await readFile(join(folder, 'r.jsonl'), 'utf8')).toBe(`${events.join('\n')}\n`);
    expect(runs.journal(request).linesAfter(0)).toEqual(events);
  },
);

test('a disk that fills up after the work keeps no answer from the user', async () => {
  const runs = await openRuns();
  const conductor = new Conductor(runs, async (run) => {
    disk.refusal = 'ENOSPC';
    run.step('artifact_manifest', { artifacts: [], scan_status: 'complete', truncated: false });
    run.step('end', { message: 'Green tea' });
  });
  // Runs even if an expectation fails, so the refusal cannot reach the next test.
  onTestFinished(() => {
    disk.refusal = '';
  });
  const request = plainRequest({ project_id: 'p', run_id: 'r' });
  conductor.open(request, null);
  await vi.waitUntil(() => !conductor.isBusy('p'));
  expect(runs.list({}).runs).toMatchObject([{ status: 'completed' }]);
  // The disk still refuses, so both lines come from the journal's memory.
  const [answer, end] = runs.journal(request).linesAfter(0).slice(-2);
  expect(JSON.parse(answer ?? '').payload).toEqual({ message: 'Green tea' });
  expect(JSON.parse(end ?? '').event_type).toBe('run.completed');
});

test('what fails only after its run was stopped does not end the backend', async () => {
  const unheeded = vi.fn();
  process.on('unhandledRejection', unheeded);
  onTestFinished(() => void process.off('unhandledRejection', unheeded));
  const conductor = new Conductor(await openRuns(), async (run) => {
    run.stop('skipped');
    // The argument is evaluated although the run is already stopped, so its promise rejects 1 ms
    // later, when the run no longer waits for it.
    await run.unlessStopped(sleep(1).then(() => Promise.reject(new Error('Too late'))));
  });
  conductor.open(plainRequest({ project_id: 'p', run_id: 'r' }), null);
  await vi.waitUntil(() => !conductor.isBusy('p'));
  // Leaves time for the late rejection, which may come after the run has ended.
  await sleep(20);
  expect(unheeded).not.toHaveBeenCalled();
});
