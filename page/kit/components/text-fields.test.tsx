// @vitest-environment jsdom
import { act, type ReactElement } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { Input } from './input.tsx';
import { Textarea } from './textarea.tsx';

let root: Root;
let page: HTMLElement;

beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  page = document.body.appendChild(document.createElement('div'));
  root = createRoot(page);
});

afterEach(async () => {
  await act(() => root.unmount());
  page.remove();
  vi.unstubAllGlobals();
});

async function show(element: ReactElement): Promise<HTMLInputElement | HTMLTextAreaElement> {
  await act(() => root.render(element));
  const field = page.querySelector<HTMLInputElement | HTMLTextAreaElement>('input, textarea');
  if (!field) throw new Error('No field is shown');
  return field;
}

/** Whether the field would go on with what the key does by itself, such as a new line. */
function press(field: HTMLElement, init: KeyboardEventInit): boolean {
  let goesOn = true;
  act(() => {
    goesOn = field.dispatchEvent(
      new KeyboardEvent('keydown', { bubbles: true, cancelable: true, ...init }),
    );
  });
  return goesOn;
}

describe('Enter', () => {
  const enter = { key: 'Enter' };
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
    const field = await show(
      name === 'Input' ? <Input {...handlers} /> : <Textarea {...handlers} variant="enhanced" />,
    );
    expect(press(field, key)).toBe(goesOn);
    expect(handlers.onEnter).toHaveBeenCalledTimes(submits ? 1 : 0);
    expect(handlers.onKeyDown).toHaveBeenCalledTimes(1);
  });

  test('begins a new line in a Textarea that has no use for it', async () => {
    expect(press(await show(<Textarea />), enter)).toBe(true);
  });
});

test('a placeholder gives way to what is being composed', async () => {
  const field = await show(<Input placeholder="Name" />);
  const before = field.className;
  act(() => void field.dispatchEvent(new CompositionEvent('compositionstart', { bubbles: true })));
  expect(field.className).toContain('placeholder:text-transparent!');
  act(() => void field.dispatchEvent(new CompositionEvent('compositionend', { bubbles: true })));
  expect(field.className).toBe(before);
});

test('web addresses of a note are links, everything else is text', async () => {
  await show(<Input note="<b>See</b> https://a.example/x?y=1&z=2 or http://b.example now" />);
  expect([...page.querySelectorAll('a')].map((link) => [link.textContent, link.href])).toEqual([
    ['https://a.example/x?y=1&z=2', 'https://a.example/x?y=1&z=2'],
    ['http://b.example', 'http://b.example/'],
  ]);
  expect(page.querySelector('p')?.textContent).toMatch(/^<b>See<\/b> https.* or http.* now$/);
});

test('title, note and error reach screen readers', async () => {
  const field = await show(
    <Input title="Key" note="Unknown key" state="error" required optional />,
  );
  expect(field.labels?.[0]?.textContent).toBe('Key');
  expect(page.textContent).toMatch(/^Key\*\(optional\)/);
  expect(field.getAttribute('aria-invalid')).toBe('true');
  const note = document.getElementById(field.getAttribute('aria-describedby') ?? '');
  expect(note?.textContent).toBe('Unknown key');
});
