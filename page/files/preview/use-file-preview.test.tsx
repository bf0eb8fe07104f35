// @vitest-environment jsdom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { type Host, HostProvider } from '#page/foundation/host.tsx';
import { previewFileAt } from '#page/foundation/tabs/preview-tabs.ts';
import { useFilePreview } from './use-file-preview.ts';

/**
 * Assigned on each render of Viewer, so the test reads what the hook returned last. A value taken
 * out earlier, such as `first`, stays as it was and can be compared.
 */
let preview: ReturnType<typeof useFilePreview> | undefined;

function Viewer() {
  preview = useFilePreview();
  return null;
}

test('a file that has changed meanwhile is shown anew, and one that is gone is said to be', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  let onDisk: { content: string; modifiedAt: number } | null = { content: 'Sencha', modifiedAt: 1 };
  // Holds back the reading of text alone; metadata is answered at once. As `onDisk` is read before
  // the wait, a held read still returns the content from when it began.
  let reading = Promise.resolve();
  const invoke = vi.fn(async (operation: string) => {
    if (!onDisk) throw new Error('There is no such file');
    const { content, modifiedAt } = onDisk;
    if (operation === 'get-preview-metadata') return { size: 6, modifiedAt };
    await reading;
    return { content, bytesRead: 6, totalBytes: 6 };
  });
  const host = { desktopIpc: { invoke } } as unknown as Host;
  const root = createRoot(document.createElement('div'));
  await act(async () =>
    root.render(
      <HostProvider host={host}>
        <Viewer />
      </HostProvider>,
    ),
  );
  const comeBack = () => act(async () => void window.dispatchEvent(new Event('focus')));

  await act(async () => preview?.showFile(previewFileAt('/shop/tea.txt')));
  const first = preview?.selectedFile;
  expect(first?.content).toBe('Sencha');
  await comeBack();
  // The very same object, not an equal one: a look that finds the version unchanged must not load
  // the file again.
  expect(preview?.selectedFile).toBe(first);

  onDisk = { content: 'Oolong', modifiedAt: 2 };
  await comeBack();
  await vi.waitFor(() => expect(preview?.selectedFile?.content).toBe('Oolong'));

  onDisk = null;
  await comeBack();
  await vi.waitFor(() => expect(preview?.selectedFile?.failure).toBe('There is no such file'));
  onDisk = { content: 'Oolong', modifiedAt: 2 };
  await comeBack();
  await vi.waitFor(() => expect(preview?.selectedFile?.failure).toBeUndefined());

  // It changes once more while it is read. That neither ends the reading nor is missed.
  let endReading = () => {};
  // While this is pending, the read of Assam hangs with the version for `modifiedAt` 3 already
  // noted. The look that then meets 4 must start no second read. Once the first one ends, the next
  // look compares 4 with 3 and loads Matcha.
  reading = new Promise((resolve) => {
    endReading = resolve;
  });
  onDisk = { content: 'Assam', modifiedAt: 3 };
  await comeBack();
  onDisk = { content: 'Matcha', modifiedAt: 4 };
  invoke.mockClear();
  await comeBack();
  expect(invoke).not.toHaveBeenCalledWith(
    'read-text-preview',
    expect.anything(),
    expect.anything(),
  );
  // Everything after this happens by itself.
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', false);
  endReading();
  await vi.waitFor(() => expect(preview?.selectedFile?.content).toBe('Matcha'), 10_000);

  // For a moment, there is none, because another takes its place.
  let failReading = (_: Error) => {};
  reading = new Promise((_, reject) => {
    failReading = reject;
  });
  onDisk = { content: 'Darjeeling', modifiedAt: 5 };
  invoke.mockClear();
  const isRead = () => invoke.mock.calls.some(([operation]) => operation === 'read-text-preview');
  // The read has to be waiting before it is made to fail. By then the version for 5 is noted, so
  // the 6 set next counts as a change, and the failure gives way to a new read.
  await vi.waitUntil(isRead, 10_000);
  onDisk = { content: 'Darjeeling', modifiedAt: 6 };
  failReading(new Error('There is no such file'));
  reading = Promise.resolve();
  await vi.waitFor(() => expect(preview?.selectedFile?.content).toBe('Darjeeling'), 10_000);

  // The answer to whether it is still there is lost.
  invoke.mockClear();
  // The next call, whichever operation it is, gets a promise that never settles. Looking must go
  // on nevertheless.
  invoke.mockReturnValueOnce(new Promise(() => {}));
  await vi.waitFor(() => expect(invoke).toHaveBeenCalled(), 10_000);
  onDisk = null;
  // Just the clock jumps ahead by a minute. Timers remain real, so the wait below still takes its
  // normal course.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 60_000 });
  await vi.waitFor(() => expect(preview?.selectedFile?.failure).toBeDefined(), 10_000);
  vi.useRealTimers();
  root.unmount();
});
