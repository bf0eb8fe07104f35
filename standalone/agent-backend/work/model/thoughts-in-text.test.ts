/*
 * Checks which part of a model's text counts as thoughts, for finished answers and for those still
 * being written. The finished ones are cut by `withoutThoughts` and `thoughtsIn`, which must agree
 * on one boundary. The second test feeds growing prefixes and relies on what the module remembers
 * about a model, so its steps depend on their order.
 */
import { expect, test } from 'vitest';
import { thoughtsIn, withoutThoughts, withoutThoughtsSoFar } from './thoughts-in-text.ts';

// A quoted end tag is part of the answer, but a mark after a word closes something else: in `a.md`
// the backtick follows "md", so the tag behind it still ends the thoughts.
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
  ["Hm, the users'</think>Tea", 'Tea'],
  ["Hm, the users'</think>", ''],
  ['Hm, in `a.md`</think>`Tea` is', '`Tea` is'],
  ['re.split(r"</think>", text)', 're.split(r"</think>", text)'],
  ['Hm, `a</think>`b` is Tea', '`b` is Tea'],
  ['<think>Hm, <think> or "</think>"?</think>Tea', 'Tea'],
  ['<think>Hm</think>Write <think>a</think>.', 'Write <think>a</think>.'],
  ['Write <think>a</think>.', 'Write <think>a</think>.'],
  ['text.split("</think>")[1]', 'text.split("</think>")[1]'],
  ['It ends with `</think>`.', 'It ends with `</think>`.'],
  ['終わりは「</think>」です。', '終わりは「</think>」です。'],
  ['Mark thoughts with [THINK] and [/THINK].', 'Mark thoughts with [THINK] and [/THINK].'],
])('of %j the user reads %j', (written, text) => {
  expect(withoutThoughts(written)).toBe(text);
  // "Hm" stands only in thoughts, never in an answer.
  expect(thoughtsIn(written).includes('Hm')).toBe(written.includes('Hm'));
});

test('an answer about thoughts can be read while it is written, and so can those that follow', () => {
  const readWhileWritten = (text: string) =>
    [...text].map((_, at) => withoutThoughtsSoFar(text.slice(0, at + 1), 'model'));
  const answer = 'text.split("</think>")';
  // At the prefix that ends in `"</think>`, the closing quotation mark is still to come. Taking
  // the tag for an end there would show nothing and mark the model as a silent thinker.
  expect(readWhileWritten(answer)).not.toContain('');
  expect(readWhileWritten('Tea')).toEqual(['T', 'Te', 'Tea']);
  // This call records that the model leaves out the opening tag. Only then do the prefixes of the
  // next line stay empty until "T" arrives.
  expect(withoutThoughtsSoFar("Hm'</think>Tea", 'model')).toBe('Tea');
  expect(readWhileWritten("Hm'</think>Tea").join('')).toBe('TTeTea');
});
