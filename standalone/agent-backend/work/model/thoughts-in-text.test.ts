import { expect, test } from 'vitest';
import { thoughtsIn, withoutThoughts } from './thoughts-in-text.ts';

test.each([
  ['<think>Hm</think>Tea', 'Tea'],
  ['Hm</think>Tea', 'Tea'],
  ['<think>Hm', ''],
  ['[THINK]Hm[/THINK]Tea', 'Tea'],
  ['[THINK]Hm', ''],
  [
    '<|channel|>analysis<|message|>Hm<|end|><|start|>assistant<|channel|>final<|message|>Tea<|return|>',
    'Tea',
  ],
  ['<|channel|>analysis<|message|>Hm<|end|>', ''],
  ['<|channel|>final<|message|>Tea', 'Tea'],
  ['Tea<|im_end|>\n', 'Tea'],
  [
    '<|channel|>analysis<|message|>Hm<|end|><|start|>assistant<|channel|>commentary to=functions.read_file<|message|>{}<|call|>',
    '<|start|>assistant<|channel|>commentary to=functions.read_file<|message|>{}<|call|>',
  ],
  ['Mark thoughts with [THINK] and [/THINK].', 'Mark thoughts with [THINK] and [/THINK].'],
])('of %j the user reads %j', (written, text) => {
  expect(withoutThoughts(written)).toBe(text);
  expect(thoughtsIn(written).includes('Hm')).toBe(written.includes('Hm'));
});
