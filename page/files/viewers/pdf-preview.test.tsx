// @vitest-environment jsdom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import '#page/foundation/texts/translation.ts';
import { PdfPreview } from './pdf-preview.tsx';

// Only the desktop window fetches the file itself.
vi.hoisted(() => vi.stubGlobal('desktopApi', {}));

// The first server answers with a status outside the 200s, which `fetch` doesn't treat as an
// error; the second makes `fetch` itself reject. Both must end in the same notice.
test.each<[string, () => Promise<Response>]>([
  ['refuses it', async () => new Response('Not found', { status: 404 })],
  ["can't be reached", () => Promise.reject(new Error('Failed to fetch'))],
])('a PDF is said to be missing when its server %s', async (_, fetch) => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  vi.stubGlobal('fetch', fetch);
  // jsdom doesn't provide these two functions.
  URL.createObjectURL = () => 'blob:page';
  URL.revokeObjectURL = () => {};
  const container = document.createElement('div');
  const root = createRoot(container);
  const address = 'https://files.test/a.pdf';
  // The asynchronous `act` waits for the effect and the promises it starts, so the checks below
  // see the final state.
  await act(async () =>
    root.render(<PdfPreview file={{ name: 'a.pdf', path: address, content: address }} />),
  );
  expect(container.textContent).toContain('Preview not loaded');
  expect(container.querySelector('iframe')).toBeNull();
  await act(async () => root.unmount());
});
