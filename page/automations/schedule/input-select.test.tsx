// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { showComponents } from '#page/testing/components.ts';
import { InputSelect } from './input-select.tsx';

test('Enter takes the option that the arrow keys have reached, also after typing', async () => {
  // jsdom doesn't have this method, which the list calls for the active option.
  Element.prototype.scrollIntoView = () => {};
  const onChange = vi.fn();
  const options = ['00', '01', '02'].map((value) => ({ value, label: value }));
  const { render, type, run } = showComponents();
  await render(
    <InputSelect
      title="Hour"
      value="00"
      options={options}
      onChange={onChange}
      readText={(text) => text}
    />,
  );
  const field = document.querySelector('input');
  const press = (key: string) =>
    run(() => field?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true })));
  // The first press only opens the list. Typing leaves no option active, so the next two presses
  // reach index 0 and then 1. Enter therefore takes "01", not the "2" that was typed.
  await press('ArrowDown');
  await type(field, '2');
  await press('ArrowDown');
  await press('ArrowDown');
  await press('Enter');
  expect(onChange.mock.calls).toEqual([['01']]);
});
