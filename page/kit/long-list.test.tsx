// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { showComponents } from '#page/testing/components.ts';
import { LongList } from './long-list.tsx';

test('a list with the newest first has drawn a screenful before the browser lays it out', async () => {
  const { render } = showComponents();
  vi.stubGlobal('CSS', { supports: () => true });
  const notes = Array.from({ length: 41 }, (_, index) => `Note ${index}`);
  await render(
    <LongList items={notes} textOf={(note) => note} rowHeight={56} isNewestFirst>
      {(part) => part.map((note) => <b key={note}>{note}</b>)}
    </LongList>,
  );
  const drawn = [...document.querySelectorAll('b')].map((row) => row.textContent);
  expect(drawn).toEqual(expect.arrayContaining(notes.slice(0, 20)));
});
