// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { showComponents } from '#page/testing/components.ts';
import { useKeptOrder } from './use-kept-order.ts';

function List({ ids }: { ids: string[] }) {
  return <p>{useKeptOrder(ids, (id) => id).join(' ')}</p>;
}

test('rows stay in their places when others come, go or would be sorted anew', async () => {
  const { render } = showComponents();
  await render(<List ids={['a', 'b', 'c']} />);
  // "b" is gone but keeps its place 1, so "new" gets 3, behind "a" with 0 and "c" with 2.
  await render(<List ids={['new', 'c', 'a']} />);
  expect(document.body.textContent).toBe('a c new');
});
