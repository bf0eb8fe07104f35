// @vitest-environment jsdom

import { type ReactNode, useRef } from 'react';
import { expect, test } from 'vitest';
import { showComponents } from '#page/testing/components.ts';
import { useKeptFocus } from './use-kept-focus.ts';

function Chat({ children }: { children?: ReactNode }) {
  const area = useRef<HTMLDivElement>(null);
  const field = useRef<HTMLTextAreaElement>(null);
  useKeptFocus(area, field);
  return (
    <div ref={area}>
      {children}
      <textarea ref={field} title="composer" />
    </div>
  );
}

// The last column is the title of whatever has the focus at the end. An empty one means the body,
// which has no title. The read-only input doesn't match `:read-write`, so it counts as a field in
// which nobody is writing.
test.each([
  ['a button', <button key="it" type="button" title="it" />, 'composer'],
  ['the field of a form that was sent', <input key="it" title="it" readOnly />, 'composer'],
  ['the field of an open form', <input key="it" title="it" />, ''],
])(
  '%s that disappears leaves the keyboard to the composer, unless the user was writing',
  async (_, element, place) => {
    const { render, run } = showComponents();
    await render(<Chat>{element}</Chat>);
    await run(() => document.querySelector<HTMLElement>('[title=it]')?.focus());
    // Removes the focused element but keeps the area and the composer mounted, which is the change
    // that the hook's observer watches for.
    await render(<Chat />);
    expect((document.activeElement as HTMLElement).title).toBe(place);
  },
);
