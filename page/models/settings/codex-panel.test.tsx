// @vitest-environment jsdom
import { QueryClientProvider } from '@tanstack/react-query';
import { expect, test, vi } from 'vitest';
import { authStore } from '#page/foundation/account/auth-store.ts';
import { queryClient } from '#page/foundation/query-client.ts';
import { showComponents } from '#page/testing/components.ts';
import type { CloudProviderEntry } from '../catalogue/providers.ts';
import { CodexPanel } from './codex-panel.tsx';

// Hoisted, so that desktopApi exists before the imported modules are evaluated, in case one reads
// it while loading.
vi.hoisted(() =>
  vi.stubGlobal('desktopApi', {
    // The panel offers its disconnect button only when connected.
    codexSubscriptionStatus: async () => ({ connected: true }),
    // Without success, the panel would report a failure and leave the default alone.
    codexSubscriptionDisconnect: async () => ({ success: true }),
  }),
);

// Each row holds a part of the title, the modelType before and the one expected after.
test.each([
  ['a model of their own stays', 'custom', 'custom'],
  ['the subscription gives way to the cloud', 'codex_subscription', 'cloud'],
] as const)(
  'when the user disconnects a subscription, %s as the default',
  async (_, before, after) => {
    // The panel's actions stop early when there is no email.
    authStore.setState({ email: 'ann@example.test', modelType: before });
    const { render, press } = showComponents();
    await render(
      <QueryClientProvider client={queryClient}>
        <CodexPanel entry={{ name: 'Subscription' } as CloudProviderEntry} />
      </QueryClientProvider>,
    );
    await press('Disconnect');
    expect(authStore.getState().modelType).toBe(after);
  },
);
