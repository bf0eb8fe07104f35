// @vitest-environment jsdom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { translate } from '#page/foundation/texts/translation.ts';
import { heldAnswer, settle, startServices } from '#page/testing/services.ts';
import { createMemoryEditor } from './memory-editor.ts';
import { MemoryNotes } from './memory-notes.tsx';

const scope = { scope_type: 'user', scope_id: '7' } as const;
const field = (label: string) =>
  document.querySelector<HTMLTextAreaElement>(`textarea[aria-label="${label}"]`);

function type(label: string, text: string): Promise<void> {
  return act(async () => {
    const element = field(label);
    Object.getOwnPropertyDescriptor(HTMLTextAreaElement.prototype, 'value')?.set?.call(
      element,
      text,
    );
    element?.dispatchEvent(new Event('input', { bubbles: true }));
  });
}

function click(text: string): Promise<void> {
  return act(async () => {
    [...document.querySelectorAll('button')].find((one) => one.textContent === text)?.click();
    await settle();
  });
}

test('a note is added once, and what is typed while another is saved stays', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe() {}
      unobserve() {}
      disconnect() {}
    },
  );
  const adding = heldAnswer();
  const saving = heldAnswer();
  const note = { memory_id: 'a', version: 1, content: 'Tea', kind: 'fact', created_by: 'user' };
  const services = startServices({
    'GET /memory/entries': { items: [note], scope_state: { revision: 0 } },
    'GET /memory/reconciliation': { items: [] },
    'POST /memory/entries': () => adding.promise,
    'PATCH /memory/entries/{memoryId}': () => saving.promise,
  });
  const editor = createMemoryEditor(scope);
  await editor.reload();
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  await act(() =>
    root.render(<MemoryNotes editor={editor} scope={scope} isNamedSession={false} />),
  );

  await type(translate('setting.memory-new'), 'Milk');
  await click(translate('setting.add'));
  await click(translate('setting.add'));
  expect(services.requestsTo('POST /memory/entries')).toHaveLength(1);

  const edited = translate('setting.memory-edit');
  await click(translate('setting.edit'));
  await type(edited, 'Green tea');
  await click(translate('setting.save'));
  await type(edited, 'Green tea at four');
  await act(async () => {
    saving.give({});
    await settle();
  });
  expect(field(edited)?.value).toBe('Green tea at four');
  await act(() => root.unmount());
});
