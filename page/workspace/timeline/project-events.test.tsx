// @vitest-environment jsdom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { journalOf, PROJECT, startJournals } from '#page/testing/journal.ts';
import { ProjectEventProvider, useEventSnapshot, useProjectEvents } from './project-events.tsx';

/**
 * Puts the provider's id, the hydration status and the node count into one text. The fallback to
 * PROJECT keeps a store to read when the id is null.
 */
function Report() {
  const { projectId, hydration } = useProjectEvents();
  const { chat } = useEventSnapshot(projectId ?? PROJECT);
  return `${projectId} ${hydration.status} ${chat.nodes.length}`;
}

test('a session provides the history of its project, and a new one loads nothing', async () => {
  // Tells React that act() is in use here; without it React warns about updates.
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  const server = startJournals();
  server.journals.set('a', journalOf('a', [{ event_type: 'user.message' }]));
  const container = document.createElement('div');
  const root = createRoot(container);
  const show = (projectId: string) =>
    act(async () =>
      root.render(
        <ProjectEventProvider projectId={projectId}>
          <Report />
        </ProjectEventProvider>,
      ),
    );
  await show(PROJECT);
  await vi.waitFor(async () => {
    // React draws what has come at the end of each act.
    await act(async () => {});
    expect(container.textContent).toBe(`${PROJECT} ready 1`);
  });
  await show('');
  // The empty id becomes null and hydration returns to idle. The count stays 1 because Report now
  // reads PROJECT's store, which keeps its node.
  expect(container.textContent).toBe('null idle 1');
  await act(async () => root.unmount());
});
