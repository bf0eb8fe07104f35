// @vitest-environment jsdom
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { getProjectStore } from '#page/run-engine/projects/index.ts';
import { PROJECT, type RunServices, startRunServices } from '#page/testing/runs.ts';
import { switchProjectView } from './remote-project.ts';

const realDocument = document;
let services: RunServices;
beforeEach(() => {
  services = startRunServices();
  vi.stubGlobal('document', realDocument);
});
afterEach(() => services.stop());

test('another device shows a session here, unless the user is writing', () => {
  const show = (target_project_id: string) =>
    switchProjectView({ id: target_project_id, type: 'switch_project_view', target_project_id });
  show('first');
  expect(getProjectStore().activeProjectId).toBe('first');
  expect(getPageTabStore().activeWorkspaceTab).toBe('project');

  const field = document.body.appendChild(document.createElement('textarea'));
  field.focus();
  onTestFinished(() => field.remove());
  show(PROJECT);
  show('second');
  expect(getProjectStore().activeProjectId).toBe('first');
  expect(getProjectStore().projects.second).toBeDefined();
});
