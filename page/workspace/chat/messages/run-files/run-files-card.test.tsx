/*
 * Renders the card to a plain string, which needs no browser and runs no effects, and checks when
 * it appears and when it offers a review.
 */
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import '#page/foundation/texts/translation.ts';
import { RunFilesCard } from './run-files-card.tsx';

test('files that were deleted count, and can be reviewed', () => {
  const card = (deletedCount: number) =>
    renderToStaticMarkup(
      <RunFilesCard deletedCount={deletedCount} onOpen={() => {}} onViewChanges={() => {}} />,
    );
  // With neither files nor deletions nor a warning, the card renders nothing at all.
  expect(card(0)).toBe('');
  expect(card(200)).toMatch(/Edited 200 files.*Review/);
});

test('a review is only offered where it has something to show', () => {
  // This file has only an absolute path, which isn't enough for a review. Adding one with a
  // relative path is, even if the other stays in the list.
  const elsewhere = { name: 'shop.js', type: 'js', path: '/srv/shop.js' };
  const own = { ...elsewhere, relativePath: 'shop.js', artifactChange: 'changed' as const };
  const [one, both] = [[elsewhere], [elsewhere, own]].map((files) =>
    renderToStaticMarkup(<RunFilesCard files={files} onOpen={() => {}} onViewChanges={() => {}} />),
  );
  expect(one).not.toContain('Review');
  expect(both).toContain('Review');
});
