// @vitest-environment jsdom

import { useRef } from 'react';
import { expect, test } from 'vitest';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { showComponents } from '#page/testing/components.ts';
import { useWritingRequests } from './use-writing-requests.ts';

// Moves the caret, which jsdom doesn't have.
Selection.prototype.modify = () => {};

/**
 * While loading there is no textarea, so `field.current` is null.
 */
function Chat({ isLoading }: { isLoading: boolean }) {
  const field = useRef<HTMLTextAreaElement>(null);
  useWritingRequests('session', field, !isLoading);
  return isLoading ? null : <textarea ref={field} title="composer" />;
}

// The last column is the title of the element that should have the focus once the session has
// loaded.
test.each([
  ['a button', <button key="it" type="button" title="it" />, 'composer'],
  ['another field', <input key="it" title="it" />, 'it'],
])(
  'from %s, the keyboard goes to the composer of a session that has loaded, unless the user is writing',
  async (_, element, place) => {
    const { render, run } = showComponents();
    // The keys let React match both children between renders, so the same Chat goes from loading
    // to loaded.
    const show = (isLoading: boolean) =>
      render([element, <Chat key="chat" isLoading={isLoading} />]);
    await show(true);
    // The request has to come before the composer exists, and the other element takes the focus in
    // between.
    await run(() => getPageTabStore().requestWorkspaceChatFocus());
    await run(() => document.querySelector<HTMLElement>('[title=it]')?.focus());
    await show(false);
    expect((document.activeElement as HTMLElement).title).toBe(place);
  },
);
