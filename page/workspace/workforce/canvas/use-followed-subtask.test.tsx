// @vitest-environment jsdom
import { expect, test } from 'vitest';
import type { Subtask } from '#page/run-engine/chat/index.ts';
import { showComponents } from '#page/testing/components.ts';
import { useFollowedSubtask } from './use-followed-subtask.ts';

/**
 * Only the subtask `atWork` is running and has a tool call. The hook needs both to follow it.
 */
function Card({ atWork }: { atWork: string }) {
  const toolkits: Subtask['toolkits'] = [
    { toolkitName: 'Search', toolkitMethods: 'search', message: '', toolkitStatus: 'running' },
  ];
  // Built anew on each rendering, so the hook's effect on `subtasks` also runs after a mere change
  // of state.
  const subtasks = ['1', '2', '3'].map((id): Subtask => {
    const subtask = { id, content: '' };
    return id === atWork ? { ...subtask, status: 'running', toolkits } : subtask;
  });
  const { selected, choose, setIsExpanded } = useFollowedSubtask(subtasks);
  return (
    <>
      <p>{selected?.id}</p>
      <button type="button" onClick={() => choose('1')}>
        Read
      </button>
      <button type="button" onClick={() => setIsExpanded(false)}>
        Close
      </button>
    </>
  );
}

test('a card shows the subtask that has just begun, unless the user reads about another', async () => {
  const { render, press } = showComponents();
  const shown = () => document.querySelector('p')?.textContent;
  await render(<Card atWork="1" />);
  await render(<Card atWork="2" />);
  expect(shown()).toBe('2');
  await press('Read');
  await render(<Card atWork="3" />);
  expect(shown()).toBe('1');
  // Closing doesn't bring up subtask 3: the hook noted it as followed while the user was reading.
  // Another subtask has to begin before the card changes, hence the return to 2.
  await press('Close');
  await render(<Card atWork="2" />);
  expect(shown()).toBe('2');
});
