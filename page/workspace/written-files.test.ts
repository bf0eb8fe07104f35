import { expect, test } from 'vitest';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { reportRun } from '#page/run-engine/reports.ts';
import { markWrittenFiles } from './written-files.ts';

test('a written file marks the Files tab, unless the user is on it', async () => {
  const stop = markWrittenFiles();
  getPageTabStore().setActiveWorkspaceTab('files');
  await reportRun('fileWritten', { projectId: 'seen' });
  getPageTabStore().setActiveWorkspaceTab('project');
  await reportRun('fileWritten', { projectId: 'unseen' });
  stop();
  await reportRun('fileWritten', { projectId: 'later' });
  expect([...getPageTabStore().filesUnviewedForProjects]).toEqual(['unseen']);
});
