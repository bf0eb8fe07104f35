// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import type { UserConnector } from '#api/cloud.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { showComponents } from '#page/testing/components.ts';
import { heldAnswer, startServices } from '#page/testing/services.ts';
import { DeleteMcpServerDialog } from './delete-server-dialog.tsx';

test('the dialog can be closed again when the cloud never answers', async () => {
  // Only these two timer functions are faked, so the 30 seconds below pass at once.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  startServices({ 'DELETE /api/v1/mcp/users/{connectorId}': () => heldAnswer().promise });
  const onClose = vi.fn();
  const { render, press, run } = showComponents();
  const target = { id: 1, mcp_name: 'tea' } as UserConnector;
  await render(<DeleteMcpServerDialog target={target} onClose={onClose} onDeleted={() => {}} />);
  await press(translate('setting.delete'));
  await press(translate('setting.cancel'));
  // The cancel button is disabled while the deletion is pending, so the first press has no effect.
  expect(onClose).not.toHaveBeenCalled();
  // The wait for the held answer is given up within this time. The `finally` block of `remove`
  // then clears the busy state, and the second press gets through.
  await run(() => vi.advanceTimersByTime(30_000));
  await press(translate('setting.cancel'));
  expect(onClose).toHaveBeenCalled();
  vi.useRealTimers();
});
