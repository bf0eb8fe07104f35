import { expect, test } from 'vitest';
import { decode, encode } from './wire.ts';

test('bytes and absent parameters arrive as they were sent', () => {
  const bytes = Uint8Array.from({ length: 40_000 }, (_, index) => index % 256);
  const message = {
    id: 7,
    name: 'save-pasted-file',
    parameters: ['报告 "1".md', undefined, null, bytes, { nested: [undefined, new Uint8Array()] }],
  };
  expect(decode(encode(message))).toEqual(message);
  expect(decode(encode({ answerTo: 7, value: Buffer.from('page') }))).toEqual({
    answerTo: 7,
    value: new Uint8Array(Buffer.from('page')),
  });
});
