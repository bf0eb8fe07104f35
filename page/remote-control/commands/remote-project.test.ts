// @vitest-environment jsdom
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { READONLY_CODE_CLASS } from '#page/foundation/keyboard/fields-and-surfaces.ts';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { getProjectStore } from '#page/run-engine/projects/index.ts';
import { PROJECT, type RunServices, startRunServices } from '#page/testing/runs.ts';
import { switchProjectView } from './remote-project.ts';

/**
 * Taken while the module loads, so that beforeEach can put jsdom's document back after
 * startRunServices() has run. The test needs real elements that can hold the focus.
 */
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

  const page = document.body.appendChild(document.createElement('div'));
  onTestFinished(() => page.remove());
  // Replacing the markup also removes the element that had the focus, so each call begins with a
  // new field and nothing left over from the last one.
  const enter = (element: string) => {
    page.innerHTML = element;
    page.querySelector<HTMLElement>('[tabindex]')?.focus();
  };
  enter('<textarea tabindex=0></textarea>');
  // Checked only by the next expectation on the active session: had the textarea not held this
  // back, PROJECT would be active there instead of 'first'.
  show(PROJECT);
  // The code editor's.
  enter('<div role=textbox tabindex=0></div>');
  show('second');
  expect(getProjectStore().activeProjectId).toBe('first');
  expect(getProjectStore().projects.second).toBeDefined();

  // The same textbox inside a read-only code surface doesn't count as writing, so now the view
  // does switch.
  enter(`<div class=${READONLY_CODE_CLASS}><div role=textbox tabindex=0></div></div>`);
  show('second');
  expect(getProjectStore().activeProjectId).toBe('second');
  enter('<div role=textbox contenteditable=true tabindex=0></div>');
  show('first');
  expect(getProjectStore().activeProjectId).toBe('first');
});
