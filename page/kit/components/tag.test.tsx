/*
 * Checks how a tag's optional inputs and aliases resolve to drawn values, and how a tag renders as
 * its child element.
 */
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { resolveTagAppearance, Tag } from './tag.tsx';

test.each([
  [[], ['primary', 'neutral', 'default']],
  [
    ['ghost', 'info'],
    ['ghost', 'information', 'muted'],
  ],
  [
    ['secondary', 'default'],
    ['secondary', 'neutral', 'subtle'],
  ],
  [
    ['outline', 'caution', 'inverse'],
    ['outline', 'error', 'strong'],
  ],
] as [Parameters<typeof resolveTagAppearance>, string[]][])('a tag for %j', (asked, expected) => {
  // Object.values follows the order of the returned literal, so each expected list reads variant,
  // tone, emphasis.
  expect(Object.values(resolveTagAppearance(...asked))).toEqual(expected);
});

test("a link can be a tag, with the caller's classes last", () => {
  const html = renderToStaticMarkup(
    <Tag asChild tone="success" text="unused" className="px-9">
      <a href="/home">Done</a>
    </Tag>,
  );
  expect(html).toMatch(/^<a href="\/home"[^>]*data-tone="success"[^>]*>Done<\/a>$/);
  expect(html).toContain('px-9');
  // px-2 belongs to the default size sm; the caller's px-9 must displace it, not merely follow it.
  expect(html).not.toContain('px-2');
});
