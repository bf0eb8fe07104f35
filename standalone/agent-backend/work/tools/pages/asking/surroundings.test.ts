import { expect, test } from 'vitest';
import type { PageNode } from '../reading/page-node.ts';
import { introductionOf, isInOtherItem, surroundingsOf } from './surroundings.ts';

const part = (...children: PageNode[]) => ({ id: '', name: '', children }) as unknown as PageNode;
const button = (name: string, id = '') =>
  ({ id, name, use: 'button', children: [] }) as unknown as PageNode;

test('what was opened in the card of one product is not about the button of another', () => {
  const [details, own, order] = [button('Details'), button('Details'), button('Order')];
  const first = part(part(button('Reviews', 'reviews')), button('Remember'), own);
  const others = [part(button('Remember'), details), part(button('Remember'), button('Details'))];
  const terms = part(button('Terms', 'terms'));
  const page = part(part(first, ...others, terms), order);
  expect(isInOtherItem(page, details, 'reviews')).toBe(true);
  expect(isInOtherItem(page, own, 'reviews')).toBe(false);
  expect(isInOtherItem(page, details, 'terms')).toBe(false);
  expect(isInOtherItem(page, order, 'reviews')).toBe(false);
});

test('signs are told with the texts beside them, but not alone', () => {
  const text = (name: string) => ({ ...part(), name, role: 'StaticText' });
  const sign = (name: string) => ({ ...text(` (${name}) `), isLoneSign: true });
  const order = button('Order');
  const row = part(part(text('Music')), part(sign('check')), part(sign('empty')));
  const plan = part(part(sign('x'), text('Films')), row, order);
  const page = part(plan, part(text('Home'), button('Order')));
  expect(surroundingsOf(page, order)?.text).toBe('(x) Films, Music');
  expect(introductionOf(page, order).text).toBe('(x) Films, Music');
});
