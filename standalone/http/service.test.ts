import { spawnSync } from 'node:child_process';
import { expect, test, vi } from 'vitest';
import { endOnSignal } from './service.ts';

test('ends when its parent is gone before the first check', async () => {
  const exit = vi.spyOn(process, 'exit').mockReturnValue(undefined as never);
  const close = vi.fn();
  const { pid: gone } = spawnSync(process.execPath, ['--version']);
  endOnSignal(close, gone);
  await expect.poll(() => exit.mock.calls).toEqual([[0]]);
  expect(close).toHaveBeenCalledOnce();
  exit.mockRestore();
});
