// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { showComponents } from '#page/testing/components.ts';
import { LongList } from './long-list.tsx';

/**
 * At 56px a row, a part holds 1120 / 56 = 20 notes. The first part takes the odd one, so 41 notes
 * make parts of 1, 20 and 20.
 */
const notes = Array.from({ length: 41 }, (_, index) => `Note ${index}`);

function NewestFirst({ items }: { items: string[] }) {
  return (
    <LongList items={items} textOf={(note) => note} rowHeight={56} isNewestFirst>
      {(part) => part.map((note) => <b key={note}>{note}</b>)}
    </LongList>
  );
}

/**
 * Parts out of sight hold their notes as plain text in a paragraph, so only rendered rows have
 * this element.
 */
const drawn = () => [...document.querySelectorAll('b')].map((row) => row.textContent);

test('a list with the newest first has drawn a screenful before the browser lays it out', async () => {
  const { render } = showComponents();
  vi.stubGlobal('CSS', { supports: () => true });
  await render(<NewestFirst items={notes} />);
  expect(drawn()).toEqual(expect.arrayContaining(notes.slice(0, 20)));
});

test('what a search leaves is drawn, though its part was out of sight', async () => {
  const { render, run } = showComponents();
  vi.stubGlobal('CSS', { supports: () => true });
  await render(<NewestFirst items={notes} />);
  await run(() => {
    // Nothing is laid out in jsdom, so the event that hides a part is sent by hand.
    for (const part of document.querySelectorAll('div > div')) {
      const event = new Event('contentvisibilityautostatechange');
      part.dispatchEvent(Object.assign(event, { skipped: true }));
    }
  });
  expect(drawn()).toEqual([]);
  // Keys count down to 1 at the last part, so the single part left takes over the state of the
  // hidden last one.
  await render(<NewestFirst items={notes.slice(7, 8)} />);
  expect(drawn()).toEqual(['Note 7']);
});
