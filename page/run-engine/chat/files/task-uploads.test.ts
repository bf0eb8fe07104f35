/*
 * Checks that a log which can't be read is reported while the next one is still uploaded. A
 * stubbed desktop bridge lists two logs and refuses to read the first, and the test services take
 * the upload.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { PROJECT, startRunServices } from '#page/testing/runs.ts';
import { newTask } from '../task/task.ts';
import { uploadFilesOfTask } from './task-uploads.ts';

/** The page looks for its host when it is loaded. */
vi.hoisted(() => {
  const logs = ['gone.log', 'kept.log'].map((name) => ({ path: `/logs/${name}`, name }));
  vi.stubGlobal('desktopIpc', {
    async invoke(operation: string, path: string) {
      // Any operation but reading a file gets the list of logs.
      if (operation !== 'read-file') return logs;
      const isGone = path === '/logs/gone.log';
      return isGone ? { success: false, error: 'Gone' } : { success: true, data: [1] };
    },
  });
});

test('a log that can’t be read doesn’t keep the others from the cloud', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  const logError = vi.spyOn(console, 'error').mockImplementation(() => {});
  const services = startRunServices();
  onTestFinished(services.stop);
  services.answer('POST /api/v1/chat/files/upload', {});

  await uploadFilesOfTask('t', PROJECT, newTask());
  // gone.log throws before its form is built, so a single request, the one for kept.log, is
  // expected.
  expect(services.requestsTo('POST /api/v1/chat/files/upload')).toHaveLength(1);
  const failure = ['File upload failed:', 'gone.log', 'zarno_log', new Error('Gone')];
  expect(logError).toHaveBeenCalledWith(...failure);
});
