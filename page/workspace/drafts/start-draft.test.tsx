// @vitest-environment jsdom
import { beforeEach, expect, test } from 'vitest';
import { authStore, getAuthStore } from '#page/foundation/account/auth-store.ts';
import { freshSpaceState } from '#page/foundation/spaces/space-state.ts';
import { spaceStore } from '#page/foundation/spaces/space-store.ts';
import { showComponents } from '#page/testing/components.ts';
import {
  changeStartDraft,
  clearSentStartDraft,
  getStartDraft,
  useStartDraft,
} from './start-draft.ts';

/**
 * The id serves as React's key, so a changed id replaces the paragraph element. That lets a test
 * see from the element alone whether the composer was kept or begun anew.
 */
function Composer() {
  const { text, composerId } = useStartDraft();
  return <p key={composerId}>{text}</p>;
}

const open = (activeSpaceId: string | null) => spaceStore.setState({ activeSpaceId });
const shown = () => document.querySelector('p')?.textContent;

// The drafts store isn't reset here, so what one test writes is still there for the next. A test
// that expects an empty composer needs a Space in which nothing was written before.
beforeEach(() => {
  authStore.setState({ user_id: 7 });
  spaceStore.setState(freshSpaceState());
});

test('what is written in a Space waits there, also over a log-out', async () => {
  const { render, run } = showComponents();
  open('alpha');
  await render(<Composer />);
  await run(() => changeStartDraft({ text: 'Water the plants' }));
  await run(() => open('beta'));
  expect(shown()).toBe('');
  await run(() => changeStartDraft({ text: 'Pay the rent' }));

  await run(() => getAuthStore().logout());
  // Places are built from the user's id, so the same id finds "7 alpha" and "7 beta" again.
  await run(() => authStore.setState({ user_id: 7 }));
  await run(() => open('alpha'));
  expect(shown()).toBe('Water the plants');
  await run(() => open('beta'));
  expect(shown()).toBe('Pay the rent');
});

test('what is written before the Spaces have loaded goes to the first that is shown', async () => {
  const { render, run } = showComponents();
  await render(<Composer />);
  await run(() => changeStartDraft({ text: 'Hello' }));
  const field = document.querySelector('p');
  await run(() => open('gamma'));
  expect(shown()).toBe('Hello');
  // Going from "7" to "7 gamma" keeps the composer's id, while "7 delta" brings a new one.
  expect(document.querySelector('p')).toBe(field);
  await run(() => open('delta'));
  expect(document.querySelector('p')).not.toBe(field);
  expect(shown()).toBe('');
  await run(() => open('gamma'));
  expect(shown()).toBe('Hello');
});

test('a team is chosen for one session only, and not for the next', () => {
  changeStartDraft({ mode: 'workforce' }, '7');
  changeStartDraft({ text: 'Paint the house' }, '7 alpha');
  // The mode lies under "7". Clearing "7 alpha" cuts off the Space and resets the mode there.
  clearSentStartDraft(getStartDraft('7 alpha'), '7 alpha');
  expect(getStartDraft('7').mode).toBeUndefined();
});
