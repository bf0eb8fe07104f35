// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { showComponents } from '#page/testing/components.ts';
import { SpaceDetailTabs } from './space-detail-tabs.tsx';

// The first tab is "projects", so "tasks" is one step forward, and one step back wraps round to
// "workspace-profile".
test.each([
  ['ArrowRight', 'ltr', 'tasks'],
  ['ArrowLeft', 'ltr', 'workspace-profile'],
  ['ArrowLeft', 'rtl', 'tasks'],
  ['End', 'ltr', 'workspace-profile'],
])('%s (%s) leads from the first tab to %s', async (key, direction, tab) => {
  document.documentElement.dir = direction;
  // jsdom lacks this method, which the tabs call after rendering.
  Element.prototype.scrollIntoView = () => {};
  const onChange = vi.fn();
  const { render, run } = showComponents();
  await render(<SpaceDetailTabs activeTab="projects" onChange={onChange} />);
  const list = document.querySelector('[role=tablist]');
  // React listens at the root, so the event has to bubble.
  await run(() => list?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true })));
  expect(onChange.mock.calls).toEqual([[tab]]);
  // The focus moves although activeTab stays the same here.
  expect(document.activeElement?.id).toContain(tab);
});
