/*
 * Checks Button and Badge in two ways. Tables of arguments and expected values test the functions
 * that resolve variants, without drawing anything. The other tests render an element to static
 * markup and read the result from the string, so they need no DOM.
 */
import type { ReactElement } from 'react';
import { renderToStaticMarkup } from 'react-dom/server';
import { describe, expect, test } from 'vitest';
import { Badge, resolveBadgeVariant } from './badge.tsx';
import { Button } from './button.tsx';
import { resolveButtonVariant } from './button-variant.ts';

/**
 * The tag is that of the outermost element, and the classes are those of the first class attribute
 * in the markup. Ampersands are decoded because React escapes them in selectors such as [&_svg].
 * The data values lose their names and keep the order of the markup, so a test that compares the
 * whole array also depends on the order in which the component writes them.
 */
function draw(element: ReactElement): { tag: string; classes: string[]; data: string[] } {
  const html = renderToStaticMarkup(element);
  return {
    tag: /^<(\w+)/.exec(html)?.[1] ?? '',
    classes: (/class="([^"]*)"/.exec(html)?.[1] ?? '').replaceAll('&amp;', '&').split(' '),
    data: [...html.matchAll(/data-(?:variant|tone|emphasis|size)="([^"]*)"/g)].map(
      ([, value]) => value ?? '',
    ),
  };
}

describe('Button', () => {
  test.each([
    [[], ['primary', 'primary', 'neutral', 'default', 'default']],
    [
      ['secondary', undefined, 'strong'],
      ['secondary', 'primary', 'neutral', 'default', 'strong'],
    ],
    [
      ['primary', undefined, 'muted'],
      ['primary', 'secondary', 'neutral', 'default', 'muted'],
    ],
    [
      ['outline', 'error', 'muted'],
      ['outline', 'outline', 'error', 'error', 'muted'],
    ],
    [['ghost'], ['ghost', 'ghost', 'neutral', 'default', 'muted']],
    [['text'], ['text', 'text', 'neutral', 'default', 'default']],
    [['caution'], ['primary', 'primary', 'error', 'error', 'default']],
    [
      ['caution', undefined, 'subtle'],
      ['primary', 'secondary', 'error', 'error', 'subtle'],
    ],
    [
      ['warning', 'success'],
      ['primary', 'primary', 'success', 'success', 'default'],
    ],
    [['inverse'], ['primary', 'primary', 'neutral', 'default', 'strong']],
    [
      ['inverse', 'error', 'subtle'],
      ['primary', 'primary', 'error', 'error', 'strong'],
    ],
  ] as [Parameters<typeof resolveButtonVariant>, string[]][])('%j', (asked, expected) => {
    // In the row of 'secondary' with 'strong', the first two values differ: the requested variant
    // stays secondary, but primary is drawn.
    const { variant, styleVariant, tone, styleTone, emphasis } = resolveButtonVariant(...asked);
    expect([variant, styleVariant, tone, styleTone, emphasis]).toEqual(expected);
  });

  test('without properties it is the solid accent button', () => {
    const { tag, classes, data } = draw(<Button>Save</Button>);
    expect(tag).toBe('button');
    // The tone is the public 'neutral', not the 'default' that picks the classes. Button writes no
    // data-size, so there are three values.
    expect(data).toEqual(['primary', 'neutral', 'default']);
    expect(classes).toContain('bg-ds-accent-strong-default');
    expect(classes).toContain('h-(--ds-button-md-height)!');
  });

  test('sizes by other names are drawn as the smallest', () => {
    // Whole results can be compared because the requested size leaves no trace in the data
    // attributes. 'icon' needs buttonContent here, as it would otherwise choose the other layout.
    const xs = draw(<Button size="xs">+</Button>);
    expect(draw(<Button size="xxs">+</Button>)).toEqual(xs);
    expect(
      draw(
        <Button size="icon" buttonContent="text">
          +
        </Button>,
      ),
    ).toEqual(xs);
    // On its own, 'icon' means the icon-only layout, which uses the xs height for both sides.
    expect(draw(<Button size="icon">+</Button>).classes).toContain('size-(--ds-button-xs-height)!');
  });

  test("a radius asked for replaces the size's, a caller's height does not", () => {
    // This looks only for the classes, not for the computed style. The size's height wins in a
    // browser because it is important and h-20 is not.
    const { classes } = draw(<Button buttonRadius="full" className="h-20 px-1" />);
    expect(classes).toContain('rounded-full!');
    expect(classes).toContain('h-(--ds-button-md-height)!');
  });

  test('a child can be the button', () => {
    const link = draw(
      <Button asChild>
        <a href="/releases">All releases</a>
      </Button>,
    );
    // The link takes the place of the button element and receives its classes.
    expect(link.tag).toBe('a');
    expect(link.classes).toContain('bg-ds-accent-strong-default');
  });
});

describe('Badge', () => {
  test.each([
    [['destructive'], ['primary', 'primary', 'error', 'default']],
    [
      ['destructive', 'success'],
      ['primary', 'primary', 'success', 'default'],
    ],
    [
      ['secondary', undefined, 'inverse'],
      ['secondary', 'primary', 'neutral', 'strong'],
    ],
    [
      ['primary', 'warning', 'subtle'],
      ['primary', 'secondary', 'warning', 'subtle'],
    ],
    [
      ['default', undefined, 'subtle'],
      ['primary', 'primary', 'neutral', 'subtle'],
    ],
  ] as [Parameters<typeof resolveBadgeVariant>, string[]][])('%j', (asked, expected) => {
    // 'default' and 'primary' share a public variant but react differently to 'subtle': the first
    // is still drawn as primary, the second as secondary.
    const { publicVariant, styleVariant, tone, emphasis } = resolveBadgeVariant(...asked);
    expect([publicVariant, styleVariant, tone, emphasis]).toEqual(expected);
  });

  test('names its size only when it is a special one', () => {
    expect(draw(<Badge>3</Badge>).data).toEqual(['primary', 'neutral', 'default']);
    expect(draw(<Badge size="xs">3</Badge>).data).toContain('xs');
  });
});
