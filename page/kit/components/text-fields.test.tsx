// @vitest-environment jsdom
import type { ReactElement } from 'react';
import { describe, expect, test, vi } from 'vitest';
import { showComponents } from '#page/testing/components.ts';
import { Input } from './input.tsx';
import { Textarea } from './textarea.tsx';

/**
 * Renders an element and hands back the first input or textarea of the document, so a test should
 * show one field at a time. Throwing when there is none makes a failed render visible here and not
 * as a null error later.
 */
async function show(element: ReactElement) {
  const { render, run } = showComponents();
  await render(element);
  const field = document.querySelector<HTMLInputElement | HTMLTextAreaElement>('input, textarea');
  if (!field) throw new Error('No field is shown');
  return {
    field,
    /** Whether the field would go on with what the event does by itself, such as a new line. */
    async dispatch(event: Event): Promise<boolean> {
      // dispatchEvent returns false once a handler has called preventDefault on a cancelable
      // event. The variable carries that result out of the callback given to run.
      let goesOn = true;
      await run(() => {
        goesOn = field.dispatchEvent(event);
      });
      return goesOn;
    },
  };
}

/**
 * Without cancelable, preventDefault would have no effect and each dispatch would return true;
 * bubbles lets the event reach React's listener at the root.
 */
const keydown = (init: KeyboardEventInit) =>
  new KeyboardEvent('keydown', { bubbles: true, cancelable: true, ...init });

describe('Enter', () => {
  const enter = { key: 'Enter' };
  // After the key come two expectations: whether onEnter is called, and whether the browser's own
  // action goes on. Input submits on Shift+Enter too and leaves that action alone, while Textarea
  // stops it when it submits. The rows with isComposing and with keyCode 229 expect the same: no
  // submit and no interference.
  test.each([
    ['Input', enter, true, true],
    ['Input', { ...enter, shiftKey: true }, true, true],
    ['Input', { ...enter, isComposing: true }, false, true],
    ['Input', { ...enter, keyCode: 229 }, false, true],
    ['Textarea', enter, true, false],
    ['Textarea', { ...enter, shiftKey: true }, false, true],
    ['Textarea', { ...enter, isComposing: true }, false, true],
    ['Textarea', { ...enter, keyCode: 229 }, false, true],
  ])('%s %j', async (name, key, submits, goesOn) => {
    const handlers = { onEnter: vi.fn(), onKeyDown: vi.fn() };
    const { dispatch } = await show(
      name === 'Input' ? <Input {...handlers} /> : <Textarea {...handlers} variant="enhanced" />,
    );
    expect(await dispatch(keydown(key))).toBe(goesOn);
    expect(handlers.onEnter).toHaveBeenCalledTimes(submits ? 1 : 0);
    // The caller's own key handler runs once in each row, whether or not onEnter took the key.
    expect(handlers.onKeyDown).toHaveBeenCalledTimes(1);
  });

  test('begins a new line in a Textarea that has no use for it', async () => {
    const { dispatch } = await show(<Textarea />);
    expect(await dispatch(keydown(enter))).toBe(true);
  });
});

test('a placeholder gives way to what is being composed', async () => {
  const { field, dispatch } = await show(<Input placeholder="Name" />);
  const before = field.className;
  await dispatch(new CompositionEvent('compositionstart', { bubbles: true }));
  expect(field.className).toContain('placeholder:text-transparent!');
  await dispatch(new CompositionEvent('compositionend', { bubbles: true }));
  // Comparing with the whole class string from before shows that the end of composition restores
  // it completely.
  expect(field.className).toBe(before);
});

test('web addresses of a note are links, everything else is text', async () => {
  await show(<Input note="<b>See</b> https://a.example/x?y=1&z=2 or http://b.example now" />);
  // The second link's text stays as written, but its href gains a slash, because the DOM property
  // returns the normalized address.
  expect([...document.querySelectorAll('a')].map((link) => [link.textContent, link.href])).toEqual([
    ['https://a.example/x?y=1&z=2', 'https://a.example/x?y=1&z=2'],
    ['http://b.example', 'http://b.example/'],
  ]);
  // The angle brackets are still part of the text, which they wouldn't be if the note had been
  // parsed as HTML.
  expect(document.querySelector('p')?.textContent).toMatch(/^<b>See<\/b> https.* or http.* now$/);
});

test('title, note and error reach screen readers', async () => {
  const { field } = await show(
    <Input title="Key" note="Unknown key" state="error" required optional />,
  );
  // The exact match shows that the star and the optional mark, expected right after the title
  // below, stay out of the label's text.
  expect(field.labels?.[0]?.textContent).toBe('Key');
  expect(document.body.textContent).toMatch(/^Key\*\(optional\)/);
  expect(field.getAttribute('aria-invalid')).toBe('true');
  // Follows the reference from the field to its note by id, as a screen reader does.
  const note = document.getElementById(field.getAttribute('aria-describedby') ?? '');
  expect(note?.textContent).toBe('Unknown key');
});
