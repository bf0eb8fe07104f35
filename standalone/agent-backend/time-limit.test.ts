/*
 * Checks that the signal of withTimeLimit still fires after 200 ms when garbage is collected every
 * 10 ms and only a waiting `once` uses it.
 */
import { once } from 'node:events';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { expect, test } from 'vitest';
import { withTimeLimit } from './time-limit.ts';

test('a time limit also ends what waits while memory is tidied up', async () => {
  setFlagsFromString('--expose-gc');
  // The flag gives `gc` only to contexts created after it was set, hence a new one.
  const collectGarbage = runInNewContext('gc') as () => void;
  const tidying = setInterval(collectGarbage, 10);
  const waiting = once(new EventTarget(), 'answer', {
    signal: withTimeLimit(new AbortController().signal, 200),
  });
  await expect(waiting).rejects.toThrow('aborted');
  clearInterval(tidying);
});
