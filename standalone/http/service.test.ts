import { spawnSync } from 'node:child_process';
import { createServer } from 'node:http';
import { expect, test, vi } from 'vitest';
import { endOnSignal } from './service.ts';

test('ends when its parent was gone before it could look for it', async () => {
  const exit = vi.spyOn(process, 'exit').mockReturnValue(undefined as never);
  const close = vi.fn();
  const { pid: gone } = spawnSync(process.execPath, ['--version']);
  endOnSignal(createServer(), close, gone);
  await expect.poll(() => exit.mock.calls).toEqual([[0]]);
  expect(close).toHaveBeenCalledOnce();
  exit.mockRestore();
});
