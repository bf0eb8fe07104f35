import { expect, test } from 'vitest';
import { endInOrder } from './end-in-order.ts';

test('runs all steps in order, whatever fails or hangs', async () => {
  const ended: string[] = [];
  const errors: string[] = [];
  const steps = {
    'a service that throws'() {
      throw new Error('broken');
    },
    'a service that fails': () => Promise.reject(new Error('refused')),
    'a service that hangs': () => new Promise(() => {}),
    'a slow service': () =>
      new Promise((resolve) => setTimeout(resolve, 5)).then(() => ended.push('slow')),
    'the last service': () => ended.push('last'),
  };
  await endInOrder(steps, { error: (text) => errors.push(text) }, 100);
  expect(ended).toEqual(['slow', 'last']);
  expect(errors).toEqual([
    expect.stringContaining('throws: Error: broken'),
    expect.stringContaining('fails: Error: refused'),
    expect.stringContaining('hangs: Error: it took too long'),
  ]);
});
