// @vitest-environment jsdom
import { QueryClientProvider } from '@tanstack/react-query';
import { expect, test, vi } from 'vitest';
import { queryClient } from '#page/foundation/query-client.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { showComponents } from '#page/testing/components.ts';
import { startServices } from '#page/testing/services.ts';
import { useBrowserPool } from './use-browser-pool.ts';

let pool: ReturnType<typeof useBrowserPool>;
function Pool() {
  pool = useBrowserPool();
  return pool.browsers.length;
}

test('"Close all" says when a browser has stayed open', async () => {
  startServices({
    'GET /browser/cdp/list': [{ port: 9222 }, { port: 9223 }],
    'DELETE /browser/cdp/9222': { success: true },
    'DELETE /browser/cdp/9223': { success: false, error: 'It is asking the user' },
  });
  const told = vi.spyOn(toast, 'error').mockReturnValue('');
  const { render, run } = showComponents();
  await render(
    <QueryClientProvider client={queryClient}>
      <Pool />
    </QueryClientProvider>,
  );
  await vi.waitFor(() => expect(document.body.textContent).toBe('2'));
  await run(() => pool.closeAll());
  expect(told).toHaveBeenCalledWith('It is asking the user');
});
