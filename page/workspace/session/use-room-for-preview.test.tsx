// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { showComponents } from '#page/testing/components.ts';
import { useRoomForPreview } from './use-room-for-preview.ts';

function Session({ hasPreview }: { hasPreview: boolean }) {
  useRoomForPreview(hasPreview);
  return null;
}

test('in a narrow window the sidebar gives way to the preview, and only then comes back', async () => {
  const nothing = () => {};
  // Every query fails, so the window is too narrow whatever width the hook asks for.
  vi.stubGlobal('matchMedia', () => ({
    matches: false,
    addEventListener: nothing,
    removeEventListener: nothing,
  }));
  const { render, run } = showComponents();
  const isHidden = () => getPageTabStore().workspaceSidebarHidden;

  await render(<Session hasPreview />);
  expect(isHidden()).toBe(true);
  await render(<Session hasPreview={false} />);
  expect(isHidden()).toBe(false);
  await render(<Session hasPreview />);
  // Leaving the page brings the sidebar back early. The cleanup that follows when the preview
  // closes must not toggle it a second time.
  window.dispatchEvent(new Event('pagehide'));
  expect(isHidden()).toBe(false);
  await render(<Session hasPreview={false} />);

  // Now the user hides the sidebar first. The hook didn't hide it, so closing the preview must not
  // bring it back.
  await run(() => getPageTabStore().toggleWorkspaceSidebar());
  await render(<Session hasPreview />);
  await render(<Session hasPreview={false} />);
  expect(isHidden()).toBe(true);
});
