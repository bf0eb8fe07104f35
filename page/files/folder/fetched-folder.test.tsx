// @vitest-environment jsdom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import '#page/foundation/texts/translation.ts';
import FetchedFolder from './fetched-folder.tsx';

// Starts a download of the first file, selects the second, and lets the download fail only then.
// The failure is stored with the file it belongs to, so the viewer of the second must not show it.
test('a download that fails says nothing of the file that is shown by then', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  vi.stubGlobal(
    'ResizeObserver',
    class {
      /**
       * The file tree creates a ResizeObserver when it mounts, and jsdom has none.
       */
      observe() {}
      disconnect() {}
    },
  );
  const files = ['a.zip', 'b.zip'].map((name) => ({ name, path: name, relativePath: name }));
  const [first] = files;
  if (!first) return;
  // Replaced by the real rejection as soon as the promise below is made, so that the test decides
  // when the download fails.
  let fail = () => {};
  const download = new Promise<Blob>((_, reject) => {
    fail = () => reject(new Error('Away'));
  });
  const container = document.body.appendChild(document.createElement('div'));
  const root = createRoot(container);
  await act(async () =>
    root.render(
      <FetchedFolder
        name="skill"
        files={files}
        firstFile={first}
        readFile={(file) => (file === first ? download : new Promise(() => {}))}
        failureText="It failed"
        retryText="Retry"
      />,
    ),
  );
  const click = (selector: string) =>
    act(async () => container.querySelector<HTMLElement>(selector)?.click());
  await click('[aria-label="Download"]');
  await click('[role=treeitem][title="b.zip"]');
  // Until here the read of `a.zip` was pending, and that of `b.zip` never settles.
  await act(async () => fail());
  expect(container.querySelector('[role=treeitem][aria-selected=true]')?.textContent).toBe('b.zip');
  expect(container.textContent).not.toContain('It failed');
  await act(async () => root.unmount());
});
