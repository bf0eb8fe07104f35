// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { authStore } from '#page/foundation/account/auth-store.ts';
import { showComponents } from '#page/testing/components.ts';
import { startServices } from '#page/testing/services.ts';
import type { SessionFileItem } from '../run-reader/index.ts';
import { FilesSection } from './files-section.tsx';

/**
 * The id, the name and the relative path are the same, so a file can be followed by its name from
 * the listing to its row.
 */
function written(name: string): SessionFileItem {
  const file = { name, type: 'md', path: '', relativePath: name };
  return { id: name, file, historical: false, createdAt: 1, updatedAt: 1 };
}

test('files are called unavailable only after they were looked for', async () => {
  authStore.setState({ email: 'ann@example.test' });
  // Replaced by the promise's resolve function, so that the test decides when the request is
  // answered.
  let answer = (_files: { filename: string; url: string }[]) => {};
  const listing = new Promise<Parameters<typeof answer>[0]>((resolve) => {
    answer = resolve;
  });
  startServices({ 'GET /files': () => listing });
  const { render, run } = showComponents();
  const show = (...names: string[]) =>
    render(
      <FilesSection projectId="tea" currentRunId="run" items={names.map(written)} isComplete />,
    );
  // A row with the text "gone.mdPreview unavailable" gives "gone.md"; a row without the mark gives
  // nothing.
  const unavailable = () =>
    [...document.querySelectorAll('li')].flatMap(
      ({ textContent }) => textContent?.match(/(.*)Preview unavailable/)?.[1] ?? [],
    );

  await show('here.md', 'gone.md');
  // The request is still unanswered, so neither file may be marked.
  expect(unavailable()).toEqual([]);
  await run(() => answer([{ filename: 'here.md', url: '/files/here.md' }]));
  await vi.waitFor(async () => {
    await run(() => {});
    expect(unavailable()).toEqual(['gone.md']);
  });
  await show('gone.md', 'new.md');
  // The result for gone.md outlasts the change of items, while new.md hasn't been looked for yet.
  expect(unavailable()).toEqual(['gone.md']);
});
