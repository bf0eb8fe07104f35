// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import { showComponents } from '#page/testing/components.ts';
import { journalOf } from '#page/testing/journal.ts';
import type { RemoteSession } from './remote-session.ts';
import { SessionStory } from './session-story.ts';
import { TaskList } from './task-list.tsx';

/**
 * Each name becomes a run of its own, with the name as the text of its user message, so a test can
 * look for it on the page.
 */
function tasksNamed(...names: string[]) {
  const story = new SessionStory('p');
  const events = names.flatMap((name) =>
    journalOf(name, [
      { event_type: 'run.attempt_started' },
      { event_type: 'user.message', payload: { content: name } },
    ]),
  );
  // The numbers start at 1 and run on across all runs, because `take` skips a cursor that isn't
  // above the last one and refuses one after a gap.
  for (const [index, event] of events.entries()) story.take({ ...event, cloud_cursor: 1 + index });
  return story.tasks;
}

test('whoever reads earlier tasks sees those of a shorter session when the desktop opens one', async () => {
  // jsdom has no layout and would report 0, which counts as being at the end. With 5000 and a
  // scroll position of 0, the distance is far above the slack of 80.
  vi.spyOn(Element.prototype, 'scrollHeight', 'get').mockReturnValue(5000);
  const many = Array.from({ length: 30 }, (_, index) => `Task ${index}`);
  const store = createStore(() => ({ tasks: tasksNamed(...many), commands: [], withdrawn: [] }));
  const { render, run } = showComponents();
  await render(<TaskList session={{ store } as unknown as RemoteSession} />);
  const area = document.querySelector('section');
  await run(() => {
    if (area) area.scrollTop = 0;
    area?.dispatchEvent(new Event('scroll'));
  });
  // From 30 tasks to 2, the limit would become 10 + 2 - 30 = -18 without its floor of 10, and
  // `slice(18)` of two tasks is empty.
  await run(() => store.setState({ tasks: tasksNamed('Tea', 'Coffee') }));
  expect(area?.textContent).toContain('Tea');
  expect(area?.textContent).toContain('Coffee');
});

test('a question says nothing of the answer that a link does not offer', async () => {
  const story = new SessionStory('p');
  const payload = {
    ...{ interaction_id: 'i', interaction_type: 'approval', agent: 'a' },
    question: 'Run it?\n"Always allow" lasts.\nIt may run tea.py\n\nmake tea',
    about_always: '"Always allow" lasts.',
  };
  const events = journalOf('r', [
    { event_type: 'run.attempt_started' },
    { event_type: 'interaction.requested', legacy_step: 'ask', payload },
  ]);
  for (const [index, event] of events.entries()) story.take({ ...event, cloud_cursor: 1 + index });
  const store = createStore(() => ({ tasks: story.tasks, commands: [], withdrawn: [] }));
  await showComponents().render(<TaskList session={{ store } as unknown as RemoteSession} />);
  const text = document.querySelector('section')?.textContent;
  // `textContent` puts nothing between paragraphs, so the sentences touch where the line equal to
  // `about_always` was left out.
  expect(text).toMatch(/Run it\?It may run tea\.pymake tea/);
});
