// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { showComponents } from '#page/testing/components.ts';
import { useSidePanel } from './use-side-panel.ts';

/**
 * Holds the result of the latest render, so it has to be read again after each change.
 */
let panel: ReturnType<typeof useSidePanel>;
function Session({ id }: { id: string }) {
  panel = useSidePanel(id, true);
  return null;
}

test('the panel leaves the chat its room, unless the user wants it', async () => {
  const { render, run } = showComponents();
  const queries = new Set<() => void>();
  // The least width with room for sidebar, chat and panel: at 962 the panel shows, at 961 it
  // folds.
  let windowWidth = 962;
  vi.stubGlobal('matchMedia', (query: string) => ({
    // A getter, so that a query object made earlier answers for the new width after a resize.
    get matches() {
      return windowWidth >= Number(/\d+/.exec(query)?.[0]);
    },
    addEventListener: (_: string, tell: () => void) => queries.add(tell),
    removeEventListener: (_: string, tell: () => void) => queries.delete(tell),
  }));
  const resize = (width: number) =>
    run(() => {
      windowWidth = width;
      for (const tell of queries) tell();
    });
  const open = async (id: string) => {
    await render(<Session id={id} />);
    return panel.isVisible;
  };

  expect(await open('a')).toBe(true);
  await resize(961);
  expect(panel).toMatchObject({ isVisible: false, isUsersChoice: false });
  await resize(962);
  expect(panel.isVisible).toBe(true);
  await resize(961);
  expect(await open('b')).toBe(false);
  // At the same 961 px, hiding the sidebar lowers the limit, and the panel fits again.
  await run(() => getPageTabStore().toggleWorkspaceSidebar());
  expect(await open('c')).toBe(true);
  await run(() => getPageTabStore().toggleWorkspaceSidebar());
  expect(panel.isVisible).toBe(false);

  await run(() => panel.onToggle());
  expect(panel).toMatchObject({ isVisible: true, isUsersChoice: true });
  await resize(900);
  expect(panel.isVisible).toBe(true);
  // Session d has no choice of its own yet. It shows the panel at 900 px because opening it in c
  // is remembered for all sessions, until it is folded in d.
  expect(await open('d')).toBe(true);
  await run(() => panel.onToggle());
  expect(await open('e')).toBe(false);
});
