/*
 * Checks how token documents inherit, flatten and replace references, and how the categorical
 * palettes are built and their colours read. Most cases are tables of small inputs that each show
 * one rule, with the failures matched by their exact messages.
 */
import { describe, expect, test } from 'vitest';
import { buildCategoricalTokens, parseOklchText } from './categorical-tokens.ts';
import {
  flattenTokenDocument,
  resolveTokenExtends,
  resolveTokenReferences,
} from './token-document.ts';

describe('inheritance', () => {
  // Braces and outer spaces are optional around the path.
  test.each(['base.card', '{base.card}', ' {base.card} '])('%j names the group', (path) => {
    const document = {
      base: { card: { color: { $value: '#000000', $type: 'color' }, size: { $value: '1' } } },
      own: { $extends: path, color: { $value: '#ffffff' } },
    };
    // The group's own `$value` wins, `$type` and `size` are inherited, and `$extends` is gone from
    // the result.
    expect(resolveTokenExtends(document).own).toEqual({
      color: { $value: '#ffffff', $type: 'color' },
      size: { $value: '1' },
    });
    // The input must keep its `$extends`, since resolving works on a copy.
    expect(document.own).toHaveProperty('$extends');
  });

  // In the second case the walk goes from "a" to "b" and back, so the repeated link is found at
  // "a". In the third the target exists but is text, which counts as not found.
  test.each([
    [{ a: { $extends: 'a' } }, 'Circular $extends detected at "a"'],
    [{ a: { $extends: 'b' }, b: { $extends: 'a' } }, 'Circular $extends detected at "a"'],
    [{ a: { $extends: 'b' }, b: 'text' }, '$extends target "b" not found for "a"'],
    [{ a: { b: { $extends: 'c.d' } } }, '$extends target "c.d" not found for "a.b"'],
  ])('%j fails', (document, message) => {
    expect(() => resolveTokenExtends(document)).toThrow(message);
  });
});

test('a flat document lists tokens only, with their paths', () => {
  // `$description` and the group's `$extensions` aren't tokens. `inner` is missing from the result
  // because the walk stops at `b`, which is itself a token.
  const document = {
    $description: 'Not a token',
    group: { $extensions: { of: 'the group' }, a: { $value: '{x}', $type: 'color' } },
    b: { $value: 1, $extensions: { cssVar: '--b' }, inner: { $value: 2 } },
  };
  expect(flattenTokenDocument(document)).toEqual([
    { path: 'group.a', value: '{x}', type: 'color' },
    { path: 'b', value: 1, extensions: { cssVar: '--b' } },
  ]);
});

test('references are replaced; a missing one leaves nothing', () => {
  const lookup = (path: string) => ({ 'a.b': '#000000' })[path];
  // The spaces inside the braces are ignored, and the text between the references stays.
  expect(resolveTokenReferences('{ a.b }/{missing}', lookup)).toBe('#000000/');
  expect(resolveTokenReferences(4, lookup)).toBe(4);
});

describe('palettes', () => {
  test('in the dark the surfaces are darkest and the strong text is lightest', () => {
    const [light, dark] = [buildCategoricalTokens('light'), buildCategoricalTokens('dark')];
    expect(Object.keys(dark)).toHaveLength(192);
    for (const state of ['app', 'subtle', 'default']) {
      // The modes mirror each other: dark surfaces reuse light's strong text colour, and dark's
      // strong text reuses light's `app` background.
      expect(dark[`category.blue.background.${state}`]).toBe(light['category.blue.text.strong']);
    }
    expect(dark['category.blue.text.strong']).toBe(light['category.blue.background.app']);
  });

  test('a palette of eleven steps is refused', () => {
    // One colour short of the twelve that a palette must have.
    const colors = { gray: Array(11).fill('oklch(0 0 0)') };
    expect(() => buildCategoricalTokens('light', { colors })).toThrow(
      'Categorical palette "gray" must contain 12 colors.',
    );
  });

  // Function name in capitals and a missing leading zero are accepted. Hues are brought into the
  // range from 0 up to but not including 360, so -90 becomes 270 and 360 becomes 0.
  test.each([
    ['OKLCH(.5 0.1 -90)', { l: 0.5, c: 0.1, h: 270 }],
    ['oklch(1 0 360)', { l: 1, c: 0, h: 0 }],
  ])('%s is read', (text, color) => {
    expect(parseOklchText(text)).toEqual(color);
  });

  // Lightness above 1, percentages, commas and empty text.
  test.each(['oklch(1.5 0 0)', 'oklch(50% 0 0)', 'oklch(0.5, 0, 0)', ''])(
    '%j is refused',
    (text) => {
      expect(() => parseOklchText(text)).toThrow(`Invalid categorical OKLCH color: ${text}`);
    },
  );
});
