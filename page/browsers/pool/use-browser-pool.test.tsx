// @vitest-environment jsdom
import { QueryClientProvider } from '@tanstack/react-query';
import { expect, test, vi } from 'vitest';
import { queryClient } from '#page/foundation/query-client.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { showComponents } from '#page/testing/components.ts';
import { heldAnswer, startServices } from '#page/testing/services.ts';
import { useBrowserPool } from './use-browser-pool.ts';

/**
 * Assigned on each render of Pool, so a test calls the operations of the latest render. closeAll
 * works on the browsers that its own render knew.
 */
let pool: ReturnType<typeof useBrowserPool>;
function Pool() {
  pool = useBrowserPool();
  return pool.browsers.length;
}

// The browser on port 9223 stays open after its removal, so even the successful row has to say
// "Removed" and not "Closed".
test.each([
  ['error', { success: false, error: 'It is asking the user' }, 'It is asking the user'],
  ['success', { success: true }, 'Removed all browsers from the pool'],
] as const)(
  '"Close all" doesn’t claim to have closed a browser that is open: %s',
  async (kind, answer, text) => {
    startServices({
      'GET /browser/cdp/list': [{ port: 9222 }, { port: 9223, staysOpen: true }],
      'DELETE /browser/cdp/9222': { success: true },
      'DELETE /browser/cdp/9223': answer,
    });
    // The row's first value is also the name of the toast method that has to be called.
    const told = vi.spyOn(toast, kind).mockReturnValue('');
    const { render, run } = showComponents();
    await render(
      <QueryClientProvider client={queryClient}>
        <Pool />
      </QueryClientProvider>,
    );
    // Pool renders just the number of browsers. Before it reads 2, closeAll would have an empty
    // list to work through.
    await vi.waitFor(() => expect(document.body.textContent).toBe('2'));
    await run(() => pool.closeAll());
    expect(told).toHaveBeenCalledWith(text);
  },
);

test('three clicks open one browser', async () => {
  const launched = heldAnswer();
  const services = startServices({
    'GET /browser/cdp/list': [],
    'POST /browser/cdp/launch': () => launched.promise,
  });
  const { render, run } = showComponents();
  await render(
    <QueryClientProvider client={queryClient}>
      <Pool />
    </QueryClientProvider>,
  );
  // The three calls come before a new render could report isLaunching, so the guard can't rely on
  // rendered state.
  await run(() => {
    for (let click = 0; click < 3; click += 1) void pool.launch();
  });
  expect(pool.isLaunching).toBe(true);
  await run(() => launched.give({ success: true, port: 9300 }));
  await vi.waitFor(() => expect(pool.isLaunching).toBe(false));
  expect(services.requestsTo('POST /browser/cdp/launch')).toHaveLength(1);
});
