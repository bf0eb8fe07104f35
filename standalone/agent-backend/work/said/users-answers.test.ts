import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { forgetTask } from '../forget-task.ts';
import { WorkLog } from '../work-log.ts';
import { answersIn, keepAnswer } from './users-answers.ts';

test('answers outlive a restart, but not the deletion of their task', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quelix-answers-'));
  const file = join(folder, 'log');
  try {
    const log = new WorkLog(file);
    keepAnswer(log, { question: 'Password?', text: 'tulips', task: 'login' });
    keepAnswer(log, { question: 'Which tea?', text: 'Green', task: 'order' });
    log.close();
    forgetTask('login', { log: file, results: join(folder, 'results'), workLogs: [] });
    const next = new WorkLog(file);
    expect(answersIn(next).map(({ text }) => text)).toEqual(['Green']);
    next.close();
  } finally {
    await rm(folder, { recursive: true });
  }
});
